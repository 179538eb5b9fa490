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

// The playing field of one level: 8 by 8 cells, their pieces and the logic of a turn. The field is also the display layer that
// contains the pieces. Each level creates a new field. It is disposed when it leaves the stage, and the timers, tweens and
// effects that it owns end with it.
//
// The members are grouped by the source file that defines them. "Row order" means row by row from the top, each row from left to
// right. "Column order" means column by column from the left, each column from top to bottom. Random choices depend on these
// orders: another order gives another result for the same seed.
class BubbleField : public rt::Sprite {
public:
    static constexpr int FIELD_SIZE = FieldMeasures::FIELD_SIZE;
    using Cells = std::vector<BubbleCell*>;
    using Balls = std::vector<BallPtr>;
    using CellTest = bool (*)(const BubbleCell&);

    // The state of the turn. The player can press pieces only in the first two phases.
    enum class Phase {
        Open,
        LastPotion, // no moves are left, but a potion may still win the level: only cauldrons with a full jug can be pressed
        Refusing,   // a swap without a match: the two pieces change places and return
        Move,       // an accepted swap and its cascades; AfterMove follows
        AfterMove,  // the level's mechanics act one after the other, see BubbleField_afterMove.cpp
        Refill,     // pieces fall into cells that AfterMove has emptied; then the boss acts, if there is one
        Settling,   // locked for another reason: the level's start, a booster, the boss's turn, MegaHarvest, a remix
        Finished,   // the level has ended; it continues if moves or time are added
    };

    // -- BubbleField.cpp: lifetime, phase
    explicit BubbleField(Game& gameData); // `gameData` must outlive the field
    ~BubbleField() override;
    static BubbleField* getInstance(); // the current level's field; null between levels
    void dispose() override;
    rt::Dispatcher dispatcher; // the field's own events, see BubbleEvent
    Game& gameData;
    bool somethingGoingOn = false; // true if a match was found since the step queue was last empty
    Phase phase() const { return phase_; }
    void stopGame(); // call it when the level has ended
    bool isGameFinished() const { return phase_ == Phase::Finished; }
    // True while something flies to a counter, or while the field waits for an object. The field waits from waitFor(object) until
    // done(object) is called or the object is destroyed. While this function returns true, the level does not check whether it is
    // won or lost, and the boss does not act.
    bool isAnythingUnderWay() const;
    void waitFor(const rt::Owner& work);
    void done(const rt::Owner& work);

    // -- BubbleField_fill.cpp: the pieces at the level's start, new pieces, extra value
    BallPtr createBall(int type, int subtype = -1);
    // Places the piece on the field, but does not assign it to the cell: see bindBallToCell().
    void setBallToField(const BallPtr& ball, int column, int row, bool display = true);
    BallPtr addBall(int column, int row, int type, int subtype = -1, bool display = true);
    void displayBall(BubbleCell& cell);
    int getRandBallType(const BubbleCell& cell); // the kind of a new piece for this cell; 0 if the level defines none
    bool hasAnyDropKey() const { return keys_.contains(2) || hasAnyDropIngredientKey(); }
    bool hasAnyDropIngredientKey() const;
    bool hasKeyCollectIngredients() const { return keys_.contains(3); }
    const Cells& topCells() const { return topCells_; } // the top cell of each column, from where bugs attack
    void addExtraValueHerbalField();
    void resetExtraValues(const BubbleCombination& combination); // clears the temporary extra value of all other pieces
    Balls getBallsThoseWhoNeedExtraValue();
    Balls getExtraQuestElements(); // vegetables that count towards a target, for MegaHarvest
    void upgradeRandomVegetableToSuper(const std::vector<int>& types = {}); // empty: any vegetable

    // -- BubbleField_layers.cpp: display layers, pictures of cells
    BubbleField& layerBalls() { return *this; }
    rt::Sprite& layerGround() { return *layerGround_; }
    rt::Sprite& layerTop() { return *layerTop_; }         // the layer above the pieces; it has the field's position
    rt::Sprite* cells() { return layerCellsBack_.get(); } // the layer behind the pieces; null until the cells are drawn
    rt::DisplayPtr addChildOnTop(rt::DisplayPtr object);
    // Moves the object to another layer without changing its position on the screen.
    void putChildToLayer(rt::DisplayObject& object, rt::Sprite& layer, int index = -1);
    rt::Sprite& getForegroundCellsLayer(bool toTop = false);
    BubbleCellBackground* getCellBackground(const BubbleCell& cell);
    BallPtr replaceBall(int column, int row, int type, int subtype);
    void setupStorageBall(StorageBall& storage);

    // -- BubbleField_input.cpp: touches, selection, swap, lock
    // True if the player can press all pieces, or at least the cauldrons with a full jug (Phase::LastPotion).
    bool takesPresses() const { return weCanMove() || phase_ == Phase::LastPotion; }
    bool weCanMove() const { return phase_ == Phase::Open; }                  // the player can press all pieces
    bool isEnableMove() const { return weCanMove() && !isCauldronJugActive; } // the player can swap pieces or use a booster
    bool waitsForPlayer() const; // true if the player can press a piece or must pour the jug they carry
    BallPtr selectedBall;
    int currentBoosterId = 0;         // the booster that is selected in the HUD; 0: none
    bool isCauldronJugActive = false; // true while the player carries a full jug, until they pour it
    void click(BaseBall& ball, bool swiped = false, int dirX = 0, int dirY = 0); // called when a piece is pressed or swiped
    void bindBallToCell(int column, int row, BallPtr ball);                      // does not change the display
    bool isManualToolActive() const { return currentBoosterId != 0 || isCauldronJugActive; }
    void lockField(); // stops the player's input; a running turn keeps its phase
    void unlockField();
    bool openForLastPotion(); // enters Phase::LastPotion; false if no full jug can help to win the level
    // Shows the tutorial's hint: these cells, or any possible move if the list is empty.
    void forceSuggest(const std::vector<std::pair<int, int>>& rowsAndColumns = {});
    void resetSelectBeforeUseBooster(); // deselects the piece; also called when any phase except Open begins

