#pragma once

#include "Workshop.h"

#include <map>

namespace assetc {

class Drawing;

// The animation of the drawing NAME.svg, read from the file NAME.clip.json. Each frame can move, turn, scale and fade the
// drawing's groups.
class Clip {
public:
    struct Pose {
        std::string transform; // must be added in front of the existing value of the group's SVG attribute `transform`
        double opacity = 1;
    };

    Clip(const fs::path& file, const Drawing& drawing);

    int frameCount() const { return frameCount_; }
    // True if the atlas must also contain a still picture of the unchanged drawing.
    bool needsStillPicture() const { return needsStillPicture_; }
    const Pose* pose(const std::string& group, int frame) const; // null if the clip never changes this group

private:
    int frameCount_ = 0;
    bool needsStillPicture_ = false;
    std::map<std::string, std::vector<Pose>, std::less<>> poses_;
};

} // namespace assetc
