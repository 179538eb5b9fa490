#include "data/BaseData.h"

#include <algorithm>

namespace hollyfen {

namespace {

// Value::number() returns its argument if the value is not a number. So if the two calls return different results, the value is
// not a number.
bool isNumeric(const rt::Value& value) { return value.number(0) == value.number(1); }

} // namespace

void BaseData::updateFromObject(const rt::Value& source) {
    if (!source.isRecord()) return;
    const std::vector<Field> known = fields();
    // Copy the members, because `assign` below may change the record `source`.
    const std::vector<rt::Value::Member> members = source.members();
    for (const auto& [key, value] : members) {
        const auto field = std::ranges::find(known, key, &Field::name);
        if (field == known.end()) continue;
        const bool fits = field->type == FieldType::Integer ? isNumeric(value)
                          : field->type == FieldType::Text  ? value.isText() || value.isNumber()
                          : field->type == FieldType::List  ? value.isList()
                                                            : value.isRecord();
        if (fits) field->assign(value);
    }
}

} // namespace hollyfen
