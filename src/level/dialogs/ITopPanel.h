#pragma once

namespace hollyfen {

// Holds the friends' top list of a level.
class ITopPanel {
public:
    virtual ~ITopPanel() = default;
    virtual void refreshTopPanel() = 0; // the friends are known now
};

} // namespace hollyfen
