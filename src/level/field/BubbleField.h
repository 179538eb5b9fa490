#pragma once

#include "level/BubbleEvent.h"
#include "level/Game.h"
#include "level/cells/BubbleCell.h"
#include "level/field/BubbleCombination.h"
#include "level/field/BubbleSuggest.h"
#include "level/field/CellGrid.h"
#include "level/field/NamedFunctionVO.h"
#include "runtime/display/Sprite.h"

#include <array>
#include <deque>
#include <functional>
#include <set>

namespace hollyfen {

class BaseBall;
class CauldronBall;
class CellGround;
class ManualBooster;
class StorageBall;

// The playing field of one level: 8 by 8 cells, their pieces and the turn. It is itself the layer of the pieces. Made once for a
// level; it ends when it leaves the stage, and with it end all timers, tweens and effects that name it.
//
// Each concern has its own source file, named in the comments below. "Row order" runs through the rows from the top, each from
// the left; "column order" through the columns from the left, each from the top. What is decided by chance depends on these
// orders.
class BubbleField : public rt::Sprite {
public:
    static constexpr int FIELD_SIZE = FieldMeasures::FIELD_SIZE;
    using Cells = std::vector<BubbleCell*>;
    using Balls = std::vector<BallPtr>;
    using CellTest = bool (*)(const BubbleCell&);

    // Where the turn stands. Nothing but the first two takes presses.
    enum class Phase {
        Open,
        LastPotion, // no move is left, but a full jug that may still win: only that can be pressed
        Refusing,   // a swap goes there and back
        Move,       // an accepted swap and its cascades; the after-move chain follows
        AfterMove,  // that chain
        Refill,     // of the cells that the chain has emptied; the boss's turn follows
        Settling,   // whatever else ends in the level's decision: its start, a booster, the boss's turn, hero mode, a remix
        Finished,   // until moves or time are added
    };

    // -- BubbleField.cpp: life, phase
    explicit BubbleField(Game& gameData); // `gameData` outlives the field
    ~BubbleField() override;
    static BubbleField* getInstance(); // the present field; none between levels
    void dispose() override;
    rt::Dispatcher dispatcher; // the field's own events, see BubbleEvent
    Game& gameData;
    bool somethingGoingOn = false; // a combination was found since the step queue last ran empty
    Phase phase() const { return phase_; }
    void stopGame(); // the level's end is decided
    bool isGameFinished() const { return phase_ == Phase::Finished; }
    // The level's decision and the boss wait for what flies to a counter, and for whatever is named here: until it is done or has
    // ended.
    bool isAnythingUnderWay() const;
    void waitFor(const rt::Owner& work);
    void done(const rt::Owner& work);

    // -- BubbleField_fill.cpp: the start arrangement, new pieces, extra value
    BallPtr createBall(int type, int subtype = -1);
    void setBallToField(const BallPtr& ball, int column, int row, bool display = true); // the cell's binding stays as it is
    BallPtr addBall(int column, int row, int type, int subtype = -1, bool display = true);
    void displayBall(BubbleCell& cell);
    int getRandBallType(const BubbleCell& cell); // the kind of a new piece there; 0 when the level has none
    bool hasAnyDropKey() const { return keys_.contains(2) || hasAnyDropIngredientKey(); }
    bool hasAnyDropIngredientKey() const;
    bool hasKeyCollectIngredients() const { return keys_.contains(3); }
    const Cells& topCells() const { return topCells_; } // of each column; where bugs attack
    void addExtraValueHerbalField();
    void resetExtraValues(const BubbleCombination& combination); // the temporary ones outside it
    Balls getBallsThoseWhoNeedExtraValue();
    Balls getExtraQuestElements();                                          // vegetables that count for a target, for the harvest
    void upgradeRandomVegetableToSuper(const std::vector<int>& types = {}); // none = any vegetable

    // -- BubbleField_layers.cpp: what lies where, pictures of cells
    BubbleField& layerBalls() { return *this; }
    rt::Sprite& layerGround() { return *layerGround_; }
    rt::Sprite& layerTop() { return *layerTop_; }         // over the pieces, at the field's place
    rt::Sprite* cells() { return layerCellsBack_.get(); } // behind the pieces; none before the cells are first drawn
    rt::DisplayPtr addChildOnTop(rt::DisplayPtr object);
    void putChildToLayer(rt::DisplayObject& object, rt::Sprite& layer, int index = -1); // keeps its place on the screen
    rt::Sprite& getForegroundCellsLayer(bool toTop = false);
    BubbleCellBackground* getCellBackground(const BubbleCell& cell);
    BallPtr replaceBall(int column, int row, int type, int subtype);
    void setupStorageBall(StorageBall& storage);

