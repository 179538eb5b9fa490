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
    const auto hasType = [](const rt::Value& value, FieldType type) {
        switch (type) {
        case FieldType::Integer: return isNumeric(value);
        case FieldType::Text: return value.isText() || value.isNumber();
        case FieldType::List: return value.isList();
        case FieldType::Record: return value.isRecord();
        }
        return false;
    };
    const std::vector<Field> knownFields = fields();
    for (const auto& [key, value] : source.members()) {
        const auto field = std::ranges::find(knownFields, key, &Field::name);
        if (field != knownFields.end() && hasType(value, field->type)) field->assign(value);
    }
}

} // namespace hollyfen
