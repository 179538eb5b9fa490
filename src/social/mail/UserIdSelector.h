#pragma once

#include <string>

namespace hollyfen {

// The friends that are ticked in the lists. Not built yet.
class UserIdSelector {
public:
    static UserIdSelector& instance() {
        static UserIdSelector selector;
        return selector;
    }
    bool isSelected(const std::string&) const { return false; }
    void unSelectOnly(const std::string&) {}
};

} // namespace hollyfen