    // -- BubbleField_input.cpp: touches, selection, swap, lock
    bool takesPresses() const { return weCanMove() || phase_ == Phase::LastPotion; } // if only on a full jug
    bool weCanMove() const { return phase_ == Phase::Open; }                         // on any piece
    bool isEnableMove() const { return weCanMove() && !isCauldronJugActive; }        // and a swap or a booster may follow
    bool waitsForPlayer() const; // for a press, or for the jug that he carries
    BallPtr selectedBall;
    int currentBoosterId = 0;         // armed in the HUD
    bool isCauldronJugActive = false; // the player carries a full jug, and pours it with his next touch
    void click(BaseBall& ball, bool swiped = false, int dirX = 0, int dirY = 0); // every piece's touch callback
    void bindBallToCell(int column, int row, BallPtr ball);                      // without the display
    bool isManualToolActive() const { return currentBoosterId != 0 || isCauldronJugActive; }
    void lockField(); // a turn that is under way keeps its phase
    void unlockField();
    bool openForLastPotion(); // false when none could fulfil what the level still asks of its cauldrons
    void forceSuggest(const std::vector<std::pair<int, int>>& rowsAndColumns = {}); // the tutorial's hint
    void resetSelectBeforeUseBooster();                                             // and whenever the field closes

    // -- BubbleField_turn.cpp: the step queue, matches, falls, neighbours of a match
    void searchForMatches();
    void fullDown();
    CellGrid& getFieldCells() { return fieldCells_; }
    CellGrid cloneFieldCells() const { return fieldCells_; } // the same cells in another grid
    void affectElementsAdjacentToCombination(const BubbleCombination& combination);
    void affectElementsAdjacentToCell(BubbleCell& cell);
    void cleanLastCombination() { lastCombination_.reset(); }
    bool checkInCombination(const BubbleCombination& combination, int column, int row) const;

    // -- BubbleField_idle.cpp
    void startBoringMode(); // until the field ends

    // -- BubbleField_queries.cpp
    BubbleCell& getCellByPosition(BubblePosition position) const { return *fieldCells_[position.y][position.x]; }
    BubbleCell& cellAt(int column, int row) const { return *fieldCells_[std::size_t(row)][std::size_t(column)]; }
    const BallPtr& getBallByPosition(int column, int row) const { return cellAt(column, row).ball(); }
    BubbleCell* getCellByCoords(rt::Point& stagePoint) const; // the point then holds field coordinates
    bool hasAnyBallOfType(int type = -1, int subtype = -1) const;
    Cells getCellsWithBallsOfType(int type = -1, int subtype = -1) const; // column order

    int getBombsCount() const; // special pieces that could fire
    bool hasAnyBoilingCauldron() const;
    int getCountByType(int overlay) const;
    Cells getEffectTargetCandidates(CellTest test) const; // row order
    Cells getMushroomCandidates() const { return getEffectTargetCandidates(BubbleCell::isVulnerableToMushroom); }
    Cells getSuperPepperTargetCandidates() const { return getEffectTargetCandidates(BubbleCell::isVulnerableToSuperPepper); }
    Cells getSnowballTargetCandidates() const { return getEffectTargetCandidates(BubbleCell::isVulnerableToSnowball); }
    Cells getDarkMagicTargetCandidates() const;
    Cells getLightMagicTargetCandidates() const;
    Cells getFlaskTargetCandidates(int flask) const;
    Cells getBoxTargetCandidates(int box) const;
    Cells getAdjacentCells(const Cells& cells) const;
    static Cells getCellsSnowFree(const Cells& cells);
    Cells getCellsInDirection(BubblePosition position, int degrees) const; // clockwise from up, in steps of 45
    Cells getCellsVulnerableToBossShot() const;                            // column order
    Cells getBossTargetCandidateCells() const;
    void collectCompleteStorages();
    std::string toString() const;
    std::string getDump() const;

    // -- BubbleField_boosters.cpp
    bool checkUseBooster(BubbleCell& cell) const; // may the armed one be used there?
    bool tryUseBooster(BubbleCell& cell);
    BubbleCell* getNeihgborCellNotEmptyByCoords(rt::Point stagePoint) const;
    BubbleCell* getCellByCoordsForLocust(rt::Point stagePoint) const;
    void useBoosterOnBalls(const Balls& balls); // they go whatever they form; without any the field only refills

    // -- BubbleField_afterMove.cpp: what happens between two moves
    void executeAftermoveMechanics();
    void assurePossibleMoves();               // opens the field, or remixes it first
    bool checkForPossibleMoves();             // also after a remix that is tried in silence
    bool explodeBombsOnField(int count = -1); // -1 = all

    // -- BubbleField_hazards.cpp: swamp, cherry bombs, bugs
    void setSwampExpansionAllowed(bool allowed) { swampExpansionAllowed_ = allowed; }
    void startSwampExpansion();
    void addTimeToCherryBombs(int amount);
    bool hasExpiredCherryBomb() const; // it ends the level with the turn
    void explodeExpiredCherryBombs();
    bool hasCherryBomb() const { return hasAnyBallOfType(-1, BallSubtype::CHERRY_BOMB); }

protected:
    void created() override; // builds the start arrangement

private:
    // BubbleField.cpp
    void destructor();
    void enter(Phase phase); // nothing once the level is finished
    void onAddMovesOrTime();

