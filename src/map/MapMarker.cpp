#include "map/MapMarker.h"

#include "data/UserBoosters.h"
#include "level/LevelPictures.h"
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
constexpr int photoTextureSide = 50;
constexpr double photoSide = 60, vipStickerWidth = 32;
// Positions in `avatar_`, whose origin is the place of the player's picture in the marker's animation.
constexpr rt::Point photoCentre{4, 5}, framePosition{-32, -32}, vipStickerPosition{3, -31};
constexpr double frameScale = 0.8 * MapLevel::mobileScale;
constexpr rt::Rect touchArea{-45, -45, 90, 115}; // covers the player's picture and the pointer below the picture
constexpr double idleSeconds = 3;                // time without a touch after which the marker hops
constexpr int hopCount = 3;

rt::Bitmap cropToSquare(const rt::Bitmap& photo) {
    const double scale = double(photoTextureSide) / std::max(1, std::min(photo.width(), photo.height()));
    rt::Bitmap square(photoTextureSide, photoTextureSide);
    square.draw(photo, {scale, 0, 0, scale, 0, 0});
    return square;
}

rt::TexturePtr savePhotoAndCreateTexture(const MobileAvaLoader::Picture& picture) {
    const rt::Bitmap* const photo = std::get_if<rt::Bitmap>(&picture);
    if (!photo) return std::get<rt::TexturePtr>(picture);
    Connection::savePhoto(*photo); // for the next start of the game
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

// Loads the player's photo and shows it. `fromStore`: true to use only the photo that is stored on this device ("SO")
void MapMarker::loadMe(bool fromStore) {
    const auto onLoaded = [this](const MobileAvaLoader::Picture& picture) {
        // If the photo comes from the store, it is simply stored again.
        Root3dAsset::textures[PLAYER_PICTURE] = savePhotoAndCreateTexture(picture);
        showPicture();
    };
    if (fromStore) return MobileAvaLoader::loadFromSO(onLoaded);

    const bool hasPhoto = Root3dAsset::textures[PLAYER_PICTURE] != nullptr;
    if (!hasPhoto) MobileAvaLoader::loadFromSO(onLoaded); // shows the stored photo until the download has finished
    MobileAvaLoader::loadAva(this, onLoaded);             // starts the download
}

void MapMarker::showPicture() {
    const auto playerTexture = Root3dAsset::textures.find(PLAYER_PICTURE);
    if (playerTexture == Root3dAsset::textures.end() || !playerTexture->second) return;
    avatar_ = rt::make<rt::Sprite>();
    const auto photo = avatar_->add(rt::make<rt::Picture>(playerTexture->second));
    photo->setWidth(photoSide);
    photo->setHeight(photoSide);
    photo->setPosition(photoCentre.x - photoSide / 2, photoCentre.y - photoSide / 2);
    const auto frame = avatar_->add(rt::make<rt::Picture>(textureOf(Root3dAsset::ATLAS_MAP, "border_avatar_me")));
    frame->setPosition(framePosition.x, framePosition.y);
    frame->setScale(frameScale);

    disposeChildren();
    add(rt::make<rt::MinSizeSprite>(touchArea.width, touchArea.height))->setPosition(touchArea.x, touchArea.y);
    figure_ = add(rt::make<SkelMapUser>()); // the animated marker, which carries the player's picture
    figure_->setBonePicture(SkelMapUser::AVATAR_BONE, avatar_);
    figure_->playState(SkelObject::PAUSE); // the marker stands still until onIdle()
    createTimer();
    updateVipSticker();
}

void MapMarker::updateVipSticker() {
    if (!avatar_) return;
    if (!UserBoosters::hasSubscription()) {
        if (vipSticker_) vipSticker_->dispose(); // `vipSticker_` is a weak pointer, so it becomes null
        return;
    }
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
