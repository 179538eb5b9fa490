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

    // Copies known members of `source` into the fields with the same names.
    virtual void updateFromObject(const rt::Value& source);

protected:
    enum class Kind { Integer, Text, List, Record };
    struct Field {
        std::string_view name;
        Kind kind;
        std::function<void(const rt::Value&)> assign; // stores a value in the field; only called if the value fits `kind`
    };
    virtual std::vector<Field> fields() = 0;
};

} // namespace hollyfen
