#include "minesweeper/MinesweeperGamePanel.h"

#include "base/Dim.h"
#include "level/hud/BoosterButton.h"
#include "map/SettingsPanelMobile.h"
#include "minesweeper/boosters/MinesweeperBoosterManager.h"

namespace hollyfen {

namespace {

constexpr double barScale = 1.3, barInset = 1.1 * MinesweeperGamePanel::BOOSTER_BUTTON_WIDTH;
constexpr double screenEdgeMargin = 8;
constexpr double minGapToBar = 5; // minimum distance between the field and the booster bar
// The field leaves at least this share of the screen's long side free. The score, the hint and similar controls share this space.
// With less space, they would be too small to read.
constexpr double minShareForControls = 0.17;

double margin() { return 50 * Dim::shortToLongSideRatio(); }

// Moves the object so that one point of its bounds lies at `place`. `share` selects this point: {0, 0} is the top left corner,
// {1, 1} the bottom right corner. Returns the object's new bounds.
rt::Rect placeAt(rt::DisplayObject& object, rt::Point share, rt::Point place) {
    const rt::Rect bounds = object.bounds();
    object.setPosition(object.x() + place.x - bounds.x - share.x * bounds.width,
                       object.y() + place.y - bounds.y - share.y * bounds.height);
    return object.bounds();
}

rt::DisplayObject& rescale(rt::DisplayObject& object, double scale) {
    object.setScale(scale);
    return object;
}

void shrink(rt::DisplayObject& object, double share) { object.setScale(object.scaleX() * std::min(1.0, share)); }

constexpr rt::Point middle{0.5, 0.5}, top{0.5, 0}, topLeft{0, 0}, left{0, 0.5}, right{1, 0.5};

} // namespace

rt::Rect MinesweeperGamePanel::roomForField() {
    const double width = Dim::W_S, height = Dim::H_S, start = minShareForControls * std::max(width, height);
    const double length = std::max(width, height) - start - barInset - minGapToBar;
    return Dim::isPortrait() ? rt::Rect{0, start, width, length} : rt::Rect{start, 0, length, height};
}

void MinesweeperGamePanel::resize() {
    placeSettingsPanel();
    Dim::isPortrait() ? layOutPortrait() : layOutLandscape();
    placeBoosters();
    MinesweeperBoosterManager::updateBoosterCursorPosition();
}

void MinesweeperGamePanel::placeSettingsPanel() {
    const rt::DisplayObject& button = getChild("btnSettings");
    const rt::Rect place =
        placeAt(rescale(getChild("btnSettings"), Dim::guiScale), {1.1, 1.1}, {double(Dim::W_S), double(Dim::H_S)});
    settingsPanel_->placeBehind(button, place.width, Dim::guiScale);
}

// Places the controls in a row above the field.
void MinesweeperGamePanel::layOutPortrait() {
    const double strip = fieldBounds_.top();
    const double scale = 0.9 * std::min(strip / defaultHintPanelBounds_.height, Dim::W_S / 3.0 / defaultHintPanelBounds_.width);
    const rt::Rect hint = placeAt(rescale(hintPanel(), scale), middle, {Dim::W_S / 2.0, strip / 2});
    placeAt(rescale(getChild("start_bucket"), scale), right, {hint.left() - margin(), strip / 2});
    rt::DisplayObject& seeds = rescale(getChild("panelSeeds"), goldScale_ * 0.6 * scale * Dim::shortToLongSideRatio());
    shrink(seeds, (Dim::W_S - screenEdgeMargin - hint.right() - margin()) / seeds.width());
    rt::DisplayObject& rules = rescale(getChild("rules_btn"), 0.7 * scale);
    const double gap = std::min(margin(), (strip - screenEdgeMargin - seeds.height() - rules.height()) / 2);
    const rt::Rect gold = placeAt(seeds, topLeft, {hint.right() + margin(), std::max(gap, hint.top())});
    placeAt(rules, top, {gold.centre().x, gold.bottom() + gap});
}

// Places the controls in a column to the left of the field.
void MinesweeperGamePanel::layOutLandscape() {
    const double strip = fieldBounds_.left(), third = Dim::H_S / 3.0;
    const double scale =
        std::min(strip / defaultHintPanelBounds_.width, third / defaultHintPanelBounds_.height) * (third > strip ? 0.8 : 1);
    struct Part {
        const char* name;
        double relativeScale, marginsAbove;
    };
    const Part parts[] = {
        {"panelSeeds", goldScale_ * 0.4, 1}, {"start_bucket", 1, 0.5}, {"panel_tips", 1, 1}, {"rules_btn", 0.8, 1}};
    double height = margin();
    for (const Part& part : parts) {
        rt::DisplayObject& object = rescale(getChild(part.name), part.relativeScale * scale);
        shrink(object, strip / object.width());
        height += part.marginsAbove * margin() + object.height();
    }
    const double fit = std::min(1.0, Dim::H_S / height);
    for (double y = 0; const Part& part : parts) {
        shrink(getChild(part.name), fit);
        y = placeAt(getChild(part.name), top, {strip / 2, y + fit * part.marginsAbove * margin()}).bottom();
    }
}

// Places the booster bar. While the player selects a cell for a booster, the bar shows only this booster, between a decline
// button and an accept button.
void MinesweeperGamePanel::placeBoosters() {
    const bool upright = Dim::isPortrait();
    for (int i = 0; BoosterButton* const button : boosterButtons_) {
        const int along = BOOSTER_BUTTON_WIDTH * i++;
        button->setPosition(upright ? along : 0, upright ? 0 : along);
    }
    rt::DisplayObject& bar = rescale(getChild("panelBoosters"), barScale);
    if (upright) {
        placeAt(bar, top, {Dim::W_S / 2.0, Dim::H_S - barInset});
    } else {
        // If the screen is not tall enough, the bar shrinks and moves up, so that it does not cover the settings button.
        const double lowest = getChild("btnSettings").y() - screenEdgeMargin;
        shrink(bar, (lowest - screenEdgeMargin) / bar.height());
        placeAt(bar, left, {Dim::W_S - barInset, std::min(Dim::H_S / 2.0, lowest - bar.height() / 2)});
    }

    getChild("btnSettings").setVisible(!selectedButton_);
    for (const char* name : {"boosterAcceptBtnPortr", "boosterDeclineBtnPortr"})
        getChild(name).setVisible(selectedButton_ && upright);
    for (const char* name : {"boosterAcceptBtnLands", "boosterDeclineBtnLands"})
        getChild(name).setVisible(selectedButton_ && !upright);
    if (!selectedButton_) return;

    const rt::Point centre = upright ? rt::Point{Dim::W_S / 2.0, (fieldBounds_.bottom() + Dim::H_S) / 2}
                                     : rt::Point{(fieldBounds_.right() + Dim::W_S) / 2, Dim::H_S / 2.0};
    placeAt(getChild("boosterDeclineBtnPortr"), {1.5, 0.5}, centre);
    placeAt(getChild("boosterAcceptBtnPortr"), {-0.5, 0.5}, centre);
    placeAt(getChild("boosterDeclineBtnLands"), {0.5, 2}, centre);
    placeAt(getChild("boosterAcceptBtnLands"), {0.5, -1}, centre);
    placeAt(*selectedButton_, middle, convertPoint(centre, bar));
}

} // namespace hollyfen
