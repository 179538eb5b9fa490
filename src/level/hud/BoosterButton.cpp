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
constexpr double selectedAlpha = 0.5;
} // namespace

void BoosterButton::onCreated() {
    Container::onCreated();
    setName(booster_->name());
    for (const char* unused : {"placeholder", "iconAdd", "buy_me"}) getChild(unused).setVisible(false);
    const rt::TexturePtr texture = textureOf(Root3dAsset::ATLAS_ICONS, "icon2_" + booster_->name());
    if (!texture) return Log::add("Booster icon texture not found");
    rt::Sprite& icon = getChild<rt::Sprite>("icon");
    const auto picture = rt::make<rt::Picture>(texture), selected = rt::make<rt::Picture>(texture);
    UIParser::fitIn(selected, icon, false);
    UIParser::fitIn(picture, icon);
    icon.add(selected);
    selected->setName("selected");
    selected->setAlpha(selectedAlpha);
    selected->setBlend(rt::Blend::Add);
    selected->setVisible(false);
    selectionGlow_ = selected.get();
}

void BoosterButton::update() {
    const int count = UserBoosters::getCountById(booster_->numericId());
    const BubbleField* const field = BubbleField::getInstance();
    const bool refused = field && field->phase() == BubbleField::Phase::LastPotion;
    const bool locked = refused || Main::player.level()<booster_->unlockLevel(), owned = count> 0 && !locked;
    Container& badge = getChild<Container>("count");
    badge.setVisible(owned);
    if (owned) badge.setTextOf("txt", std::to_string(count));
    getChild<Container>("bg").setFrame(isSelected_ ? selectedFrame : owned ? ownedFrame : notOwnedFrame);
    setFilter(locked ? rt::Filter::saturation(-1) : nullptr);
}

void BoosterButton::setSelected(bool on) {
    isSelected_ = on;
    if (selectionGlow_) selectionGlow_->setVisible(on);
    update();
}

} // namespace hollyfen
