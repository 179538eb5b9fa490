#pragma once

#include "data/LevelData.h"
#include "runtime/display/Sprite.h"

namespace hollyfen {

// A layer behind the pieces. White squares flash on it when the player selects a booster.
class BubbleBackground : public rt::Sprite {
public:
    explicit BubbleBackground(const LevelData::TileMap& groundMap) : groundMap_(groundMap) {}
    static BubbleBackground* instance(); // the background of the running level; null between levels
    void doLightAnim2();                 // starts the wave of flashing squares

protected:
    void onCreated() override;

private:
    void addBlinkingSquare(double x, double y);

    LevelData::TileMap groundMap_;
};

} // namespace hollyfen
