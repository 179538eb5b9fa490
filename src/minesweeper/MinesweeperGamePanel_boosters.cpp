#include "minesweeper/MinesweeperGamePanel.h"

#include "app/Main.h"
#include "base/Dispatchers.h"
#include "base/NetworkEvent.h"
#include "data/ShopListItems.h"
#include "data/UserBoosters.h"
#include "level/hud/BoosterButton.h"
#include "minesweeper/boosters/MinesweeperBoosterManager.h"

namespace hollyfen {

namespace {

constexpr const char* acceptButtons[] = {"boosterAcceptBtnPortr", "boosterAcceptBtnLands"};
constexpr const char* lockedFrame = "3"; // the picture of the button's background with a padlock
constexpr double buttonScale = 0.5, alphaWithoutTarget = 0.5;

bool isLocked(const Booster& booster) { return Main::player.level() < booster.requiredLevel(); }

} // namespace

// Called once, when the minesweeper mini-game opens. Creates the buttons with which the player uses boosters.
void MinesweeperGamePanel::createBoosters() {
    rt::Sprite& bar = getChild<rt::Sprite>("panelBoosters");
    for (const ShopListItems::Item& booster : ShopListItems::getInstance().getListGameBooster()) {
        if (!MinesweeperBoosterManager::isSupported(*booster)) continue;

        // Add the booster's button to the bar.
        const auto button = bar.add(rt::make<BoosterButton>(booster));
        boosterButtons_.push_back(button.get());
        button->setScale(buttonScale);
        const bool canBeUsed = button->hasPicture() && !isLocked(*booster);
        if (!canBeUsed) continue;

        // When the player taps the button, start to use the booster. Until its end, the hint button and the rules button are
        // disabled. The code that ends the use of a booster enables them again.
        button->on(TOUCH, this, [this, booster](rt::Event& event) {
            const auto& touched = static_cast<rt::TouchEvent&>(event);
            if (!touched.ended() || touched.touch.cancelled) return;
            disableButtons();
            MinesweeperBoosterManager::proceedTouch(booster);
        });
    }
    setIndexOf(bar, 0); // moves the bar behind all other controls

    // For some boosters, the player must select a cell. The accept button then uses the booster on this cell, and the decline
    // button cancels. Both buttons exist twice: for portrait and for landscape screens.
    for (const char* name : acceptButtons) onPress(name, [this] { onBoosterAcceptButton(); });
    for (const char* name : {"boosterDeclineBtnPortr", "boosterDeclineBtnLands"})
        onPress(name, &MinesweeperBoosterManager::deactivateManualBooster);

    // Update the buttons now, and whenever the player's data changes.
    Dispatchers::network().on(NetworkEvent::UPDATE_USER, this, &MinesweeperGamePanel::updateBoosters);
    updateBoosters();
}

// Called when the number of boosters has changed, or when the player has selected a booster. Updates the buttons of all boosters:
// - a booster that the player has not unlocked yet: shows a padlock
// - a booster that the player does not own: shows its picture and a plus sign
// - a booster that the player owns: shows its picture and the number
void MinesweeperGamePanel::updateBoosters() {
    for (BoosterButton* const button : boosterButtons_) {
        const bool locked = isLocked(*button->booster()); // the player has not reached the necessary level yet

        // setSelected() updates the whole button: its number, its normal background and its colour. It makes locked boosters
        // grey. Remove this colour, because the padlock already marks them.
        button->setSelected(button == selectedButton_);
        button->setFilter(nullptr);

        // Show the plus sign, the picture or the padlock.
        button->getChild("iconAdd").setVisible(!locked && UserBoosters::getCountById(button->booster()->numericId()) < 1);
        button->getChild("icon").setVisible(!locked);
        if (locked) button->getChild<Container>("bg").setFrame(lockedFrame); // the background with the padlock
    }
}

// For some boosters, the player must select a cell. Called with `selected` = true when this selection begins, and with false when
// it has ended. `name` is the name of the booster.
void MinesweeperGamePanel::setBoosterButtonSelected(std::string_view name, bool selected) {
    // During the selection, show only the button of this booster. After the selection, show all buttons.
    selectedButton_ = nullptr;
    for (BoosterButton* const button : boosterButtons_) {
        if (selected && button->name() == name) selectedButton_ = button;
        button->setVisible(!selected || button == selectedButton_);
    }

    // Update everything that depends on `selectedButton_`.
    updateBoosters();                        // highlights the selected button
    setHintAndRulesEnabled(canUseButtons()); // disables the hint button and the rules button during the selection
    setBoosterTarget(std::nullopt);          // the player has not selected a cell yet

    // First put all buttons into their normal places. Then show the accept button and the decline button, and move the selected
    // booster between them.
    placeBoosterBar();
    updateSelectionButtons();
}

void MinesweeperGamePanel::selectBoosterTarget(rt::Point posOnField) { setBoosterTarget(posOnField); }

void MinesweeperGamePanel::setBoosterTarget(std::optional<rt::Point> posOnField) {
    boosterTarget_ = posOnField;
    for (const char* name : acceptButtons) getChild(name).setAlpha(boosterTarget_ ? 1 : alphaWithoutTarget);
}

void MinesweeperGamePanel::onBoosterAcceptButton() {
    if (boosterTarget_) MinesweeperBoosterManager::tryUseBooster(*boosterTarget_);
}

} // namespace hollyfen