    // _fill
    void startGame();
    void generatePermutation();
    bool generateNewPermutation();
    void createFieldCells();
    void setPredefinedBallsOnField();
    void initKeyCells();
    void addKeyCellIcon(int column, int row);
    void randomFillEmptyCells();
    void displayBallsOnField();
    void finalizeStart();
    void playSounds();
    bool hasAdjacentOfSameColor(int column, int row, int kind, int depth = 2) const;
    int getRandomChanceFromElementsEnabled();

    // _layers
    void createLayers();
    void placeLayers();                            // beside the field, once it is on the stage
    void onRedrawCellsHandler(BubbleEvent* event); // without one: every cell
    void onRedrawGround(BubbleEvent& event);
    void drawCellView(BubbleCell& cell, bool animate);
    void drawCellGroundView(BubbleCell& cell, bool animate = false);
    void animateChangeGround(CellGround& view, BubbleCell& cell);
    void drawCellContentView(BubbleCell& cell, bool animate = false);
    void drawCellSnowView(BubbleCell& cell);

    // _input
    void select(BaseBall& ball);
    void trySwap(BaseBall& target);
    void swap(BubblePosition from, BubblePosition to, bool valid = true);
    void resetSelect();
    void open();
    std::vector<CauldronBall*> lastPotions() const;
    void pointAtLastPotions(bool on);

    // _turn
    void execNextFunc();
    void pushStep(std::string name, void (BubbleField::*step)());
    void fullDownStepAnimation();
    bool giveToNeighbours(const BubbleCombination& combination);

    // _idle
    void onFrame();
    void makeRandomItemBoring();

    // _remix
    void remix();
    Balls tryToRemix(bool keep = true); // empty when there is no arrangement
    Cells getRemixableCells() const;
    void placeBallsToCells(const Balls& balls, const Cells& cells);

    // _boosters
    void onBoosterChoose(rt::Event& event);
    bool mayUseAnyBooster(const BubbleCell& cell) const;
    void startBooster(const std::shared_ptr<ManualBooster>& actor, BubbleCell& cell, void (BubbleField::*effect)(BubbleCell&));
    void pickPiece(BubbleCell& cell, BallPtr ball);
    void useBoosterPick(BubbleCell& cell);
    void useBoosterLocust(BubbleCell& cell);
    void useBoosterCat(BubbleCell& cell);
    void useBoosterHand(BubbleCell& first, BubbleCell& second);

    // _afterMove
    struct AfterMoveStep {
        const char* event; // starts it
        void (BubbleField::*run)();
    };
    static const std::array<AfterMoveStep, 12>& afterMoveSteps(); // in their order
    void subscribeForAfterMoveEvents();
    void onAfterMoveMechanicsProgressHandler(rt::Event& event);
    void startNextAfterMoveStep(const char* event);
    std::function<void()> onPhaseComplete(const char* event); // for a mechanic that takes its time
    void startSpidersPhase();
    void startSnowballPhase();
    void startSandWormPhase();
    void startSnailsPhase();
    void startExtraHerbalPhase();
    void startMegaHarvestPhase();
    void rotateAllPizza();
    void finishAfterMove();
    void endTurn(bool bossMayAct);
    bool isRefillNeeded() const;

    // _hazards
    BubbleCell* expandSwampFromSwampGenerator();
    void expandSwampFromSwamp(const BubbleCell* grown);
    BubbleCell* growSwampBeside(const Cells& sources);
    void initCherryBombsOnField();
    void updateCherryBombs();
    void spawnBug();
    void moveBug();
    void bugAttack();

    std::vector<std::unique_ptr<BubbleCell>> cells_; // row by row; fieldCells_ names them
    CellGrid fieldCells_{};
    Cells topCells_, spawnBugCells_;
    std::set<int> keys_; // key codes that the level has
    std::unique_ptr<BubbleSuggest> suggest;
    Phase phase_ = Phase::Settling;
    std::vector<rt::OwnerRef> underWay_;
    bool swampExpansionAllowed_ = false;
    int lastRandomType_ = 0;
    int generatePermutationTry_ = 0;

    rt::SpritePtr layerGround_, layerKeyCells_, layerTop_, layerCellsBack_;

    Balls triggerBalls_; // the two of the last swap: target, then selected
    std::deque<NamedFunctionVO> actionStack_;
    std::deque<BubbleActionsPack> animData_;
    double speedBonus_ = 0; // of the next frame of a fall
    std::optional<BubbleCombination> lastCombination_;
    Balls savedRemixedBalls_; // an arrangement found by checkForPossibleMoves
};

} // namespace hollyfen
