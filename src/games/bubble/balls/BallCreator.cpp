/*
 * Builds a piece from its prime code. The code is split into type and subtype, ofKind() picks the
 * class from them, and createBall() then gives the new piece its type and its subtype. Bomb
 * subtypes go through doLateTransform() instead of setSubType(), to be put on at first display.
 */
#include "games/bubble/balls/BallCreator.h"

#include "games/bubble/balls/BaseBall.h"
#include "games/bubble/balls/ButterflyBall.h"
#include "games/bubble/balls/SandWormHoleBall.h"
#include "games/bubble/balls/bug/BugBall.h"
#include "games/bubble/balls/cherryBomb/CherryBombBall.h"
#include "games/bubble/balls/ingredients/box/BoxBall.h"
#include "games/bubble/balls/ingredients/flask/GreenFlaskBall.h"
#include "games/bubble/balls/ingredients/flask/RedFlaskBall.h"
#include "games/bubble/balls/ingredients/pepperbox/PepperboxBall.h"
#include "games/bubble/balls/snail/GooBall.h"
#include "games/bubble/balls/snail/SnailBall.h"
#include "games/bubble/balls/storage/basket/BasketBall.h"
#include "games/bubble/balls/storage/basket/MiniBasketBall.h"
#include "games/bubble/balls/storage/cauldron/CauldronBall.h"
#include "games/bubble/balls/storage/pizza/PizzaBall.h"
#include "vo/BallPrimeType.h"

namespace hollyfen {

namespace {

// One plain function for each class, so that the table below can hold pointers of a single type.
template <class T>
BallPtr makeBall() { return rt::make<T>(); }

struct Kind {
    int type;
    BallPtr (*make)();
};
// The worm codes are subtypes, yet they are matched against the type here; BaseBall::takeSubtype()
// likewise copies the second and third of them into the type.
constexpr Kind kinds[] = {
    {BallType::PEPPERBOX, makeBall<PepperboxBall>},
    {BallType::FLASK_RED, makeBall<RedFlaskBall>},
    {BallType::FLASK_GREEN, makeBall<GreenFlaskBall>},
    {BallSubtype::WORM_TRANFORM_1, makeBall<ButterflyBall>},
    {BallSubtype::WORM_TRANFORM_2, makeBall<ButterflyBall>},
    {BallSubtype::WORM_TRANFORM_3, makeBall<ButterflyBall>},
    {BallType::SAND_WORM_HOLE, makeBall<SandWormHoleBall>},
    {BallType::BASKET, makeBall<BasketBall>},
    {BallType::STORAGE_PART, makeBall<StorageBallPart>},
    {BallType::MINI_BASKET, makeBall<MiniBasketBall>},
    {BallType::CAULDRON, makeBall<CauldronBall>},
    {BallType::PIZZA, makeBall<PizzaBall>},
    {BallType::SNAIL, makeBall<SnailBall>},
    {BallType::GOO, makeBall<GooBall>},
};

// The subtype is asked before the type, so a cherry bomb coded with a vegetable's type still
// becomes a CherryBombBall. A code that matches nothing gives a plain BaseBall.
BallPtr ofKind(const BallPrimeType& code) {
    if (code.subtype == BallSubtype::CHERRY_BOMB) return rt::make<CherryBombBall>();
    if (code.subtype == BallSubtype::BUG_BALL) return rt::make<BugBall>(code.type);
    if (BallType::isBoxType(code.type)) return rt::make<BoxBall>(code.type);
    for (const Kind& kind : kinds)
        if (kind.type == code.type) return kind.make();
    return rt::make<BaseBall>();
}

// Their look comes with the first display, not with the piece.
bool isShownLate(int subtype) {
    return subtype == BallSubtype::L_BOMB || subtype == BallSubtype::T_BOMB || subtype == BallSubtype::SUPERBOMB;
}

} // namespace

BallPtr BallCreator::createBall(int prime) {
    const BallPrimeType code = BallPrimeType::fromPrime(prime);
    BallPtr ball = ofKind(code);
    // The makers in the table take no argument, so the piece gets its type here, ahead of the
    // subtype.
    ball->type = code.type;
    if (isShownLate(code.subtype)) ball->doLateTransform(code.subtype);
    else ball->setSubType(code.subtype);
    return ball;
}

} // namespace hollyfen
