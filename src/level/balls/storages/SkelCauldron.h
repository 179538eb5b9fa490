#pragma once

#include "toolkit/effects/SkelArmatureClip.h"

// Animated clips of the cauldron, its jug and the jug's glow. Their colour depends on the potion, see CauldronRecipe.
namespace hollyfen {

class SkelCauldronJugGlow : public SkelArmatureClip {
public:
    static constexpr const char* STATE_ANIM = "ANIM";

    using SkelArmatureClip::SkelArmatureClip;
    void setGlowColor(std::size_t color);
};

class SkelCauldronJug : public SkelArmatureClip {
public:
    static constexpr const char* STATE_IDLE = "IDLE";
    static constexpr const char* STATE_ACTION = "ACTION"; // the jug tips over
    static constexpr const char* STATE_REPEAT = "REPEAT"; // the jug pours the potion
    static constexpr const char* STATE_HIDE = "HIDE";

    using SkelArmatureClip::SkelArmatureClip;
    void setPotionType(std::string_view potion);
};

class SkelCauldron : public SkelArmatureClip {
public:
    static constexpr const char* STATE_INACTIVE = "INACTIVE";
    static constexpr const char* STATE_BOIL = "BOIL";
    static constexpr const char* STATE_READY = "READY";
    static constexpr const char* STATE_HIDE = "HIDE";

    using SkelArmatureClip::SkelArmatureClip;
    void setPotionType(std::string_view potion);
    void attachJug(std::shared_ptr<SkelCauldronJug> jug); // disposes the previous jug
    void detachJug();                                     // removes the jug without disposing it
};

} // namespace hollyfen