    // -- BubbleField_turn.cpp: the step queue, matches, falling pieces, effects on the neighbours of a match
    void searchForMatches();
    void fullDown();
    CellGrid& getFieldCells() { return fieldCells_; }
    CellGrid cloneFieldCells() const { return fieldCells_; } // the copy points to the same cells
    void affectElementsAdjacentToCombination(const BubbleCombination& combination);
    void affectElementsAdjacentToCell(BubbleCell& cell);
    void cleanLastCombination() { lastCombination_.reset(); }
    bool checkInCombination(const BubbleCombination& combination, int column, int row) const;

    // -- BubbleField_idle.cpp
    void startBoringMode(); // idle pieces fidget from time to time, until the field is disposed

    // -- BubbleField_queries.cpp
    BubbleCell& getCellByPosition(BubblePosition position) const { return *fieldCells_[position.y][position.x]; }
    BubbleCell& cellAt(int column, int row) const { return *fieldCells_[std::size_t(row)][std::size_t(column)]; }
    const BallPtr& getBallByPosition(int column, int row) const { return cellAt(column, row).ball(); }
    // Returns null if the point is outside the field. Also converts `stagePoint` itself to field coordinates.
    BubbleCell* getCellByCoords(rt::Point& stagePoint) const;
    bool hasAnyBallOfType(int type = -1, int subtype = -1) const;
    Cells getCellsWithBallsOfType(int type = -1, int subtype = -1) const; // column order

    int getBombsCount() const; // number of special pieces that are not frozen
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
    Cells getCellsInDirection(BubblePosition position, int degrees) const; // 0: up, 45: up and right, 90: right ...
    Cells getCellsVulnerableToBossShot() const;                            // column order
    Cells getBossTargetCandidateCells() const;
    void collectCompleteStorages();
    std::string toString() const;
    std::string getDump() const;

    // -- BubbleField_boosters.cpp
    bool checkUseBooster(BubbleCell& cell) const; // true if the selected booster can be used on this cell
    bool tryUseBooster(BubbleCell& cell);
    BubbleCell* getNeihgborCellNotEmptyByCoords(rt::Point stagePoint) const;
    BubbleCell* getCellByCoordsForLocust(rt::Point stagePoint) const;
    void useBoosterOnBalls(const Balls& balls); // collects the pieces even if they do not match; empty: only refills

    // -- BubbleField_afterMove.cpp: what happens between two moves
    void executeAftermoveMechanics();
    void assurePossibleMoves();               // unlocks the field; remixes it first if no move is possible
    bool checkForPossibleMoves();             // true if a move is possible, or would be after a remix
    bool explodeBombsOnField(int count = -1); // -1 = all

    // -- BubbleField_hazards.cpp: swamp, cherry bombs, bugs
    void setSwampExpansionAllowed(bool allowed) { swampExpansionAllowed_ = allowed; }
    void startSwampExpansion();
    void addTimeToCherryBombs(int amount);
    bool hasExpiredCherryBomb() const; // if true, the level ends after this turn
    void explodeExpiredCherryBombs();
    bool hasCherryBomb() const { return hasAnyBallOfType(-1, BallSubtype::CHERRY_BOMB); }

protected:
    void created() override; // creates the cells and the first pieces

private:
    // BubbleField.cpp
    void destructor();
    void enter(Phase phase); // does nothing after the level has ended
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
    void placeLayers();                            // adds the layers to the field's parent
    void onRedrawCellsHandler(BubbleEvent* event); // null: redraws every cell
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
    // Returns the pieces in a new order that allows a move, or an empty list. If `keep` is false, the field does not change.
    Balls tryToRemix(bool keep = true);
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
        const char* event; // the event that starts this step
        void (BubbleField::*run)();
    };
    static const std::array<AfterMoveStep, 12>& afterMoveSteps(); // in the order in which they run
    void subscribeForAfterMoveEvents();
    void onAfterMoveMechanicsProgressHandler(rt::Event& event);
    void startNextAfterMoveStep(const char* event);
    std::function<void()> onPhaseComplete(const char* event); // returns a callback that sends `event`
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

    std::vector<std::unique_ptr<BubbleCell>> cells_; // in row order; fieldCells_ points to them
    CellGrid fieldCells_{};
    Cells topCells_, spawnBugCells_;
    std::set<int> keys_; // the KeyCellType codes that occur in this level
    std::unique_ptr<BubbleSuggest> suggest;
    Phase phase_ = Phase::Settling;
    std::vector<rt::OwnerRef> underWay_;
    bool swampExpansionAllowed_ = false;
    int lastRandomType_ = 0;
    int generatePermutationTry_ = 0;

    rt::SpritePtr layerGround_, layerKeyCells_, layerTop_, layerCellsBack_;

    Balls triggerBalls_; // the pieces of the last swap: first the target, then the selected piece
    std::deque<NamedFunctionVO> actionStack_;
    std::deque<BubbleActionsPack> animData_;
    double speedBonus_ = 0; // added to the speed of the next step of a fall
    std::optional<BubbleCombination> lastCombination_;
    Balls savedRemixedBalls_; // an order that allows a move, found by checkForPossibleMoves()
};

} // namespace hollyfen
