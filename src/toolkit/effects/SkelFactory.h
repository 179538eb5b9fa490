#pragma once

#include "runtime/skeleton/Armature.h"

#include <string>

namespace hollyfen {

// Builds the armatures of one skeleton file from one atlas. Both are registered under their names until `destroy`.
class SkelFactory {
public:
    // Throws when there is no skeleton of this name. Without its atlas the armatures lack their pictures.
    SkelFactory(std::string atlasName, std::string skeletonName);

    rt::ArmaturePtr buildArmature(std::string_view armature) const; // not on the clock; SkelArmatureClip sees to that
    void destroy();

private:
    void setupAtlas(const std::string& name);
    void setupSkeleton(const std::string& name);

    std::string atlasName, skeletonName;
};

} // namespace hollyfen
