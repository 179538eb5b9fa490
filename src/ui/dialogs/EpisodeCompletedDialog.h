#pragma once

namespace hollyfen {

// Not built yet.
class EpisodeCompletedDialog {
public:
    static inline int _location = 1; // the completed one
    static EpisodeCompletedDialog& getInstance() {
        static EpisodeCompletedDialog dialog;
        return dialog;
    }
    void show() {}
};

} // namespace hollyfen
