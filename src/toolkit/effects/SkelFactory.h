#pragma once

#include "runtime/skeleton/Armature.h"

#include <string>

namespace hollyfen {

// Builds armatures (animated figures) from one skeleton file and one atlas of pictures. SkelManager keeps the skeleton and the
// atlas in memory until `destroy` is called.
class SkelFactory {
public:
    // Throws an exception if there is no resource `skeletonName`. If the atlas is missing, the armatures have no pictures.
    SkelFactory(std::string atlasName, std::string skeletonName);

    rt::ArmaturePtr buildArmature(std::string_view armature) const; // the armature only moves if a SkelArmatureClip shows it
    void destroy();

private:
    void setupAtlas(const std::string& name);
    void setupSkeleton(const std::string& name);

    std::string atlasName, skeletonName;
};

} // namespace hollyfen
