#pragma once

#include "runtime/display/Sprite.h"

namespace hollyfen {

// Small clouds that fly apart from one point and fade. At the end, the MushroomBlast sends COMPLETE and disposes itself.
class MushroomBlast : public rt::Sprite {
public:
    static constexpr const char* COMPLETE = "complete";
    void start();

protected:
    struct Style {
        const char* picture;
        int puffCount;
        double durationSeconds, fadeSeconds;
        bool puffsGrow; // the clouds then also rotate
    };
    explicit MushroomBlast(const Style& look) : style_(look) {}

private:
    Style style_;
};

class MushroomBlastCloud : public MushroomBlast {
public:
    static constexpr int CLOUD_PARTICLES_NUMBER = 4;
    static constexpr double ANIMATION_TIME = 1.5;
    MushroomBlastCloud() : MushroomBlast({"mushroom/cloudOfMushroom", CLOUD_PARTICLES_NUMBER, ANIMATION_TIME, 1.05, true}) {}
};

class MushroomBlastSpores : public MushroomBlast {
public:
    static constexpr int CLOUD_PARTICLES_NUMBER = 3;
    static constexpr double ANIMATION_TIME = 0.8;
    MushroomBlastSpores() : MushroomBlast({"mushroom/cloudOfSpores", CLOUD_PARTICLES_NUMBER, ANIMATION_TIME, 0.4, false}) {}
};

} // namespace hollyfen
