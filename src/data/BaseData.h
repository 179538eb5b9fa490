#pragma once

#include "runtime/data/Value.h"

#include <functional>
#include <string_view>
#include <vector>

namespace hollyfen {

// A record that takes over the keys it knows from a server answer or a save.
class BaseData {
public:
    virtual ~BaseData() = default;

    // Every key of `source` that names a field is assigned; a value of the wrong type leaves its field as it was. Other keys and
    // an absent source change nothing.
    virtual void updateFromObject(const rt::Value& source);

protected:
    enum class Kind { Integer, Text, List, Record };
    struct Field {
        std::string_view name;
        Kind kind;
        std::function<void(const rt::Value&)> assign; // receives a value of that kind only
    };
    virtual std::vector<Field> fields() = 0;
};

} // namespace hollyfen
