#pragma once

#include "toolkit/effects/SkelSprite.h"

namespace hollyfen {

// An animated figure with its own skeleton file. It moves from its creation until it is removed from the stage. To show the
// figure again, create a new object, because the old object would not move any more.
class SkelObject : public SkelSprite {
public:
    static constexpr const char* SHOW = "SHOW";
    static constexpr const char* IDLE = "IDLE";
    static constexpr const char* ACTION = "ACTION";
    static constexpr const char* HIDE = "HIDE";
    static constexpr const char* ANIM = "ANIM";
    static constexpr const char* PAUSE = "PAUSE";

    static void init(); // called once, at the start of the game

    // Returns the bone's current picture; null: none. You can add the picture to another container: the armature continues to
    // move it there.
    rt::DisplayObject* getBone(std::string_view name) const;
    void swap(std::string_view boneName, rt::DisplayPtr display); // disposes the bone's previous picture

protected:
    struct Figure {
        const char* skeleton; // name of the resource
        const char* armature;
        const char* atlas; // null if the subclass overrides `textureAtlas`
        double scale = 1;
    };
    explicit SkelObject(const Figure& figure) : figure_(figure) {}
    static void preparseData(const char* skeleton); // loads the skeleton file early, so that creating the first figure is faster
    virtual rt::AtlasPtr textureAtlas() const;
    void created() override;

private:
    const Figure& figure_; // a static constant of the subclass
};

} // namespace hollyfen
