#pragma once

#include <set>
#include <string>

namespace hollyfen {

// The ids of the friends that the player has selected in a list.
class UserIdSelector {
public:
    static UserIdSelector& instance() {
        static UserIdSelector selector;
        return selector;
    }
    bool isSelected(const std::string& id) const { return ids_.contains(id); }
    void select(const std::string& id) { ids_.insert(id); }
    void unSelectOnly(const std::string& id) { ids_.erase(id); }
    void unselectAll() { ids_.clear(); }

private:
    std::set<std::string> ids_;
};

} // namespace hollyfen
