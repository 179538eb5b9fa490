#pragma once

#include "toolkit/effects/AnimatedSprite.h"

namespace hollyfen {

// An animated figure with its own skeleton file. The animation ends when the figure is removed from the stage. If you add the
// same figure to the stage again, it does not move. So create a new figure.
class SkelObject : public AnimatedSprite {
public:
    static constexpr const char* SHOW = "SHOW";
    static constexpr const char* IDLE = "IDLE";
    static constexpr const char* ACTION = "ACTION";
    static constexpr const char* HIDE = "HIDE";
    static constexpr const char* ANIM = "ANIM";
    static constexpr const char* PAUSE = "PAUSE";

    static void init(); // called once when the game starts

    // Returns the picture of the bone `name`; null: none. The armature moves this picture even if you add it to another
    // container.
    rt::DisplayObject* getBone(std::string_view name) const;
    // Replaces the bone's picture and disposes the old picture.
    void setBonePicture(std::string_view boneName, rt::DisplayObjectPtr display);

protected:
    struct AnimationData {
        const char* skeleton; // resource name of the skeleton file
        const char* armature;
        const char* atlas; // null if the subclass overrides `textureAtlas`
        double scale = 1;
    };
    explicit SkelObject(const AnimationData& figure) : animationData_(figure) {}
    // Loads a skeleton file in advance, so that the first figure appears without delay.
    static void preparseData(const char* skeleton);
    virtual rt::AtlasPtr textureAtlas() const;
    void onCreated() override;

private:
    const AnimationData& animationData_; // refers to a static constant of the subclass
};

} // namespace hollyfen
