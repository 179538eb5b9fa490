#include "assets/Res.h"

#include "base/log/Log.h"
#include "runtime/data/Json.h"
#include "runtime/layout/Layout.h"
#include "runtime/sound/Sound.h"
#include "runtime/store/Files.h"

#include <stdexcept>

namespace hollyfen {
namespace {

std::string skeletonFile(const std::string& name) { return "skeletons/" + name + ".json"; }

const std::map<std::string, Res::Resource>& predefinedResources() {
    static const std::map<std::string, Res::Resource> items{
        {"CauldronSkeletonJSON", {Res::Resource::Kind::Data, skeletonFile("CauldronSkeletonJSON")}},
    };
    return items;
}

} // namespace

rt::Value Res::getLevels() {
    std::string error;
    if (const auto parsed = rt::json::parse(levels, &error)) return *parsed;
    throw std::runtime_error("The levels file is damaged: " + error);
}

// Finds out what kind of resource has this name: a layout, a sound or a data file. Throws an exception if there is no such
// resource.
Res::Resource Res::get(const std::string& name) {
    // First look in the list above, then among the layouts, the sounds and the skeletons. A skeleton is a file that describes an
    // animation.
    const auto predefined = predefinedResources().find(name);
    if (predefined != predefinedResources().end()) return predefined->second;
    if (rt::layoutExists(name)) return {Resource::Kind::Layout, name};
    if (rt::sound().exists(name)) return {Resource::Kind::Sound, name};
    if (rt::programFiles().exists(skeletonFile(name))) return {Resource::Kind::Data, skeletonFile(name)};

    // Nothing was found.
    const std::string failure = "RES: " + name + " not found";
    Log::add(failure);
    throw std::runtime_error(failure);
}

} // namespace hollyfen
