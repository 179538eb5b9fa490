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
constexpr double controlsToScreenRatio = 0.17;
// Sizes of the gold display and of the rules button, compared with the hint panel.
constexpr double goldPanelScalePortrait = 0.6, rulesButtonScalePortrait = 0.7, goldPanelScaleLandscape = 0.4,
                 rulesButtonScaleLandscape = 0.8;

double margin() { return 50 * Dim::shortToLongSideRatio(); }

// Moves the object so that one of its points, the `anchor`, lies at `place`. Returns the object's new bounds. The anchor {0, 0}
// is the top left corner of the object, {0.5, 0.5} its middle, and {1, 1} its bottom right corner. Other anchors can lie outside
// the object.
rt::Rect placeAt(rt::DisplayObject& object, rt::Point anchor, rt::Point place) {
    // Find out where the anchor is now, and move the object by the distance from there to `place`.
    const rt::Rect bounds = object.bounds();
    object.setPosition(object.x() + place.x - bounds.x - anchor.x * bounds.width,
                       object.y() + place.y - bounds.y - anchor.y * bounds.height);
    return object.bounds();
}

void multiplyScale(rt::DisplayObject& object, double factor) { object.setScale(object.scaleX() * factor); }
// Make the object smaller if it is too large.
void limitWidth(rt::DisplayObject& object, double max) { multiplyScale(object, std::min(1.0, max / object.width())); }
void limitHeight(rt::DisplayObject& object, double max) { multiplyScale(object, std::min(1.0, max / object.height())); }

constexpr rt::Point middle{0.5, 0.5}, topEdge{0.5, 0}, topLeftCorner{0, 0}, leftEdge{0, 0.5}, rightEdge{1, 0.5};
// With these anchors, placeAt() places the object next to `place`, not over it.
constexpr rt::Point onTheLeft{1.5, 0.5}, onTheRight{-0.5, 0.5}, above{0.5, 2}, below{0.5, -1};

} // namespace

rt::Rect MinesweeperGamePanel::roomForField() {
    const double width = Dim::W_S, height = Dim::H_S, longSide = std::max(width, height);
    const double controls = controlsToScreenRatio * longSide;
    const double room = longSide - controls - barInset - minGapToBar;
    return Dim::isPortrait() ? rt::Rect{0, controls, width, room} : rt::Rect{controls, 0, room, height};
}

void MinesweeperGamePanel::resize() {
    placeSettingsPanel();
    Dim::isPortrait() ? layOutPortrait() : layOutLandscape();
    placeBoosterBar();
    updateSelectionButtons();
    MinesweeperBoosterManager::updateBoosterCursorPosition();
}

void MinesweeperGamePanel::placeSettingsPanel() {
    rt::DisplayObject& button = getChild("btnSettings");
    button.setScale(Dim::guiScale);
    constexpr rt::Point bottomRightWithMargin{1.1, 1.1}; // the margin is a tenth of the button's size
    const rt::Rect place = placeAt(button, bottomRightWithMargin, {double(Dim::W_S), double(Dim::H_S)});
    settingsPanel_->placeBehind(button, place.width, Dim::guiScale);
}

// Called if the screen is in portrait format. Places the controls in a row above the mine field: the score on the left, the hint
// panel in the middle, and the gold display and the rules button on the right.
void MinesweeperGamePanel::layOutPortrait() {
    const double rowHeight = fieldBounds_.top(), rowCentre = rowHeight / 2;

    // Scale the hint panel so that it fits into the row and into a third of the screen's width. The scales of all other controls
    // depend on this scale.
    const double maxHintWidth = Dim::W_S / 3.0;
    const double scale = 0.9 * std::min(rowHeight / defaultHintPanelBounds_.height, maxHintWidth / defaultHintPanelBounds_.width);

    // Place the hint panel in the middle of the row.
    hintPanel().setScale(scale);
    const rt::Rect hint = placeAt(hintPanel(), middle, {Dim::W_S / 2.0, rowCentre});

    // Place the score to the left of the hint panel. The right edge of the score is next to the panel, with a margin between
    // them.
    rt::DisplayObject& score = getChild("start_bucket");
    score.setScale(scale);
    placeAt(score, rightEdge, {hint.left() - margin(), rowCentre});

    // Place the gold display and the rules button to the right of the hint panel.
    scaleGoldAndRulesButton(hint, scale);
    placeGoldAndRulesButton(hint);
}

