#pragma once

#include "runtime/skeleton/Armature.h"

#include <string>

namespace hollyfen {

// Builds armatures from one skeleton file and one atlas. Both stay registered with SkelManager until `destroy` is called.
class SkelFactory {
public:
    // Throws if there is no resource named `skeletonName`. If the atlas is missing, the armatures are built without pictures.
    SkelFactory(std::string atlasName, std::string skeletonName);

    rt::ArmaturePtr buildArmature(std::string_view armature) const; // does not move before it is shown by a SkelArmatureClip
    void destroy();

private:
    void setupAtlas(const std::string& name);
    void setupSkeleton(const std::string& name);

    std::string atlasName, skeletonName;
};

} // namespace hollyfen
