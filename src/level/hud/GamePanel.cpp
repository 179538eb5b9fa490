#include "level/hud/GamePanel.h"

#include "app/Display.h"
#include "app/Main.h"
#include "base/Dim.h"
#include "base/Dispatchers.h"
#include "base/GuiEvent.h"
#include "base/NetworkEvent.h"
#include "level/BubbleMain.h"
#include "level/field/BubbleField.h"
#include "level/hud/BoilerLiquid.h"
#include "level/hud/BoosterButton.h"
#include "level/hud/CounterPanel.h"
#include "level/hud/VegetablesPanel.h"
#include "map/SettingsPanelMobile.h"
#include "runtime/anim/Clock.h"
#include "toolkit/buttons/Button.h"

namespace hollyfen {

namespace {
constexpr const char* counterNames[] = {"count1", "count2", "count3", "count4"};
constexpr const char* preloadedLayouts[] = {"HeroModePopupMobile", "LevelCompletedPopupMobile"};
} // namespace

GamePanel::GamePanel() = default;

GamePanel::~GamePanel() {
    if (instance == this) instance = nullptr;
}

bool GamePanel::stopGame() { return !BubbleField::getInstance() || BubbleField::getInstance()->isGameFinished(); }

std::string GamePanel::parseUIClass() const {
    return game().type == Game::ON_BOSS ? "GamePanelHFBossModeMobile" : "GamePanelHFMobile";
}
const Game& GamePanel::game() const { return *BubbleMain::getInstance()->gameState; }

// Called when a level opens. Creates the panel around the field, which shows for example the moves, the score and the boosters.
void GamePanel::onCreated() {
    Container::onCreated(); // creates all parts that the layout contains
    isBossMode_ = game().type == Game::ON_BOSS;
    scoreTargets_ = game().scoreTargets;

    // Other classes need these two parts of the panel.
    topLayer = rt::make<rt::Sprite>(); // Display puts this layer in front of the field
    panelPoints = getChild<Container>("panelPoints").sharedPointer<rt::Sprite>();

    // Fill the panel with content.
    createCounters();
    createSettingsPanel();
    createScore();
    getChild("addMoves").setVisible(false); // the game does not use this part of the layout
    createBoosters();

    instance = this; // from now on, the rest of the game can find the panel
    subscribe();     // updates the panel whenever its content changes
    onResize();      // arranges the parts for the current screen size

    // Load the textures of these dialogs now, so that the dialogs open without a delay during the level.
    for (const char* layout : preloadedLayouts)
        preloadedWindows_.push_back(rt::make<Container>(UIParser::loadLayoutRecord(layout)));
}

// Called when a level opens. Shows the targets of the level, for example ten tomatoes to collect, and how many items the player
// has collected for each target.
void GamePanel::createCounters() {
    // Each of these four places can show one target.
    std::vector<rt::Sprite*> places;
    for (const char* name : counterNames) places.push_back(&getChild<rt::Sprite>(name));

    // Show the targets and, on a boss level, the boss.
    counterPanel_ = std::make_unique<CounterPanel>();
    counterPanel_->createCounterPanel(places, isBossMode_ ? findChild<rt::Sprite>("boss_stand") : nullptr);

    // Show a plate behind the targets. Its size depends on their number.
    vegetablesPanel_ = &getChild<VegetablesPanel>("bg_veg");
    updateVegetablesPanel();

    // On ordinary levels, the tutorial can highlight a single target. The object "placeholder" marks the area of this target, and
    // the player must not see it. On boss levels, the tutorial highlights the whole plate instead.
    if (isBossMode_) return;
    for (const char* name : counterNames) getChild<Container>(name).getChild("placeholder").setVisible(false);
}

void GamePanel::createSettingsPanel() {
    settingsButton_ = &getChild<Button>("btnSettings");
    settingsButton_->on(Button::TRIGGERED, this, &GamePanel::onSettings);
    Main::settingsPanelInstance = rt::make<SettingsPanelMobile>();
}

void GamePanel::onSettings() {
    if (!Main::settingsPanelInstance) return;
    if (Main::settingsPanelInstance->isVisible())
        Main::settingsPanelInstance->hide();
    else
        Main::settingsPanelInstance->show();
}

// Called when a level opens. From now on, the panel around the field updates its numbers whenever they change.
void GamePanel::subscribe() {
    // Show the new moves, time, score and boosters.
    rt::EventDispatcher& events = Display::GLOBAL_DISPATCHER();
    events.on(GuiEvent::UPDATE_MOVES, this, &GamePanel::onMovesChanged);
    events.on(GuiEvent::UPDATE_TIME, this, &GamePanel::onTimeChanged);
    events.on(GuiEvent::UPDATE_SCORE, this, &GamePanel::onScoreChanged); // only notes that onFrame() must show the new score
    Dispatchers::network().on(NetworkEvent::UPDATE_USER_BOOSTERS, this, &GamePanel::updateBoosters);
    on(FRAME, this, &GamePanel::onFrame);

    // Destroy the panel when it is removed from the screen.
    on(REMOVED_FROM_STAGE, this, &GamePanel::destruct);
}

void GamePanel::reorgonizeSettings() {
    if (Main::settingsPanelInstance) topLayer->add(Main::settingsPanelInstance->sharedPointer<rt::Sprite>());
    topLayer->add(settingsButton_->sharedPointer<Button>());
}

void GamePanel::destroySettingsUI() {
    if (settingsButton_) settingsButton_->removeFromParent();
    Main::settingsPanelInstance = nullptr;
}

// Called when the panel is removed from the screen, usually at the end of a level. Destroys the panel and everything in it.
void GamePanel::destruct() {
    const bool hasContent = isParsed_; // false after the first call of this function
    if (!hasContent) return;

    // These steps must come before Container::destruct(), because some of them use the children of the panel.
    deselectBooster();
    boosterButtons_.clear();
    counterPanel_.reset();
    if (vegetablesPanel_) vegetablesPanel_->destroy();
    if (instance == this) instance = nullptr; // the rest of the game must not find this panel any more
    preloadedWindows_.clear();                // some dialogs that were loaded early, so that they open without a delay

    Container::destruct(); // destroys the children
}

// -- Functions with which other classes find parts of this panel

rt::DisplayObject* GamePanel::returnMovePanel() {
    return instance ? instance->getChild<Container>("panelMoves").findChild("placeholder") : nullptr;
}
rt::DisplayObject* GamePanel::returnVegetablesBg() { return instance ? instance->vegetablesPanel_->currBGImage.get() : nullptr; }

rt::DisplayObject* GamePanel::findTargetCounter(std::string_view name) {
    if (!instance) return nullptr;
    return instance->isBossMode_ ? returnVegetablesBg() : instance->getChild<Container>(name).findChild("placeholder");
}

rt::DisplayObject* GamePanel::returnBooster(std::string_view name) {
    return instance ? instance->getBoosterButton(name) : nullptr;
}

rt::DisplayObject* GamePanel::returnAcceptBoosterBtn() {
    return instance ? instance->findChild(Dim::isPortrait() ? "boosterAcceptBtnPortr" : "boosterAcceptBtnLands") : nullptr;
}

rt::Point GamePanel::getClockPosition() const {
    const Container& moves = getChild<Container>("panelMoves");
    return toGlobal({moves.x() + moves.width() / 2, moves.y() + moves.height() / 2});
}

rt::Point GamePanel::returnGlobalPointMoves() const { return movesOrTimeText_->parent()->toGlobal(movesOrTimeText_->position()); }

} // namespace hollyfen
