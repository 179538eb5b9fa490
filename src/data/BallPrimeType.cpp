#include "data/BallPrimeType.h"

#include "data/BallType.h"

#include <algorithm>
#include <iterator>

namespace hollyfen {

namespace {

struct Group {
    int offset, subtype;
};
constexpr Group groups[] = {
    {20, BallSubtype::L_BOMB},   {40, BallSubtype::T_BOMB},    {80, BallSubtype::CHERRY_BOMB},
    {90, BallSubtype::BUG_BALL}, {60, BallSubtype::SUPERBOMB},
};

// Worm stages bear one code as type and subtype.
struct Stage {
    int prime, code;
};
constexpr Stage wormStages[] = {
    {601, BallSubtype::WORM_TRANFORM_1}, {602, BallSubtype::WORM_TRANFORM_2}, {603, BallSubtype::WORM_TRANFORM_3}};

constexpr int plainTypes[] = {BallType::PEPPERBOX, BallType::SAND_WORM_HOLE, BallType::BASKET, BallType::STORAGE_PART,
                              BallType::MINI_BASKET};

bool isVegetableSuper(int subtype) {
    return subtype >= BallSubtype::SUPERBOMB_PUMPKIN && subtype <= BallSubtype::SUPERBOMB_AUBERGINE;
}

} // namespace

BallPrimeType BallPrimeType::fromPrime(int prime) {
    for (const Stage& stage : wormStages)
        if (prime == stage.prime) return {prime, stage.code, stage.code};
    for (const Group& group : groups)
        if (BallType::isBaseType(prime - group.offset)) return {prime, prime - group.offset, group.subtype};
    return {prime, prime};
}

BallPrimeType BallPrimeType::fromComplex(int type, int subtype) {
    if (subtype <= 0 || std::ranges::find(plainTypes, type) != std::end(plainTypes)) return {type, type, subtype};
    for (const Stage& stage : wormStages)
        if (subtype == stage.code) return {stage.prime, type, subtype};
    const int power = isVegetableSuper(subtype) ? BallSubtype::SUPERBOMB : subtype;
    for (const Group& group : groups)
        if (power == group.subtype) return {group.offset + type, type, subtype};
    return {type, type, subtype};
}

bool BallPrimeType::isFromSuperGroup(int prime) {
    return BallType::isBaseType(prime - 60) || BallType::isBaseType(prime - 20) || BallType::isBaseType(prime - 40);
}

} // namespace hollyfen
