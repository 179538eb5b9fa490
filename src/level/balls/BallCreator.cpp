#include "level/balls/BallCreator.h"

#include "data/BallPrimeType.h"
#include "level/balls/BaseBall.h"
#include "level/balls/creatures/BugBall.h"
#include "level/balls/creatures/ButterflyBall.h"
#include "level/balls/creatures/CherryBombBall.h"
#include "level/balls/creatures/GooBall.h"
#include "level/balls/creatures/SandWormHoleBall.h"
#include "level/balls/creatures/SnailBall.h"
#include "level/balls/ingredients/BoxBall.h"
#include "level/balls/ingredients/GreenFlaskBall.h"
#include "level/balls/ingredients/PepperboxBall.h"
#include "level/balls/ingredients/RedFlaskBall.h"
#include "level/balls/storages/BasketBall.h"
#include "level/balls/storages/CauldronBall.h"
#include "level/balls/storages/MiniBasketBall.h"
#include "level/balls/storages/PizzaBall.h"

namespace hollyfen {

namespace {

template <class T>
BallPtr makeBall() {
    return rt::make<T>();
}

struct BallFactory {
    int type;
    BallPtr (*make)();
};
constexpr BallFactory ballFactories[] = {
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

// Returns an object of the class that belongs to the piece. Most vegetables belong to the class BaseBall itself.
BallPtr makeBallOfKind(const BallPrimeType& kind) {
    if (kind.subtype == BallSubtype::CHERRY_BOMB) return rt::make<CherryBombBall>();
    if (kind.subtype == BallSubtype::BUG_BALL) return rt::make<BugBall>(kind.type);
    if (BallType::isBoxType(kind.type)) return rt::make<BoxBall>(kind.type);
    for (const BallFactory& factory : ballFactories)
        if (factory.type == kind.type) return factory.make();
    return rt::make<BaseBall>();
}

bool isBombOrSuperVegetable(int subtype) {
    return subtype == BallSubtype::L_BOMB || subtype == BallSubtype::T_BOMB || subtype == BallSubtype::SUPERBOMB;
}

} // namespace

// Creates a new piece, for example a tomato. `pieceCode` stands for a type and a subtype. For example, the code 24 means a tomato
// (the type) that is also an L bomb (the subtype).
BallPtr BallCreator::createBall(int pieceCode) {
    // Create an object of the right class, for example a SnailBall for a snail.
    const BallPrimeType kind = BallPrimeType::fromPrime(pieceCode); // looks up the type and the subtype in a table
    BallPtr ball = makeBallOfKind(kind);
    ball->type = kind.type;

    // Set the subtype. A bomb or a super vegetable gets it when the piece is first shown, together with its glow and a sound.
    if (isBombOrSuperVegetable(kind.subtype))
        ball->doLateTransform(kind.subtype);
    else
        ball->setSubType(kind.subtype);
    return ball;
}

} // namespace hollyfen
