#include "data/BallPrimeType.h"

#include "data/LevelCodes.h"

namespace hollyfen {

BallPrimeType BallPrimeType::fromPrime(int prime) {
    const PieceInfo* const piece = PieceInfo::find(prime);
    return piece ? BallPrimeType(prime, piece->type, piece->subtype) : BallPrimeType(prime, prime);
}

BallPrimeType BallPrimeType::fromComplex(int type, int subtype) {
    // Each kind of super vegetable has its own subtype, but the table only contains the general subtype SUPERBOMB.
    const bool isSuperVegetable = subtype >= BallSubtype::SUPERBOMB_PUMPKIN && subtype <= BallSubtype::SUPERBOMB_AUBERGINE;
    const int subtypeInTable = isSuperVegetable ? BallSubtype::SUPERBOMB : subtype;
    for (const PieceInfo& piece : PieceInfo::all())
        if (piece.type == type && piece.subtype == subtypeInTable) return {piece.code, type, subtype};
    return {type, type, subtype}; // there is no code for this combination of type and subtype
}

bool BallPrimeType::isFromSuperGroup(int prime) { return PieceInfo::hasTrait(prime, PieceInfo::EXPLODES_WHEN_MATCHED); }

} // namespace hollyfen
