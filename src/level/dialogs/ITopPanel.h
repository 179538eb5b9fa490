#pragma once

namespace hollyfen {

// Interface of a window that contains the top list of a level: the player and their friends, sorted by score.
class ITopPanel {
public:
    virtual ~ITopPanel() = default;
    virtual void refreshTopPanel() = 0; // must be called after the player's friends have been loaded
};

} // namespace hollyfen
