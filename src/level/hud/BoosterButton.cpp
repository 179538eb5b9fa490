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

// A booster is an item that helps the player in a level. Called when the button of a booster is created. Shows the picture of the
// booster on it.
void BoosterButton::onCreated() {
    Container::onCreated(); // creates all parts that the layout contains
    setName(booster_->name());
    for (const char* unused : {"placeholder", "iconAdd", "buy_me"}) getChild(unused).setVisible(false);

    const rt::TexturePtr texture = textureOf(Root3dAsset::ATLAS_ICONS, "icon2_" + booster_->name());
    if (!texture) return Log::add("Booster icon texture not found");

    // Add the picture twice. The second copy, `glow`, makes the picture brighter while the booster is selected.
    rt::Sprite& icon = getChild<rt::Sprite>("icon");
    const auto picture = rt::make<rt::Picture>(texture), glow = rt::make<rt::Picture>(texture);
    for (const auto& layer : {picture, glow}) UIParser::scaleToCover(*layer, icon);
    icon.add(picture);
    icon.add(glow);

    // Hide the glow until the player selects the booster.
    glow->setName("selected");
    glow->setAlpha(glowAlpha);
    glow->setBlend(rt::Blend::Add);
    glow->setVisible(false);
    selectionGlow_ = glow.get();
}

// Called when the button must change, for example because the player has used a booster. Shows on the button how many of these
// boosters the player owns, and whether they can use one now.
void BoosterButton::update() {
    const int count = UserBoosters::getCountById(booster_->numericId());

    // The player unlocks each booster at a certain level. In the phase OnlyPotionAllowed, no moves are left, and the player can
    // only pour a potion. So all boosters are locked then.
    const BubbleField* const field = BubbleField::getInstance();
    const bool canOnlyPourPotion = field && field->phase() == BubbleField::Phase::OnlyPotionAllowed;
    const bool isLocked = canOnlyPourPotion || Main::player.level() < booster_->requiredLevel();
    const bool canUse = count > 0 && !isLocked;

    // Show the number on a badge, but only if the player can use the booster.
    Container& badge = getChild<Container>("count");
    badge.setVisible(canUse);
    if (canUse) badge.setTextOf("txt", std::to_string(count));

    // Choose the background. A locked button is grey.
    const char* const frame = canUse ? ownedFrame : notOwnedFrame;
    getChild<Container>("bg").setFrame(isSelected_ ? selectedFrame : frame);
    setFilter(isLocked ? rt::Filter::saturation(-1) : nullptr); // -1 removes all colour
}

void BoosterButton::setSelected(bool on) {
    isSelected_ = on;
    if (selectionGlow_) selectionGlow_->setVisible(on);
    update();
}

} // namespace hollyfen
