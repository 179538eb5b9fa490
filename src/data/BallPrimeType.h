#pragma once

namespace hollyfen {

// A "prime" code combines the type and the subtype of a piece. For example, 24 is a tomato that is also an L bomb.
class BallPrimeType {
public:
    constexpr BallPrimeType(int prime, int type, int subtype = 0) : pieceCode(prime), type(type), subtype(subtype) {}

    static BallPrimeType fromPrime(int prime);
    static BallPrimeType fromComplex(int type, int subtype = -1); // finds the code that combines `type` and `subtype`
    static bool isFromSuperGroup(int prime);                      // returns true for super vegetables, L bombs and T bombs

    int pieceCode, type, subtype;
};

} // namespace hollyfen
