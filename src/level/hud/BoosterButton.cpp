#include "level/hud/BoosterButton.h"

#include "app/Main.h"
#include "assets/Root3dAsset.h"
#include "assets/Textures.h"
#include "base/log/Log.h"
#include "data/Booster.h"
#include "data/UserBoosters.h"
#include "level/field/BubbleField.h"

namespace hollyfen {

namespace {
constexpr const char *notOwnedFrame = "1", *ownedFrame = "2", *selectedFrame = "4";
constexpr double glowAlpha = 0.5;
} // namespace

void BoosterButton::onCreated() {
    Container::onCreated();
    setName(booster_->name());
    for (const char* unused : {"placeholder", "iconAdd", "buy_me"}) getChild(unused).setVisible(false);
    const rt::TexturePtr texture = textureOf(Root3dAsset::ATLAS_ICONS, "icon2_" + booster_->name());
    if (!texture) return Log::add("Booster icon texture not found");
    rt::Sprite& icon = getChild<rt::Sprite>("icon");
    // `glow` is a second copy of the picture, which makes the picture brighter while the booster is selected.
    const auto picture = rt::make<rt::Picture>(texture), glow = rt::make<rt::Picture>(texture);
    for (const auto& layer : {picture, glow}) UIParser::scaleToCover(*layer, icon);
    icon.add(picture);
    icon.add(glow);
    glow->setName("selected");
    glow->setAlpha(glowAlpha);
    glow->setBlend(rt::Blend::Add);
    glow->setVisible(false);
    selectionGlow_ = glow.get();
}

void BoosterButton::update() {
    const int count = UserBoosters::getCountById(booster_->numericId());
    // In the phase LastPotion, no moves are left. The player can only pour a potion, not use a booster.
    const BubbleField* const field = BubbleField::getInstance();
    const bool canOnlyPourPotion = field && field->phase() == BubbleField::Phase::LastPotion;
    const bool isLocked = canOnlyPourPotion || Main::player.level() < booster_->unlockLevel();
    const bool canUse = count > 0 && !isLocked;

    Container& badge = getChild<Container>("count");
    badge.setVisible(canUse);
    if (canUse) badge.setTextOf("txt", std::to_string(count));
    const char* const frame = canUse ? ownedFrame : notOwnedFrame;
    getChild<Container>("bg").setFrame(isSelected_ ? selectedFrame : frame);
    setFilter(isLocked ? rt::Filter::saturation(-1) : nullptr); // a saturation of -1 makes the button grey
}

void BoosterButton::setSelected(bool on) {
    isSelected_ = on;
    if (selectionGlow_) selectionGlow_->setVisible(on);
    update();
}

} // namespace hollyfen
