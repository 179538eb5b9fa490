#include "data/BaseData.h"

#include <algorithm>

namespace hollyfen {

namespace {

// Returns true for a number such as 5, and for a text that contains a number, such as "5".
bool isNumberOrNumericText(const rt::Value& value) {
    constexpr double fallback = 0, otherFallback = 1; // number() returns its argument for all other values
    return value.number(fallback) == value.number(otherFallback);
}

} // namespace

// Called when new data has arrived, for example from the server. Copies the members of the record `source` into this object's
// fields with the same names. Ignores unknown names and values of the wrong type.
void BaseData::updateFromObject(const rt::Value& source) {
    if (!source.isRecord()) return;

    // Returns true if the value can be stored in a field of this type.
    const auto hasType = [](const rt::Value& value, FieldType type) {
        switch (type) {
        case FieldType::Integer: return isNumberOrNumericText(value);    // for example 5 or "5"
        case FieldType::Text: return value.isText() || value.isNumber(); // the number 5 becomes the text "5"
        case FieldType::List: return value.isList();
        case FieldType::Record: return value.isRecord();
        }
        return false;
    };

    // Look for the field of each value, and store the value there.
    const std::vector<Field> knownFields = fields(); // the subclass lists its fields
    for (const auto& [key, value] : source.members()) {
        const auto field = std::ranges::find(knownFields, key, &Field::name);
        if (field != knownFields.end() && hasType(value, field->type)) field->assign(value);
    }
}

} // namespace hollyfen
