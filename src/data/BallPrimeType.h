#pragma once

namespace hollyfen {

// A "prime" code combines a piece's type and subtype in one number. Level maps, targets and the piece factory use these codes.
// The code of a plain vegetable is its type. For special vegetables, the code is the type plus an offset for the kind.
class BallPrimeType {
public:
    constexpr BallPrimeType(int prime, int type, int subtype = 0) : prime(prime), type(type), subtype(subtype) {}

    static BallPrimeType fromPrime(int prime);
    static BallPrimeType fromComplex(int type, int subtype = -1); // finds the code for this type and subtype
    static bool isFromSuperGroup(int prime);                      // true for super pieces, L bombs and T bombs

    int prime, type, subtype;
};

} // namespace hollyfen
