#include "tutorial/LevelAdvice.h"

#include "app/Display.h"
#include "app/Main.h"
#include "assets/Root3dAsset.h"
#include "base/Dim.h"
#include "base/lang/LangManager.h"
#include "data/BallPrimeType.h"
#include "data/Game.h"
#include "level/BubbleEvent.h"
#include "level/BubbleMain.h"
#include "level/Textures.h"
#include "level/balls/BaseBall.h"
#include "level/field/BubbleField.h"
#include "level/hud/GamePanel.h"
#include "level/mechanics/MegaHarvest.h"
#include "runtime/anim/Clock.h"
#include "runtime/anim/Timers.h"
#include "runtime/display/Picture.h"
#include "toolkit/NineSliceMaker.h"
#include "toolkit/TextFieldUni.h"

#include <algorithm>

namespace hollyfen {

namespace {

constexpr int size = FieldMeasures::FIELD_SIZE, cell = FieldMeasures::CELL_SIZE;
// Codes of a step's map: a piece that the player moves, one that shakes, and one that does both.
constexpr int toMove = 2, suggested = 3, suggestedToMove = 4;

constexpr double frame = 10; // of the field, in its own units
// In the units of the level's panel.
constexpr double gap = 6, padding[] = {24, 16}, letters = 21;
constexpr double widest = 420, lowPlate = 100, highPlate = 190, cookSize = 165, settingsSize = 94;
constexpr double plateScale = 0.6;     // two of its corners are higher than a plate under the field
constexpr double widestPadding = 0.08; // share of the plate's width: beside the field of a tablet long words need the room
constexpr double hidden = 12;          // of the cook, behind her plate
constexpr double shoulder = 0.9;       // share of her width where the plate begins
constexpr rt::Point fingertip{60, 20}; // in the picture of the hand
constexpr double handSize = 0.6, handSeconds = 0.8, handPause = 0.4;
constexpr rt::Color inkOnPaper = 0x6b3a06;
constexpr double fadeSeconds = 0.3;

// The other parts of the panel that a step names are boosters, and she cannot point at the bar in whose place she stands.
constexpr std::string_view partsOfPanel[] = {"panel_moves", "vegetable_bg", "vegetable_first", "vegetable_two"};

bool isAboutBooster(const Game& game, int step) {
    return std::ranges::any_of(game.helper_elementsGUI[std::size_t(step)], [](const std::string& name) { return !std::ranges::count(partsOfPanel, name); });
}

struct Cell {
    std::size_t column, row;
};

bool shakes(int code) { return code == suggested || code == suggestedToMove; }

// The two cells that a step exchanges; none when it leaves the player the choice.
std::vector<Cell> exchanged(const LevelData::TileMap& map) {
    std::vector<Cell> cells;
    for (int row = 0; row < size; ++row)
        for (int column = 0; column < size; ++column)
            if (const int code = map[std::size_t(row)][std::size_t(column)]; code == toMove || code == suggestedToMove)
                cells.push_back({std::size_t(column), std::size_t(row)});
    if (cells.size() != 2) cells.clear();
    return cells;
}

rt::Point middle(const Cell& place) {
    return {BubbleMain::FIELD_X + cell * (double(place.column) + 0.5), BubbleMain::FIELD_Y + cell * (double(place.row) + 0.5)};
}

// What the field leaves free below it or, on a wide screen, to its right.
rt::Rect freeSpace(const rt::DisplayObject& view, const Game& game) {
    int columns = 0, rows = 0;
    for (int row = 0; row < size; ++row) {
        for (int column = 0; column < size; ++column) {
            if (!game.groundMap[std::size_t(row)][std::size_t(column)]) continue;
            columns = std::max(columns, column + 1);
            rows = std::max(rows, row + 1);
        }
    }
    const rt::Point corner = BubbleMain::getInstance()->convert(
        {BubbleMain::FIELD_X + cell * columns + frame, BubbleMain::FIELD_Y + cell * rows + frame}, view);
    if (Dim::isPortrait()) return {0, corner.y, double(Dim::W_S), Dim::H_S - corner.y};
    return {corner.x, 0, Dim::W_S - corner.x, double(Dim::H_S)};
}

// She is one person: while she speaks, nobody looks out of the panel. And the boosters make room for her.
void makeRoom(bool speaking) {
    if (!GamePanel::instance) return;
    if (rt::DisplayObject* const cook = GamePanel::instance->child("cook")) rt::clock().tween(cook, fadeSeconds).alpha(speaking ? 0 : 1);
    GamePanel::instance->getChild("panelBoosters").setVisible(!speaking);
}

} // namespace

bool LevelAdvice::show(BubbleField& field, const Game& game) {
    if (!game.suggestCord_step[0] || !GamePanel::instance) return false;
    GamePanel::instance->topLayer->addAt(rt::make<LevelAdvice>(field, game), 0); // below the settings
    return true;
}

void LevelAdvice::created() {
    setTouchable(false);
    field_.dispatcher.on(BubbleEvent::DO_MOVE, this, &LevelAdvice::fallSilent);
    field_.dispatcher.on(BubbleEvent::FIN_DO_STEP, this, &LevelAdvice::tellNext);
    if (Main::instance) Main::instance->on(Main::RESIZE_RECALCULATION_COMPLETE, this, &LevelAdvice::layOut);
    rt::timers().after(0, this, [this] { tellNext(); }); // once it is on the screen
}

void LevelAdvice::tellNext() {
    if (talk_) return;
    while (step_ < LevelData::TUTORIAL_STEPS && !stillStands(step_)) ++step_;
    if (step_ == LevelData::TUTORIAL_STEPS || isAboutBooster(game_, step_) || GamePanel::stopGame() ||
        MegaHarvest::isActive()) {
        makeRoom(false);
        return removeFromParent(true);
    }
    const LevelData::TileMap& map = *game_.suggestCord_step[std::size_t(step_)];
    std::vector<std::pair<int, int>> pieces;
    for (int row = 0; row < size; ++row)
        for (int column = 0; column < size; ++column)
            if (shakes(map[std::size_t(row)][std::size_t(column)])) pieces.emplace_back(row, column);
    if (!pieces.empty()) field_.forceSuggest(pieces);
    say(LangManager::get(*game_.helper_step_text[std::size_t(step_)]));
}

// A player may have moved something else, and then the words would speak of pieces that lie there no more.
bool LevelAdvice::stillStands(int step) const {
    const auto& map = game_.suggestCord_step[std::size_t(step)];
    if (!map || !game_.helper_step_text[std::size_t(step)]) return false;
    LevelData::TileMap presets = game_.crysMap ? *game_.crysMap : LevelData::createTileMap({});
    for (int before = 0; before < step; ++before) { // she may speak of what the move before has brought there
        const auto& moved = game_.suggestCord_step[std::size_t(before)];
        if (const auto cells = moved ? exchanged(*moved) : std::vector<Cell>{}; !cells.empty())
            std::swap(presets[cells[0].row][cells[0].column], presets[cells[1].row][cells[1].column]);
    }
    for (int row = 0; row < size; ++row) {
        for (int column = 0; column < size; ++column) {
            if (!shakes((*map)[std::size_t(row)][std::size_t(column)])) continue;
            const BallPtr& piece = field_.getBallByPosition(column, row);
            const int preset = presets[std::size_t(row)][std::size_t(column)];
            if (!piece || piece->type != BallPrimeType::fromPrime(preset).type) return false;
        }
    }
    return true;
}

void LevelAdvice::say(const std::string& text) {
    text_ = text;
    makeRoom(true);
    talk_ = add(rt::make<rt::Sprite>());
    layOut();
    talk_->setAlpha(0);
    rt::clock().tween(talk_.get(), fadeSeconds).alpha(1);
}

void LevelAdvice::fallSilent() {
    const auto talk = std::exchange(talk_, nullptr);
    if (!talk) return;
    ++step_;
    rt::clock().removeTweens(talk.get());
    rt::clock().tween(talk.get(), fadeSeconds).alpha(0).onComplete(talk.get(), [talk = talk.get()] {
        talk->removeFromParent(true);
    });
}

// She looks in from the lower edge, or over the upper edge of her plate where the space is high and narrow.
void LevelAdvice::layOut() {
    const rt::AtlasPtr plates = Root3dAsset::getAtlas(Root3dAsset::POPUP_BACK);
    const rt::TexturePtr portrait = textureOf(Root3dAsset::ATLAS_HELPER, "helper_1");
    if (!talk_ || !plates || !portrait) return;
    talk_->removeChildren(true);
    const double unit = Display::additionalScale, margin = gap * unit;
    const rt::Rect space = freeSpace(*this, game_);
    const double shape = portrait->width() / portrait->height();
    const double cookHeight = std::min({cookSize * unit, space.height - margin, (space.width - margin) / shape}),
                 cookWidth = cookHeight * shape;
    const double free = space.width - 2 * margin - (Dim::isPortrait() ? cookWidth * shoulder + settingsSize * unit : 0);
    rt::Rect plate{
        0, 0, std::min(free, widest * unit),
        std::min(space.height - 2 * margin, (Dim::isPortrait() || free > widest * unit ? lowPlate : highPlate) * unit)};
    rt::Point cook;
    if (Dim::isPortrait()) {
        cook = {margin, space.bottom() - cookHeight};
        plate.x = cook.x + cookWidth * shoulder;
        plate.y = space.bottom() - (cookHeight + plate.height) / 2;
    } else {
        plate.x = space.centre().x - plate.width / 2;
        plate.y = space.centre().y;
        cook = {space.centre().x - cookWidth / 2, plate.y + hidden * unit - cookHeight};
    }

    const auto picture = talk_->add(rt::make<rt::Picture>(portrait));
    picture->setHeight(cookHeight);
    picture->setWidth(cookWidth);
    picture->setPosition(cook.x, cook.y);
    const auto paper = talk_->add(
        NineSliceMaker::makeSpriteFromAtlas(*plates, int(plate.width / plateScale), int(plate.height / plateScale), "spb"));
    paper->setScale(plateScale);
    paper->setPosition(plate.x, plate.y);
    const double side = std::min(padding[0] * unit, plate.width * widestPadding), top = padding[1] * unit;
    const rt::Rect box{plate.x + side, plate.y + top, plate.width - 2 * side, plate.height - 2 * top};
    const auto words = talk_->add(rt::make<TextFieldUni>(box.width, box.height, text_, "Verdana", letters * unit, inkOnPaper));
    words->setPosition(box.x, box.y);
    rt::TextFormat format = words->format();
    format.weight = 700;
    format.align = format.vertical = rt::Align::Center;
    words->setFormat(format);
    words->setFit(rt::TextFit::Shrink);
    showHand();
}

// It draws one piece over the other, as the player's finger should.
void LevelAdvice::showHand() {
    const std::vector<Cell> way = exchanged(*game_.suggestCord_step[std::size_t(step_)]);
    if (way.empty()) return;
    const BubbleMain& level = *BubbleMain::getInstance();
    const rt::Point from = level.convert(middle(way[0]), *this), to = level.convert(middle(way[1]), *this);
    const auto hand = talk_->add(rt::make<rt::Picture>(textureOf(Root3dAsset::ATLAS_HELPER, "hand")));
    hand->setPivot(fingertip.x, fingertip.y);
    hand->setScale(handSize * level.scaleX());
    hand->setPosition(from.x, from.y);
    rt::clock().tween(hand.get(), handSeconds, rt::Ease::InOutQuad).moveTo(to.x, to.y).repeat(0, handPause);
}

} // namespace hollyfen
