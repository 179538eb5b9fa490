#pragma once

#include "data/BallPrimeType.h"

#include <optional>
#include <string>

namespace rt {
class BitmapText;
class Sprite;
} // namespace rt

namespace hollyfen {

class CheckmarkCounter;

// One target of a level: so many of a piece, or of a cell's overlay (a key that begins with "c"). What it shows belongs to the
// HUD; a target without a place there has none of it.
struct RequiredItemVO {
    explicit RequiredItemVO(std::string targetKey);

    std::string key;
    int cellType = 0;                           // of a cell target
    std::optional<BallPrimeType> ballPrimeType; // of a piece target
    int primeType = 0;                          // the same as one number
    int target = 0, count = 0;                  // it goes on counting past the target

    rt::BitmapText* label = nullptr;
    CheckmarkCounter* check = nullptr;
    int checkCorner = 0;         // where it lies in the target's place, on both axes
    rt::Sprite* image = nullptr; // the icon with its auras
};

} // namespace hollyfen
