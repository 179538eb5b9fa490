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
constexpr double photoSide = 60, stickerSide = 32;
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
    Connection::savePhoto(*photo);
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

void MapMarker::loadMe(bool fromStore) {
    const auto loaded = [this](const MobileAvaLoader::Picture& picture) {
        Root3dAsset::textures[PLAYER_PICTURE] = savePhotoAndCreateTexture(picture);
        showPicture();
    };
    // Show the stored picture until the download has finished.
    if (fromStore || !Root3dAsset::textures[PLAYER_PICTURE]) MobileAvaLoader::loadFromSO(loaded);
    if (!fromStore) MobileAvaLoader::loadAva(this, loaded);
}

void MapMarker::showPicture() {
    const auto me = Root3dAsset::textures.find(PLAYER_PICTURE);
    if (me == Root3dAsset::textures.end() || !me->second) return;
    avatar_ = rt::make<rt::Sprite>();
    const auto photo = avatar_->add(rt::make<rt::Picture>(me->second));
    photo->setWidth(photoSide);
    photo->setHeight(photoSide);
    photo->setPosition(4 - photoSide / 2, 5 - photoSide / 2);
    const auto frame = avatar_->add(rt::make<rt::Picture>(textureOf(Root3dAsset::ATLAS_MAP, "border_avatar_me")));
    frame->setPosition(-32, -32);
    frame->setScale(0.8 * MapLevel::mobileScale);

    removeChildren(true);
    add(rt::make<rt::MinSizeSprite>(touchArea.width, touchArea.height))->setPosition(touchArea.x, touchArea.y);
    figure_ = add(rt::make<SkelMapUser>());
    figure_->setBonePicture(SkelMapUser::AVATAR_BONE, avatar_);
    figure_->playState(SkelObject::PAUSE);
    createTimer();
    updateVipSticker();
}

void MapMarker::updateVipSticker() {
    if (!avatar_) return;
    if (!UserBoosters::hasSubscription()) {
        if (vipSticker_) vipSticker_->dispose();
        return;
    }
    if (vipSticker_) return;
    const auto sticker = avatar_->add(rt::make<VipSticker>());
    sticker->fitWidth(stickerSide);
    sticker->setPosition(3, -31);
    vipSticker_ = sticker.get();
}

// -- hopping

void MapMarker::createTimer() {
    if (figure_ && !(idleTimer_ && rt::clock().contains(*idleTimer_)))
        idleTimer_ = rt::clock().afterSeconds(idleSeconds, this, [this] { onIdle(); });
}

void MapMarker::destroyTimer() {
    rt::clock().remove(std::exchange(idleTimer_, nullptr));
    createTimer();
}

void MapMarker::onRootTouch(rt::TouchEvent& event) {
    if (event.began()) destroyTimer();
}

void MapMarker::onIdle() {
    const bool frozen = !rt::clock().contains(Map::animationClock());
    if (frozen) return destroyTimer();
    const auto rest = [this] {
        destroyTimer();
        figure_->playState(SkelObject::PAUSE);
    };
    figure_->playState(SkelObject::ACTION, rest, hopCount);
}

} // namespace hollyfen
