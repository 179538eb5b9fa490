#pragma once

#include "runtime/data/Value.h"

#include <functional>
#include <string_view>
#include <vector>

namespace hollyfen {

// Base class of objects whose fields are filled from a server response or a save.
class BaseData {
public:
    virtual ~BaseData() = default;

    // Copies the members of `source` into the fields with the same `name`. Ignores members with an unknown name or a wrong type.
    virtual void updateFromObject(const rt::Value& source);

protected:
    enum class FieldType { Integer, Text, List, Record };
    struct Field {
        std::string_view name;
        FieldType type;
        std::function<void(const rt::Value&)> assign; // stores a value in the field; only called if the value fits `type`
    };
    virtual std::vector<Field> fields() = 0;
};

} // namespace hollyfen
