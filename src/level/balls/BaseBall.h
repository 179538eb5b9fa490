#pragma once

#include "data/BallType.h"
#include "data/BubblePosition.h"
#include "level/field/BubbleActionVO.h"
#include "runtime/anim/FrameClip.h"
#include "runtime/anim/Timers.h"
#include "runtime/display/Sprite.h"
#include "runtime/display/Touch.h"

#include <functional>
#include <optional>

namespace hollyfen {

class BallImage;
class BubbleField;
class ExtraValueCounter;
class ShakyItemAnimation;

// Base class of all pieces, for example vegetables, worms, snails and baskets. The field may dispose a piece at any time.
//
// The turn waits for the end of each action that BubbleAnimator starts on a piece. So the piece sends exactly one
// BubbleActionCompleteEvent per action, even if the piece is disposed first.
class BaseBall : public rt::Sprite, public BallSubtype {
public:
    static constexpr int SIZE = 71;
    // Called when the player presses or swipes a piece. (`dirX`, `dirY`) is the direction of a swipe, for example (1, 0) to the
    // right.
    using TouchCallback = std::function<void(BaseBall& ball, bool swiped, int dirX, int dirY)>;

    BaseBall();
    ~BaseBall() override;
    void dispose() override; // runs onDispose() first

    // -- Kind
    int type = 0; // a BallType
    int getSubType() const { return subtype_; }
    void setSubType(int subtype) { subtype_ = subtype; }       // does not change the image; use doTransform() for that
    virtual int getSuperPowerType() const { return subtype_; } // determines what happens when the piece is activated
    bool canBeActivated() const;
    virtual bool isIngredient() const { return false; }
    virtual bool isPepperbox() const { return false; }
    bool isFlask() const { return BallType::isFlaskType(type); }
    bool isShivers() const { return type == BallType::SHIVERS_GREEN || type == BallType::SHIVERS_RED; }
    bool isCherryBomb() const { return subtype_ == CHERRY_BOMB; }
    // True if pieces of this kind can be swapped and shuffled, and can fall.
    virtual bool isMovable() const;
    bool isOfBaseType() const { return BallType::isBaseType(type); }
    bool isPrimitive() const { return isOfBaseType() && subtype_ == DEFAULT; }
    bool isWorm() const { return subtype_ == WORM_TRANFORM_1 || subtype_ == WORM_TRANFORM_2; }
    bool isWormChrysalis() const { return subtype_ == WORM_TRANFORM_2; }
    bool isStorage() const;
    bool isBox() const { return BallType::isBoxType(type); }
    bool isBug() const { return subtype_ == BUG_BALL; }
    bool isMiniBasket() const { return type == BallType::MINI_BASKET; }
    virtual bool isCauldron() const { return type == BallType::CAULDRON; } // also true for each StorageBallPart of a cauldron
    virtual bool isPizza() const { return type == BallType::PIZZA; }       // also true for each StorageBallPart of a pizza
    bool isSnail() const { return type == BallType::SNAIL; }
    bool isGoo() const { return type == BallType::GOO; }
    bool isSuper() const; // true for super vegetables, L bombs and T bombs
    bool isMatchable() const;
    bool hasHitPoints() const;                  // true for snails and goo: matches in neighbouring cells damage them
    virtual int hitPoints() const { return 1; } // number of hits until the piece is removed; used only if hasHitPoints() is true
    bool isAvailableToGlassUpdate() const { return !isBox() && !isFlask() && !isShivers() && !isGoo(); }
    std::string toString() const;

    // -- Position
    const std::optional<BubblePosition>& pos() const { return pos_; }
    void setPos(int x, int y);
    void updateView(); // moves the piece to its cell immediately
    // Moves the piece to its cell with an animation. Sends no BubbleActionCompleteEvent.
    void tweenToPosition(double seconds = 0.3);
    bool isPositionCorrect() const;
    void correctPosition();

    // -- Actions
    // Each call of moveTo(), jump(), collect() or doTransform() sends one BubbleActionCompleteEvent as soon as the turn can
    // continue.
    void moveTo(int x, int y, double speedFactor = 1, BubbleAction action = BubbleAction::MOVE);
    void jump();
    virtual void collect();
    // Changes the subtype of the piece, for example from a plain tomato to an L bomb.
    virtual void doTransform(int subtype);
    // Does the same, but sends no BubbleActionCompleteEvent. INHERIT keeps the old subtype.
    virtual void transformWithoutEvent(int subtype);
    void reportTransformEnd(); // only sends the BubbleActionCompleteEvent of a transformation
    void doLateTransform(int subtype) { subtypeWhenFirstShown_ = subtype; } // transforms the piece when it is first shown

