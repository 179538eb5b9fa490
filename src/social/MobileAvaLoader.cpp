#include "social/MobileAvaLoader.h"

#include "assets/Root3dAsset.h"
#include "level/AtlasTextures.h"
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

// Loads the player's avatar, and passes it to `callback`. The avatar is the player's photo from the social network, or a default
// picture. `owner`: the object that will show the avatar.
void MobileAvaLoader::loadAva(rt::CallbackOwner* owner, const OnLoaded& callback) {
    // A player who has never logged in to a social network has no photo.
    if (!MobileNetworkingManager::hasEverLoggedIn()) return callback(defaultAvatar());

    // If the photo cannot be downloaded now, use the photo that is stored on this device.
    const std::string photo = PellSocApi::socApiUser() ? PellSocApi::socApiUser()->photo : "";
    const bool canDownload = !photo.empty() && NetworkChecker::isOnline();
    if (!canDownload) return loadFromSO(callback);

    // If a user has no photo, the social network sends the address of this placeholder picture.
    if (photo.find("stub_50x50.gif") != photo.npos) return callback(defaultAvatar());

    // Download the photo. `callback` is not called if `owner` was destroyed, or if a newer download has begun.
    const int downloadId = ++lastDownloadId;
    const auto isWanted = [ownerRef = rt::weakRefOf(owner), downloadId] { return ownerRef && downloadId == lastDownloadId; };
    ImageLoaderA::addLoading(IpManager::imgProxy(photo), callback, isWanted);
}

// Uses the photo that is stored on this device.
void MobileAvaLoader::loadFromSO(const OnLoaded& callback) {
    if (const auto photo = Connection::getPhoto()) return callback(std::move(*photo));
    callback(defaultAvatar());
}

} // namespace hollyfen
