#pragma once

#include "runtime/data/Value.h"

#include <functional>
#include <string_view>
#include <vector>

namespace hollyfen {

// Base class of records that are filled from a server response or a save.
class BaseData {
public:
    virtual ~BaseData() = default;

    // Assigns the members of `source` that name a field. A member with an unknown name or a wrong type is ignored. If `source` is
    // absent, nothing changes.
    virtual void updateFromObject(const rt::Value& source);

protected:
    enum class Kind { Integer, Text, List, Record };
    struct Field {
        std::string_view name;
        Kind kind;
        std::function<void(const rt::Value&)> assign; // only called with values that fit `kind`
    };
    virtual std::vector<Field> fields() = 0;
};

} // namespace hollyfen
