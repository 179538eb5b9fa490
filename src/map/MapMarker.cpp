#include "map/MapMarker.h"

#include "data/UserBoosters.h"
#include "level/AtlasTextures.h"
#include "map/Map.h"
#include "map/MapLevel.h"
#include "map/SkelMapUser.h"
#include "runtime/display/MinSizeSprite.h"
#include "server/Connection.h"
#include "social/MobileAvaLoader.h"
#include "toolkit/Root3d.h"
#include "toolkit/containers/VipSticker.h"

#include <algorithm>

namespace hollyfen {
namespace {

constexpr const char* PLAYER_PICTURE = "me"; // name of the player's picture in Root3dAsset::textures
constexpr int photoTextureSize = 50;
constexpr double photoSize = 60, vipStickerWidth = 32;
// Positions in `avatar_`, whose origin is the place of the player's picture in the marker's animation.
constexpr rt::Point photoCentre{4, 5}, framePosition{-32, -32}, vipStickerPosition{3, -31};
constexpr double frameScale = 0.8 * MapLevel::mobileScale;
constexpr rt::Rect touchArea{-45, -45, 90, 115}; // covers the player's picture and the pointer below the picture
constexpr double idleSeconds = 3;                // time without a touch after which the marker hops
constexpr int hopCount = 3;

rt::Bitmap cropToSquare(const rt::Bitmap& photo) {
    const double scale = double(photoTextureSize) / std::max(1, std::min(photo.width(), photo.height()));
    rt::Bitmap square(photoTextureSize, photoTextureSize);
    square.draw(photo, {scale, 0, 0, scale, 0, 0});
    return square;
}

// Called when the player's picture was loaded. `picture` is a photo, or the game's default picture. Returns a texture with this
// picture.
rt::TexturePtr savePhotoAndCreateTexture(const MobileAvaLoader::Picture& picture) {
    // The default picture already is a texture.
    const rt::Bitmap* const photo = std::get_if<rt::Bitmap>(&picture);
    if (!photo) return std::get<rt::TexturePtr>(picture);

    // Store the photo on this device, so that it can be shown at the next start of the game.
    Connection::savePhoto(*photo);

    // Create a square texture of the photo. If the graphics card loses the texture, onRestore() creates its pixels again from the
    // stored photo.
    const rt::TexturePtr texture = rt::Texture::fromBitmap(cropToSquare(*photo));
    texture->onRestore([](const rt::Texture& lost) {
        if (const auto stored = Connection::getPhoto()) lost.upload(cropToSquare(*stored));
    });
    return texture;
}

} // namespace

void MapMarker::onCreated() {
    setName("marker");
    setScale(0.7);
    Root3d::instance->on(TOUCH, this, &MapMarker::onRootTouch);
    Connection::GLOBAL_DISPATCHER().on(NetworkEvent::UPDATE_USER_BOOSTERS, this, &MapMarker::updateVipSticker);
    showPicture();
}

// -- the picture

// Loads the player's photo, and shows it on the player's marker on the map:
// - `fromStore` is true: uses the photo that is stored on this device.
// - `fromStore` is false: downloads the photo. Until the download has finished, the marker shows the stored photo.
void MapMarker::loadMe(bool fromStore) {
    // This function is called with each loaded photo, also with the stored photo. It stores the photo on this device and shows
    // it. If the photo comes from this device, storing it again makes no difference.
    const auto onLoaded = [this](const MobileAvaLoader::Picture& picture) {
        Root3dAsset::textures[PLAYER_PICTURE] = savePhotoAndCreateTexture(picture);
        showPicture();
    };

    // Use only the stored photo. "SO" means the storage on this device.
    if (fromStore) return MobileAvaLoader::loadFromSO(onLoaded);

    // Show the stored photo if the marker has no photo yet. Then download the current photo, which replaces it.
    const bool hasPhoto = Root3dAsset::textures[PLAYER_PICTURE] != nullptr;
    if (!hasPhoto) MobileAvaLoader::loadFromSO(onLoaded);
    MobileAvaLoader::loadAva(this, onLoaded);
}

// Builds the marker that stands at the player's level on the map. The marker is an animated figure, which carries the player's
// picture.
void MapMarker::showPicture() {
    // Do nothing if the player's picture was not loaded yet.
    const auto playerTexture = Root3dAsset::textures.find(PLAYER_PICTURE);
    if (playerTexture == Root3dAsset::textures.end() || !playerTexture->second) return;

    // Create the player's picture: a photo in a frame.
    avatar_ = rt::make<rt::Sprite>();
    const auto photo = avatar_->add(rt::make<rt::Picture>(playerTexture->second));
    photo->setWidth(photoSize);
    photo->setHeight(photoSize);
    photo->setPosition(photoCentre.x - photoSize / 2, photoCentre.y - photoSize / 2);
    const auto frame = avatar_->add(rt::make<rt::Picture>(textureOf(Root3dAsset::ATLAS_MAP, "border_avatar_me")));
    frame->setPosition(framePosition.x, framePosition.y);
    frame->setScale(frameScale);

    // Remove the previous figure. Add an invisible area that the player can tap, and the new figure.
    disposeChildren();
    add(rt::make<rt::MinSizeSprite>(touchArea.width, touchArea.height))->setPosition(touchArea.x, touchArea.y);
    figure_ = add(rt::make<SkelMapUser>());
    figure_->setBonePicture(SkelMapUser::AVATAR_BONE, avatar_); // lets the figure carry the picture

    // The figure stands still at first. If the player does not touch the screen for three seconds, a timer lets it hop.
    figure_->playState(SkelObject::PAUSE);
    createTimer(); // starts this timer

    // If the player has a subscription, add a sticker to the picture.
    updateVipSticker();
}

// A player with a subscription has a sticker ("VIP") on their picture on the map. Called when the subscription may have begun or
// ended. Adds or removes the sticker.
void MapMarker::updateVipSticker() {
    if (!avatar_) return; // the player's picture was not loaded yet

    // Without a subscription, remove the sticker.
    if (!UserBoosters::hasSubscription()) {
        if (vipSticker_) vipSticker_->dispose(); // `vipSticker_` is a weak pointer, so it becomes null
        return;
    }

    // With a subscription, add the sticker if it is missing.
    if (vipSticker_) return;
    const auto sticker = avatar_->add(rt::make<VipSticker>());
    sticker->fitWidth(vipStickerWidth);
    sticker->setPosition(vipStickerPosition.x, vipStickerPosition.y);
    vipSticker_ = sticker.get();
}

// -- hopping

// Starts the timer that makes the marker hop, unless it is already running.
void MapMarker::createTimer() {
    const bool isRunning = idleTimer_ && rt::clock().contains(*idleTimer_);
    if (figure_ && !isRunning) idleTimer_ = rt::clock().afterSeconds(idleSeconds, this, [this] { onIdle(); });
}

// In spite of its name, restarts the timer that makes the marker hop.
void MapMarker::destroyTimer() {
    rt::clock().remove(idleTimer_);
    idleTimer_ = nullptr;
    createTimer();
}

void MapMarker::onRootTouch(rt::TouchEvent& event) {
    if (event.began()) postponeHopping();
}

// The marker shows the player's picture on the map. Called when the player has not touched the screen for three seconds. Lets the
// marker hop.
void MapMarker::onIdle() {
    // While a window covers the map, the map is frozen. Then try again after three seconds.
    const bool isMapFrozen = !rt::clock().contains(Map::animationClock());
    if (isMapFrozen) return postponeHopping();

    // After the hops, the marker stands still for three seconds. Then this function is called again.
    const auto onHopsEnded = [this] {
        postponeHopping();
        figure_->playState(SkelObject::PAUSE);
    };
    figure_->playState(SkelObject::ACTION, onHopsEnded, hopCount);
}

} // namespace hollyfen
