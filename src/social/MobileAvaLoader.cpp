#include "social/MobileAvaLoader.h"

#include "assets/Root3dAsset.h"
#include "level/LevelPictures.h"
#include "server/Connection.h"
#include "server/IpManager.h"
#include "server/MobileNetworkingManager.h"
#include "server/NetworkChecker.h"
#include "social/PellSocApi.h"
#include "toolkit/ImageLoaderA.h"

namespace hollyfen {
namespace {

int lastDownloadId = 0;

rt::TexturePtr defaultAvatar() { return textureOf(Root3dAsset::ATLAS_ICONS, "defaultAvatar"); }

} // namespace

void MobileAvaLoader::loadAva(rt::Owner* owner, const OnLoaded& callback) {
    if (!MobileNetworkingManager::hasEverLoggedIn()) return callback(defaultAvatar());
    const std::string photo = PellSocApi::socApiUser() ? PellSocApi::socApiUser()->photo : "";
    const bool canDownload = !photo.empty() && NetworkChecker::isOnline();
    if (!canDownload) return loadFromSO(callback); // uses the photo that is stored on this device
    // If a user has no photo, the social network sends the address of this placeholder picture.
    if (photo.find("stub_50x50.gif") != photo.npos) return callback(defaultAvatar());
    const int downloadId = ++lastDownloadId;
    const auto isWanted = [ownerRef = rt::refOf(owner), downloadId] { return ownerRef && downloadId == lastDownloadId; };
    ImageLoaderA::addLoading(IpManager::imgProxy(photo), callback, isWanted);
}

// Uses the photo that is stored on this device.
void MobileAvaLoader::loadFromSO(const OnLoaded& callback) {
    if (const auto photo = Connection::getPhoto()) return callback(std::move(*photo));
    callback(defaultAvatar());
}

} // namespace hollyfen
