#pragma once

#include "toolkit/windows/UnbuiltDialog.h"

#include <string>

namespace hollyfen {

// Hands over the moves or seconds that a friend has sent. Not built yet.
class HelpJammedFriend : public UnbuiltDialog<HelpJammedFriend> {
public:
    void showHelp(const std::string&, const std::string&) {} // type of the level, network id of the friend
};

} // namespace hollyfen