    // Takes one hit point from a snail, or lets the hole of a sand worm shrink and finally close. Has no effect on other pieces.
    virtual void weaken() {}
    // Called instead of weaken() when the power of a special piece hits this piece. A snail then loses several hit points.
    virtual void upgradeFast() { weaken(); }
    void playEliminate();         // shrinks and removes the piece without counting it as collected
    virtual void playDestroy();   // shrinks the piece, counts it as collected and removes it
    void hideIngridentOnBottom(); // hides nothing: only reports the end of a COLLECT action

    // -- Appearance
    // Creates and shows a new image of the piece. Returns null for pieces that draw themselves.
    virtual std::shared_ptr<BallImage> draw(const std::string& animation, int subtype = BallType::INHERIT);
    std::shared_ptr<BallImage> currentImage;
    int currentState = BallType::DEFAULT_STATE_BALL; // used only by boxes: 1 plus the number of cracks
    void makeBoring();
    void addContusion();
    void showHint();
    void hideHint();
    void addEffectPreciousCollect();

    // -- Extra value
    // A collected piece counts as 1 + extraValueTotal() pieces. When the player makes the next match, extraValue() becomes 0 for
    // all pieces that are not part of this match.
    int extraValue() const { return extraValue_; }
    void setExtraValue(int value);
    int extraValuePermanent() const { return extraValuePermanent_; }
    void setExtraValuePermanent(int value);
    int extraValueTotal() const { return extraValue_ + extraValuePermanent_; }

    // -- Set by effects and boosters
    double collectDelay = 0;           // milliseconds until the collected piece starts to fly or shrink
    bool affectedBySuperPower = false; // true if a match or an effect is already collecting or changing this piece
    bool affectedByCatBooster = false;
    bool transformedByCauldron = false;

    void setMouseDownCallback(TouchCallback callback);

protected:
    void onCreated() override;
    // Called once, when the piece is disposed. An override must call the function of its base class at the end.
    virtual void onDispose();
    void onActionTweenComplete(BubbleAction action);
    void reportTransformEndAfter(int delay);        // `delay`: milliseconds
    void finalizeBubbleAction(BubbleAction action); // reports the end of the action
    void onCollectCompleteHandler();                // counts the piece as collected, then removes it
    void onDestroyCompleteHandler();                // removes the piece without counting it
    void remove();
    virtual void shake(); // shakes the piece once, as a hint
    void stopShaking();

    rt::PicturePtr shadow_; // drawn behind the image; null for a StorageBallPart
    rt::OwnerRef field_;    // the field in which the piece was created; sent with every BubbleActionCompleteEvent

private:
    struct Press {
        rt::Point piecePosition;  // where the piece was when the player pressed it; the piece can fall afterwards
        rt::Point fingerMovement; // how far the finger has moved since then
    };
    struct AuraClip;
    struct Aura;
    // BaseBall.cpp
    void onFirstDisplay();
    void onTouch(rt::TouchEvent& event);
    bool isSwipe(rt::Point fingerMovement, double sizeDivisor) const;
    void reportSwipe(const Press& press);
    void returnToCell();
    void showNewSubtype(int oldSubtype);
    void becomeBomb(bool needsNewImage);
    void becomeChrysalisOrButterfly();
    void drawTimerBomb();
    void becomeSuperVegetable(bool needsNewImage);
    BubbleField* ownField() const; // the field in which the piece was created; null: the level has ended
    void reportInterruptedMove();
    // BaseBall_effects.cpp
    void addShadow();
    void addSuperAura();
    void addTAura();
    void addLAura();
    void addAura(const Aura& aura);
    void addObjectInFrontOfImage(const rt::DisplayObjectPtr& object);
    void addObjectBehindShadow(const rt::DisplayObjectPtr& object);
    void cleanAura();
    void changeExtraValue(int& storedValue, int newValue);
    void updateExtraValueView();
    void createShakeAnimation();
    void animateExtraValueGrow();
    // BaseBall_collect.cpp
    void finalizeBaseBallCollect();
    void flyToTargetCounter(int targetCode);
    void collectExtraTime();
    void trackGPQuests();

    int subtype_ = DEFAULT;
    int subtypeWhenFirstShown_ = 0;
    std::optional<BubblePosition> pos_;
    int extraValue_ = 0, extraValuePermanent_ = 0;
    std::optional<BubbleAction> currentMovement_; // the MOVE, ADD or JUMP that is still running; none: the piece is not moving

    TouchCallback mouseDownCallback_;
    std::optional<Press> press_; // none: the player does not press the piece, or has already swiped it
    bool isDisposing_ = false;

    std::shared_ptr<rt::FrameClip> backAura_, frontAura_, dizzyStarsClip_;
    std::shared_ptr<ExtraValueCounter> extraValueBadge_;
    bool isHintShown_ = false;
    std::shared_ptr<rt::DelayedCall> hintRepeatTimer_;
    rt::TimerId shakeDelayTimer_ = 0;
    std::shared_ptr<ShakyItemAnimation> shakeAnimation_;
};

} // namespace hollyfen
