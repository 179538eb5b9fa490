#pragma once

namespace hollyfen {

// One number for type and subtype: what level maps, targets and the piece factory use. Vegetables stand for themselves; each kind
// of special vegetable has an offset of its own.
class BallPrimeType {
public:
    constexpr BallPrimeType(int prime, int type, int subtype = 0) : prime(prime), type(type), subtype(subtype) {}

    static BallPrimeType fromPrime(int prime);
    static BallPrimeType fromComplex(int type, int subtype = -1); // keeps both as they are given
    static bool isFromSuperGroup(int prime);                      // super pieces, L and T bombs

    int prime, type, subtype;
};

} // namespace hollyfen
