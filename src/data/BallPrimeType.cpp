#include "data/BallPrimeType.h"

#include "data/LevelCodes.h"

namespace hollyfen {

BallPrimeType BallPrimeType::fromPrime(int prime) {
    const PieceCode* const piece = PieceCode::find(prime);
    return piece ? BallPrimeType(prime, piece->type, piece->subtype) : BallPrimeType(prime, prime);
}

BallPrimeType BallPrimeType::fromComplex(int type, int subtype) {
    const bool isSuper = subtype >= BallSubtype::SUPERBOMB_PUMPKIN && subtype <= BallSubtype::SUPERBOMB_AUBERGINE;
    for (const PieceCode& piece : PieceCode::all())
        if (piece.type == type && piece.subtype == (isSuper ? BallSubtype::SUPERBOMB : subtype))
            return {piece.code, type, subtype};
    return {type, type, subtype}; // there is no code for this combination of type and subtype
}

bool BallPrimeType::isFromSuperGroup(int prime) { return PieceCode::hasTrait(prime, PieceCode::SUPER); }

} // namespace hollyfen
