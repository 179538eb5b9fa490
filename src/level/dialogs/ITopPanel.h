#pragma once

namespace hollyfen {

// A window with the friends' top list of a level.
class ITopPanel {
public:
    virtual ~ITopPanel() = default;
    virtual void refreshTopPanel() = 0; // call it when the friends have been loaded
};

} // namespace hollyfen
