#pragma once

namespace hollyfen {

// A "prime" code combines the type and the subtype of a piece in one number. For example, a plain tomato has the code 4, and a
// tomato with the subtype "L bomb" has the code 24. The maps and targets of a level contain these codes.
class BallPrimeType {
public:
    constexpr BallPrimeType(int prime, int type, int subtype = 0) : prime(prime), type(type), subtype(subtype) {}

    static BallPrimeType fromPrime(int prime);
    static BallPrimeType fromComplex(int type, int subtype = -1); // finds the prime code of a type and a subtype
    static bool isFromSuperGroup(int prime);                      // returns true for super vegetables, L bombs and T bombs

    int prime, type, subtype;
};

} // namespace hollyfen
