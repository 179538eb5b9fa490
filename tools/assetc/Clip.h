#pragma once

#include "Workshop.h"

#include <map>

namespace assetc {

class Drawing;

// The key frames of an animated drawing: how its groups move, turn, grow and fade from frame to frame.
class Clip {
public:
    struct Pose {
        std::string transform; // must be placed before the group's own transform
        double opacity = 1;
    };

    Clip(const fs::path& file, const Drawing& drawing);

    int frames() const { return frames_; }
    bool still() const { return still_; }                        // true if the unmoved drawing becomes a region too
    const Pose* pose(const std::string& group, int frame) const; // null: the group does not move

private:
    int frames_ = 0;
    bool still_ = false;
    std::map<std::string, std::vector<Pose>, std::less<>> poses_;
};

} // namespace assetc
