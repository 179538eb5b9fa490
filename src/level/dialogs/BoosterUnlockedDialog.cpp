#include "level/dialogs/BoosterUnlockedDialog.h"

#include "app/Main.h"
#include "assets/Root3dAsset.h"
#include "assets/Textures.h"
#include "base/PivotPoint.h"
#include "base/lang/TextKey.h"
#include "base/sound/SoundManager.h"
#include "data/ShopListItems.h"
#include "level/Game.h"
#include "level/dialogs/GiftWording.h"
#include "level/dialogs/ItemPicture.h"
#include "level/dialogs/SocialButtons.h"
#include "level/dialogs/Wording.h"
#include "map/Map.h"
#include "social/PellSocApi.h"
#include "social/WallPostImageType.h"
#include "toolkit/effects/SkelRays.h"

#include <algorithm>

namespace hollyfen {
namespace {

constexpr int lastLevelWithoutShareButton = 10;
constexpr double pulseSeconds = 0.666, pulseScale = 1.15;

struct PostPicture {
    std::string_view shopItemName;
    const WallPostImageType* picture;
};
constexpr PostPicture postPictures[] = {
    {"plus5", &WallPostImageType::OPEN_BOOSTER_PLUS_5},
    {"pick", &WallPostImageType::OPEN_BOOSTER_PICK},
    {"locust", &WallPostImageType::OPEN_BOOSTER_LOCUST},
    {"plus1", &WallPostImageType::OPEN_BOOSTER_PLUS_1},
    {"amuletOfLife", &WallPostImageType::OPEN_AMULET_OF_LIFE},
    {"amuletOfTime", &WallPostImageType::OPEN_AMULET_OF_TIME},
    {"amuletOfDestruction", &WallPostImageType::OPEN_AMULET_OF_DESTRUCTION},
    {"amuletOfMovement", &WallPostImageType::OPEN_AMULET_OF_MOVEMENT},
    {"amuletOfSaintPumpkin", &WallPostImageType::OPEN_AMULET_OF_SAINT_PUMPKIN},
    {"amuletFrozenHeart", &WallPostImageType::OPEN_AMULET_OF_FROZEN_HEART},
};

void startPulsing(rt::Picture& icon) {
    PivotPoint::center(icon);
    rt::clock()
        .tween(&icon, pulseSeconds, rt::Ease::InQuad)
        .scaleTo(pulseScale * icon.scaleX())
        .repeatForever()
        .alternateDirection();
}

const WallPostImageType* pictureForPost(const Booster& item) {
    const auto found = std::ranges::find(postPictures, item.name(), &PostPicture::shopItemName);
    return found == std::end(postPictures) ? &WallPostImageType::OPEN_BOOSTER_CAT : found->picture;
}

} // namespace

void BoosterUnlockedDialog::checkBoosterOpen(int wonLevel) {
    if (const auto item = ShopListItems::getInstance().getBoosterByLevel(wonLevel + 1)) showBooster(item);
}

void BoosterUnlockedDialog::showBooster(std::shared_ptr<Booster> booster) {
    BoosterUnlockedDialog& window = newWindow();
    window.booster_ = std::move(booster);
    window.hasShareButton_ = Main::player.level() > lastLevelWithoutShareButton;
    window.show();
}

void BoosterUnlockedDialog::showAdLinkGift(const rt::Value& gifts) {
    if (!gifts.isList() || gifts.empty()) return;
    BoosterUnlockedDialog& window = newWindow();
    window.gifts_ = gifts;
    window.show();
}

bool BoosterUnlockedDialog::isAmulet() const { return booster_->type() == Booster::TYPE_AMULET; }

// -- content

// Called when the window opens, and again when the screen is rotated. The window shows either a booster that the player has just
// unlocked (`booster_`), or gifts.
void BoosterUnlockedDialog::fillLayout() {
    addMagicRays(); // light rays behind the content
    if (booster_)
        showBoosterDetails();
    else
        showGiftDetails();

    // The button tells the player's friends about the booster, or only closes the window.
    if (hasShareButton_)
        SocialButtons::setUpShareButton(*this, "ok_button", "button_say"_text, [this] { onShare(); });
    else
        SocialButtons::setUpContinueButton(*this, "ok_button");
}

// Shows the booster that the player has just unlocked by reaching a new level. An amulet is a booster that works for some days or
// forever.
void BoosterUnlockedDialog::showBoosterDetails() {
    // Write the name of the booster and what it does.
    setTextOf("header", LangManager::get(isAmulet() ? "amulet_open" : "booster_open"));
    setTextOf("booster_name_text", LangManager::get("booster_name_" + booster_->id));
    const std::string effect = LangManager::get("booster_description_" + booster_->id);
    setTextOf("booster_description_text", isAmulet() ? LangManager::getText("amulet_in_shop", effect) : effect);
    setTextOf("boosters_count", ""); // only used for gifts

    // Add rotating light rays behind the booster's picture.
    rt::DisplayObject& holder = getChild("booster_image");
    const auto rays = rt::make<SkelRays>();
    addAt(rays, indexOf(holder));
    rays->fitAround(holder);
    rays->setTouchable(false);

    // Add the picture. It grows and shrinks all the time.
    rt::Picture* const icon = showItemPicture(*this, booster_->iconTexture());
    if (icon) startPulsing(*icon);
}

void BoosterUnlockedDialog::showGiftDetails() {
    const GiftWording words = GiftWording::of(gifts_);
    setTextOf("header", LangManager::get("gift_title"));
    setTextOf("booster_name_text", words.name);
    setTextOf("booster_description_text", words.description);
    setTextOf("boosters_count", words.count);
    if (!words.pictureName.empty()) showItemPicture(*this, textureOf(Root3dAsset::ATLAS_ICONS, words.pictureName));
}

void BoosterUnlockedDialog::onShowCompleteHandler() {
    Dialog::onShowCompleteHandler();
    SoundManager::playSound(MSound::GET_BOOST);
    if (booster_)
        PellSocApi::fbAction(isAmulet() ? FBAction::UNLOCK_AN_AMULET : FBAction::UNLOCK_A_BOOSTER,
                             rt::Value::record({{"id", booster_->id}}));
}

// -- buttons

void BoosterUnlockedDialog::onShare() {
    if (isClosingOrClosed() || !SocialButtons::ensureFriendsReachable(*this, "ok_button")) return;
    const std::string message = LangManager::get(byGender("posting_i_open_man", "posting_i_open_woman")) + " " +
                                LangManager::get(isAmulet() ? "posting_amulet_explore" : "posting_common_explore");
    SocialButtons::post(*this, {message, pictureForPost(*booster_), "boosterUnlock"});
}

void BoosterUnlockedDialog::onCloseTriggeredHandler() {
    if (!isClosingOrClosed() && Map::getInstance().isInited) Map::getInstance().updateMap();
    Dialog::onCloseTriggeredHandler();
}

} // namespace hollyfen
