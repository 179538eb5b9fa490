#pragma once

#include "runtime/data/Value.h"

#include <vector>

namespace hollyfen {

class ArrayHelper {
public:
    template <class T>
    static rt::Value vectorToArray(const std::vector<T>& vector) {
        return rt::Value::list(rt::Value::Items(vector.begin(), vector.end()));
    }
};

} // namespace hollyfen
