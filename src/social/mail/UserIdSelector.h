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
    bool isSelected(const std::string& id) const { return selectedIds_.contains(id); }
    void selectUser(const std::string& id) { selectedIds_.insert(id); }
    void unSelectOnly(const std::string& id) { selectedIds_.erase(id); }
    void unselectAll() { selectedIds_.clear(); }

private:
    std::set<std::string> selectedIds_;
};

} // namespace hollyfen