// Scales the gold display and the rules button. Both are to the right of the hint panel, and smaller than this panel: the
// constants `goldPanelScalePortrait` and `rulesButtonScalePortrait` say how much.
void MinesweeperGamePanel::scaleGoldAndRulesButton(const rt::Rect& hint, double hintScale) {
    rt::DisplayObject& gold = getChild("panelSeeds");
    gold.setScale(defaultGoldPanelScale_ * goldPanelScalePortrait * hintScale);
    multiplyScale(gold, Dim::shortToLongSideRatio()); // the gold display is smaller on a long and narrow screen
    const double widthBesideHint = Dim::W_S - screenEdgeMargin - hint.right() - margin();
    limitWidth(gold, widthBesideHint);
    getChild("rules_btn").setScale(rulesButtonScalePortrait * hintScale);
}

// Called if the screen is in portrait format. Places the gold display to the right of the hint panel, and the rules button below
// the gold display. `hint`: the bounds of the hint panel
void MinesweeperGamePanel::placeGoldAndRulesButton(const rt::Rect& hint) {
    rt::DisplayObject &gold = getChild("panelSeeds"), &rules = getChild("rules_btn");

    // Choose the gap above each of the two controls. Both controls must fit above the field, so the gap is smaller on a short
    // screen.
    const double freeHeight = fieldBounds_.top() - screenEdgeMargin - gold.height() - rules.height();
    const double gap = std::min(margin(), freeHeight / 2);

    // Place the gold display at the same height as the hint panel. If its gap to the edge of the screen is too small there, place
    // it lower.
    const double goldTop = std::max(gap, hint.top());
    const rt::Rect goldBounds = placeAt(gold, topLeftCorner, {hint.right() + margin(), goldTop});

    // Place the rules button below the middle of the gold display.
    placeAt(rules, topEdge, {goldBounds.centre().x, goldBounds.bottom() + gap});
}

// Called if the screen is in landscape format. Places the controls in a column to the left of the mine field.
void MinesweeperGamePanel::layOutLandscape() {
    const double columnWidth = fieldBounds_.left();
    scaleControlsForColumn(columnWidth);
    placeControlsInColumn(columnWidth);
}

// Called if the screen is in landscape format. The controls are in a column to the left of the mine field. Chooses their sizes,
// so that each of them fits into the width of this column.
void MinesweeperGamePanel::scaleControlsForColumn(double columnWidth) {
    // The hint panel must fit into an area that is as wide as the column, and a third as high as the screen.
    const double areaWidth = columnWidth, areaHeight = Dim::H_S / 3.0;
    double hintScale = std::min(areaWidth / defaultHintPanelBounds_.width, areaHeight / defaultHintPanelBounds_.height);
    const bool isAreaNarrow = areaWidth < areaHeight;
    if (isAreaNarrow) hintScale *= 0.8; // leaves some space to the left and to the right of the panel

    // The score has the same scale as the hint panel. The gold display and the rules button are smaller.
    const double goldScale = defaultGoldPanelScale_ * goldPanelScaleLandscape * hintScale;
    const double rulesButtonScale = rulesButtonScaleLandscape * hintScale;
    const std::pair<const char*, double> scales[] = {{"panelSeeds", goldScale},   // the player's gold
                                                     {"start_bucket", hintScale}, // the score
                                                     {"panel_tips", hintScale},   // the hint panel
                                                     {"rules_btn", rulesButtonScale}};
    for (const auto& [name, scale] : scales) {
        rt::DisplayObject& control = getChild(name);
        control.setScale(scale);
        limitWidth(control, columnWidth); // if the control is still wider than the column, make it smaller
    }
}

// Called if the screen is in landscape format. Places the controls in a column to the left of the mine field, from top to bottom.
void MinesweeperGamePanel::placeControlsInColumn(double columnWidth) {
    struct Control {
        const char* name;
        double spaceAbove;
    };
    const Control controls[] = {{"panelSeeds", margin()},       // the player's gold
                                {"start_bucket", margin() / 2}, // the score
                                {"panel_tips", margin()},       // the hint panel
                                {"rules_btn", margin()}};

    // If the column is higher than the screen, make everything in it smaller by the same factor.
    double columnHeight = margin(); // the space below the last control
    for (const Control& control : controls) columnHeight += control.spaceAbove + getChild(control.name).height();
    const double shrinkFactor = std::min(1.0, Dim::H_S / columnHeight);

    // Place each control below the previous one.
    double y = 0;
    for (const Control& control : controls) {
        rt::DisplayObject& object = getChild(control.name);
        multiplyScale(object, shrinkFactor);
        y += control.spaceAbove * shrinkFactor;
        y = placeAt(object, topEdge, {columnWidth / 2, y}).bottom();
    }
}

