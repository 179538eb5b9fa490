#pragma once

#include "Workshop.h"

#include <map>

namespace assetc {

class Drawing;

// The key frames beside a drawing: how its groups move, turn, grow and fade from frame to frame.
class Clip {
public:
    struct Pose {
        std::string transform; // to be put before the group's own
        double opacity = 1;
    };

    Clip(const fs::path& file, const Drawing& drawing);

    int frames() const { return frames_; }
    bool still() const { return still_; }                        // the drawing at rest is wanted too
    const Pose* pose(const std::string& group, int frame) const; // none for a group that keeps still

private:
    int frames_ = 0;
    bool still_ = false;
    std::map<std::string, std::vector<Pose>, std::less<>> poses_;
};

} // namespace assetc
