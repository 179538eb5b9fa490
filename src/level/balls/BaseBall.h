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

// Whatever stands in a cell: vegetables and their special forms, worms, ingredients, snails, storages. It lies with its top left
// corner on its cell's. Field and cell hold it; the field may free it at any time. Each action that the animator starts on it
// (add, move, jump, collect, transform) reports its end exactly once, also when the piece is freed first: the turn waits for it.
//
// What later kinds of pieces override is virtual here; the list is complete.
class BaseBall : public rt::Sprite, public BallSubtype {
public:
    static constexpr int SIZE = 71;
    // The field's press callback. Only a swipe has a direction: exactly one of dirX and dirY is -1 or +1.
    using TouchCallback = std::function<void(BaseBall& ball, bool swiped, int dirX, int dirY)>;

    BaseBall();
    ~BaseBall() override;
    void dispose() override; // runs destruct() first

    // -- What it is
    int type = 0; // a BallType
    int getSubType() const { return subtype_; }
    void setSubType(int subtype) { subtype_ = subtype; }       // nothing else happens
    virtual int getSuperPowerType() const { return subtype_; } // the power it fires
    bool canBeActivated() const;
    virtual bool isIngredient() const { return false; }
    virtual bool isPepperbox() const { return false; }
    bool isFlask() const { return BallType::isFlaskType(type); }
    bool isShivers() const { return type == BallType::SHIVERS_GREEN || type == BallType::SHIVERS_RED; }
    bool isCherryBomb() const { return subtype_ == CHERRY_BOMB; }
    virtual bool isMovable() const; // an unmovable piece is never swapped, never falls and stays in place in a remix
    bool isOfBaseType() const { return BallType::isBaseType(type); }
    bool isPrimitive() const { return isOfBaseType() && subtype_ == DEFAULT; }
    bool isWorm() const { return subtype_ == WORM_TRANFORM_1 || subtype_ == WORM_TRANFORM_2; }
    bool isWormChrysalis() const { return subtype_ == WORM_TRANFORM_2; }
    bool isStorage() const;
    bool isBox() const { return BallType::isBoxType(type); }
    bool isBug() const { return subtype_ == BUG_BALL; }
    bool isMiniBasket() const { return type == BallType::MINI_BASKET; }
    virtual bool isCauldron() const { return type == BallType::CAULDRON; } // its parts too
    virtual bool isPizza() const { return type == BallType::PIZZA; }       // its parts too
    bool isSnail() const { return type == BallType::SNAIL; }
    bool isGoo() const { return type == BallType::GOO; }
    bool isSuper() const; // super vegetables, L and T bombs
    bool isMatchable() const;
    bool wearsAway() const;                     // with matches beside it
    virtual int hitPoints() const { return 1; } // of what wears away
    bool isAvailableToGlassUpdate() const { return !isBox() && !isFlask() && !isShivers() && !isGoo(); }
    std::string toString() const;

    // -- Where it is
    const std::optional<BubblePosition>& pos() const { return pos_; }
    void setPos(int x, int y);
    void updateView();                          // to the corner of its cell, at once
    void tweenToPosition(double seconds = 0.3); // glides there; reports nothing
    bool isPositionCorrect() const;
    void correctPosition();

    // -- Actions, each with one report
    void moveTo(int x, int y, double speedFactor = 1, BubbleAction action = BubbleAction::MOVE);
    void jump(double speedFactor = 1);
    virtual void collect(int delay = 0);                                 // milliseconds
    virtual void doTransform(int type, int subtype, bool report = true); // `type` is not used
    void doLateTransform(int subtype) { lateSubtype_ = subtype; }        // at the first display

    virtual void upgrade(int delay = 0);      // one hit, for pieces that age
    virtual void upgradeFast() { upgrade(); } // the hit of a power
    void playEliminate();                     // shrinks and goes; counted nowhere
    virtual void playDestroy();               // shrinks and goes, then counted
    void hideIngridentOnBottom();

    // -- How it looks
    // None from a piece that draws itself.
    virtual std::shared_ptr<BallImage> draw(const std::string& animation, int subtype = BallType::INHERIT);
    std::shared_ptr<BallImage> currentImage;
    int currentState = BallType::DEFAULT_STATE_BALL; // the cracks of a box
    void makeBoring();
    void addContusion();
    void showHint();
    void hideHint();
    void addEffectPreciousCollect();

    // -- Extra value: what a collected piece counts beyond 1. The temporary part is lost when the next move matches elsewhere.
    int extraValue() const { return extraValue_; }
    void setExtraValue(int value);
    int extraValuePermanent() const { return extraValuePermanent_; }
    void setExtraValuePermanent(int value);
    int extraValueTotal() const { return extraValue_ + extraValuePermanent_; }

    // -- Marks of others
    double collectDelay = 0;           // milliseconds before its flight or fall starts
    bool affectedBySuperPower = false; // claimed by a running effect
    bool affectedByCatBooster = false;
    bool transformedByCauldron = false;

    void setMouseDownCallback(TouchCallback callback);

protected:
    void created() override;
    virtual void destruct(); // frees the piece's own parts; kinds free theirs first, then call this one
    void onActionTweenComplete(BubbleAction action);
    void finalizeBubbleAction(BubbleAction action); // the report
    void onCollectCompleteHandler();                // counted, then removed
    void onDestroyCompleteHandler();                // removed
    void remove();
    virtual void shake(); // once, for the hint
    void stopShaking();

    rt::PicturePtr shadow_; // lowest child; some kinds take it away
    rt::OwnerRef field_;    // the field it was made for; part of every report

private:
    struct Aura;
    // BaseBall.cpp
    void onFirstDisplay();
    void onTouch(rt::TouchEvent& event);
    bool isSwipe(double part) const;
    void swipe();
    void takeSubtype(int old);
    void reportLostMove();
    // BaseBall_effects.cpp
    void addShadow();
    void addSuperAura();
    void addTAura();
    void addLAura();
    void addAura(const Aura& aura);
    void cleanAura();
    void changeExtraValue(int& kept, int value);
    void updateExtraValueView();
    void animateExtraValueGrow();
    // BaseBall_collect.cpp
    void finalizeBaseBallCollect();
    void collectExtraTime();
    void trackGPQuests();

    int subtype_ = DEFAULT;
    int lateSubtype_ = 0;
    std::optional<BubblePosition> pos_;
    int extraValue_ = 0, extraValuePermanent_ = 0;
    std::optional<BubbleAction> moving_; // a move, add or jump that has not reported yet

    TouchCallback mouseDownCallback_;
    bool destructed_ = false;
    std::optional<rt::Point> pressedAt_; // where it lay when a finger came down on it
    rt::Point drag_;                     // that finger's way

    std::shared_ptr<rt::FrameClip> backAura_, frontAura_, contusion_;
    std::shared_ptr<ExtraValueCounter> badge_;
    bool hintOn_ = false;
    std::shared_ptr<rt::DelayedCall> hintRepetition_;
    rt::TimerId hintWait_ = 0;
    std::shared_ptr<ShakyItemAnimation> shake_;
};

} // namespace hollyfen