// Places the bar with the boosters at the lower edge of the screen (portrait format) or at the right edge (landscape format).
void MinesweeperGamePanel::placeBoosterBar() {
    // Place the buttons next to each other in portrait format, and one below the other in landscape format.
    const bool isPortrait = Dim::isPortrait();
    int distance = 0; // from the start of the bar
    for (BoosterButton* const button : boosterButtons_) {
        button->setPosition(isPortrait ? distance : 0, isPortrait ? 0 : distance);
        distance += BOOSTER_BUTTON_WIDTH;
    }

    rt::DisplayObject& bar = getChild("panelBoosters");
    bar.setScale(barScale);
    if (isPortrait) {
        // Place the bar in the middle of the lower edge.
        const double barTop = Dim::H_S - barInset;
        placeAt(bar, topEdge, {Dim::W_S / 2.0, barTop});
    } else {
        // The settings button is in the lower right corner, below the bar. If the bar is too high for the space above this
        // button, make the bar smaller.
        const double minTop = screenEdgeMargin, maxBottom = getChild("btnSettings").y() - screenEdgeMargin;
        limitHeight(bar, maxBottom - minTop);

        // Place the bar at the right edge, halfway up the screen. If it would touch the settings button there, place it higher.
        const double barLeft = Dim::W_S - barInset;
        const double barCentre = std::min(Dim::H_S / 2.0, maxBottom - bar.height() / 2); // the y of the bar's middle
        placeAt(bar, leftEdge, {barLeft, barCentre}); // `leftEdge` is the middle of the bar's left edge
    }
}

// Called when the player has selected a booster, when this selection has ended, and when the screen was rotated. While the player
// chooses a cell for the booster, an accept button and a decline button are visible instead of the settings button.
void MinesweeperGamePanel::updateSelectionButtons() {
    const bool isSelectingCell = selectedButton_ != nullptr, isPortrait = Dim::isPortrait();
    getChild("btnSettings").setVisible(!isSelectingCell);

    // The layout contains two pairs of these buttons: one for portrait format, and one for landscape format.
    for (const char* name : {"boosterAcceptBtnPortr", "boosterDeclineBtnPortr"})
        getChild(name).setVisible(isSelectingCell && isPortrait);
    for (const char* name : {"boosterAcceptBtnLands", "boosterDeclineBtnLands"})
        getChild(name).setVisible(isSelectingCell && !isPortrait);

    // Place the selected booster between the two buttons.
    if (isSelectingCell) placeSelectedBooster();
}

// Called while the player selects a cell for a booster. The other boosters are hidden. Places this booster between a decline
// button and an accept button.
void MinesweeperGamePanel::placeSelectedBooster() {
    // The booster is in the middle of the space below the field (portrait format) or to the right of the field (landscape
    // format).
    const rt::Point centre = Dim::isPortrait() ? rt::Point{Dim::W_S / 2.0, (fieldBounds_.bottom() + Dim::H_S) / 2}
                                               : rt::Point{(fieldBounds_.right() + Dim::W_S) / 2, Dim::H_S / 2.0};

    // Place the buttons next to the booster. Each button exists twice: for portrait format and for landscape format. Only the two
    // buttons for the current format are visible.
    placeAt(getChild("boosterDeclineBtnPortr"), onTheLeft, centre);
    placeAt(getChild("boosterAcceptBtnPortr"), onTheRight, centre);
    placeAt(getChild("boosterDeclineBtnLands"), above, centre);
    placeAt(getChild("boosterAcceptBtnLands"), below, centre);

    // Place the booster. It is a child of the bar, so it needs a position in the bar.
    const rt::Point centreInBar = localToOther(centre, getChild("panelBoosters"));
    placeAt(*selectedButton_, middle, centreInBar);
}

} // namespace hollyfen
