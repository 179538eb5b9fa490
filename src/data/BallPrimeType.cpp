#include "data/BallPrimeType.h"

#include "data/LevelCodes.h"

namespace hollyfen {

BallPrimeType BallPrimeType::fromPrime(int prime) {
    const PieceCode* const piece = PieceCode::find(prime);
    return piece ? BallPrimeType(prime, piece->type, piece->subtype) : BallPrimeType(prime, prime);
}

BallPrimeType BallPrimeType::fromComplex(int type, int subtype) {
    // Each kind of super vegetable has its own subtype, but the table only contains the general subtype SUPERBOMB.
    const bool isSuperVegetable = subtype >= BallSubtype::SUPERBOMB_PUMPKIN && subtype <= BallSubtype::SUPERBOMB_AUBERGINE;
    const int subtypeInTable = isSuperVegetable ? BallSubtype::SUPERBOMB : subtype;
    for (const PieceCode& piece : PieceCode::all())
        if (piece.type == type && piece.subtype == subtypeInTable) return {piece.code, type, subtype};
    return {type, type, subtype}; // there is no code for this combination of type and subtype
}

bool BallPrimeType::isFromSuperGroup(int prime) { return PieceCode::hasTrait(prime, PieceCode::EXPLODES_WHEN_MATCHED); }

} // namespace hollyfen
