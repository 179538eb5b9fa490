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
// Sizes of the gold display and of the rules button, relative to the other controls. `shrinkInNarrowColumn` makes all controls
// smaller if the column beside the field is narrow.
constexpr double goldInRow = 0.6, rulesInRow = 0.7, goldInColumn = 0.4, rulesInColumn = 0.8, shrinkInNarrowColumn = 0.8;

double margin() { return 50 * Dim::shortToLongSideRatio(); }

// Moves the object so that one point of its bounds lies at `place`. `share` selects this point: {0, 0} is the top left corner,
// {1, 1} the bottom right corner. Numbers below 0 or above 1 select a point outside the object. Returns the object's new bounds.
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

// Makes the object smaller if `share` is below 1. Never makes it larger.
void shrink(rt::DisplayObject& object, double share) { object.setScale(object.scaleX() * std::min(1.0, share)); }

constexpr rt::Point middle{0.5, 0.5}, top{0.5, 0}, topLeft{0, 0}, left{0, 0.5}, right{1, 0.5};
// With these points, placeAt() places the object next to `place`, not over it.
constexpr rt::Point onTheLeft{1.5, 0.5}, onTheRight{-0.5, 0.5}, above{0.5, 2}, below{0.5, -1};

} // namespace

rt::Rect MinesweeperGamePanel::roomForField() {
    const double width = Dim::W_S, height = Dim::H_S, longSide = std::max(width, height);
    const double controls = minShareForControls * longSide;
    const double room = longSide - controls - barInset - minGapToBar;
    return Dim::isPortrait() ? rt::Rect{0, controls, width, room} : rt::Rect{controls, 0, room, height};
}

void MinesweeperGamePanel::resize() {
    placeSettingsPanel();
    Dim::isPortrait() ? layOutPortrait() : layOutLandscape();
    placeBoosters();
    MinesweeperBoosterManager::updateBoosterCursorPosition();
}

void MinesweeperGamePanel::placeSettingsPanel() {
    rt::DisplayObject& button = rescale(getChild("btnSettings"), Dim::guiScale);
    constexpr rt::Point bottomRightWithMargin{1.1, 1.1}; // the margin is a tenth of the button's size
    const rt::Rect place = placeAt(button, bottomRightWithMargin, {double(Dim::W_S), double(Dim::H_S)});
    settingsPanel_->placeBehind(button, place.width, Dim::guiScale);
}

// Places the controls above the field: the hint panel in the middle, the score to its left, and the gold display and the rules
// button, one below the other, to its right.
void MinesweeperGamePanel::layOutPortrait() {
    const double rowHeight = fieldBounds_.top();
    const double maxHintWidth = Dim::W_S / 3.0;
    const double scale = 0.9 * std::min(rowHeight / defaultHintPanelBounds_.height, maxHintWidth / defaultHintPanelBounds_.width);
    const rt::Rect hint = placeAt(rescale(hintPanel(), scale), middle, {Dim::W_S / 2.0, rowHeight / 2});
    placeAt(rescale(getChild("start_bucket"), scale), right, {hint.left() - margin(), rowHeight / 2});

    // On a long and narrow screen, the gold display is smaller. `goldScale_` is its scale in the layout file.
    const double goldScale = goldScale_ * goldInRow * scale * Dim::shortToLongSideRatio();
    rt::DisplayObject& gold = rescale(getChild("panelSeeds"), goldScale);
    shrink(gold, (Dim::W_S - screenEdgeMargin - hint.right() - margin()) / gold.width());
    rt::DisplayObject& rules = rescale(getChild("rules_btn"), rulesInRow * scale);
    const double gap = std::min(margin(), (rowHeight - screenEdgeMargin - gold.height() - rules.height()) / 2);
    const rt::Rect goldBounds = placeAt(gold, topLeft, {hint.right() + margin(), std::max(gap, hint.top())});
    placeAt(rules, top, {goldBounds.centre().x, goldBounds.bottom() + gap});
}

// Places the controls in a column to the left of the field. First gives all controls their scale, then makes them smaller if they
// are wider than the column, and finally makes them smaller again if they are higher than the screen.
void MinesweeperGamePanel::layOutLandscape() {
    const double columnWidth = fieldBounds_.left(), maxHintHeight = Dim::H_S / 3.0;
    const double largestScale = // the hint panel is the largest control, so it determines the scale of all controls
        std::min(columnWidth / defaultHintPanelBounds_.width, maxHintHeight / defaultHintPanelBounds_.height);
    const bool isColumnNarrow = columnWidth < maxHintHeight;
    const double scale = largestScale * (isColumnNarrow ? shrinkInNarrowColumn : 1);
    struct Part {
        const char* name;
        double relativeScale; // compared with the hint panel
        double marginsAbove;  // space above the part, as a multiple of margin()
    };
    const Part parts[] = {{"panelSeeds", goldScale_ * goldInColumn, 1},
                          {"start_bucket", 1, 0.5},
                          {"panel_tips", 1, 1},
                          {"rules_btn", rulesInColumn, 1}};
    double height = margin();
    for (const Part& part : parts) {
        rt::DisplayObject& object = rescale(getChild(part.name), part.relativeScale * scale);
        shrink(object, columnWidth / object.width());
        height += part.marginsAbove * margin() + object.height();
    }
    const double shareThatFits = std::min(1.0, Dim::H_S / height);
    double y = 0;
    for (const Part& part : parts) {
        shrink(getChild(part.name), shareThatFits);
        y += shareThatFits * part.marginsAbove * margin();
        y = placeAt(getChild(part.name), top, {columnWidth / 2, y}).bottom();
    }
}

// Places the booster bar. While the player selects a cell for a booster, only this booster is visible, between a decline button
// and an accept button. setBoosterButtonSelected() has already hidden the other boosters.
void MinesweeperGamePanel::placeBoosters() {
    const bool upright = Dim::isPortrait();
    int distance = 0; // from the start of the bar
    for (BoosterButton* const button : boosterButtons_) {
        button->setPosition(upright ? distance : 0, upright ? 0 : distance);
        distance += BOOSTER_BUTTON_WIDTH;
    }
    rt::DisplayObject& bar = rescale(getChild("panelBoosters"), barScale);
    if (upright) {
        placeAt(bar, top, {Dim::W_S / 2.0, Dim::H_S - barInset}); // at the lower edge of the screen
    } else {
        // The bar is at the right edge of the screen. If the screen is not tall enough, the bar shrinks and moves up, so that it
        // does not cover the settings button.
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
    placeAt(getChild("boosterDeclineBtnPortr"), onTheLeft, centre);
    placeAt(getChild("boosterAcceptBtnPortr"), onTheRight, centre);
    placeAt(getChild("boosterDeclineBtnLands"), above, centre);
    placeAt(getChild("boosterAcceptBtnLands"), below, centre);
    placeAt(*selectedButton_, middle, convertPoint(centre, bar));
}

} // namespace hollyfen
