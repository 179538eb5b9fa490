#pragma once

#include "toolkit/effects/SkelSprite.h"

namespace hollyfen {

// A figure with a skeleton of its own: it builds its armature, which moves from then on until it first leaves the stage. Shown
// again it stands still; make a new one instead.
class SkelObject : public SkelSprite {
public:
    static constexpr const char* SHOW = "SHOW";
    static constexpr const char* IDLE = "IDLE";
    static constexpr const char* ACTION = "ACTION";
    static constexpr const char* HIDE = "HIDE";
    static constexpr const char* ANIM = "ANIM";
    static constexpr const char* PAUSE = "PAUSE";

    static void init(); // once, before any of them is made

    // What hangs on a bone, or none. It may be moved to another container: the armature keeps moving it there.
    rt::DisplayObject* getBone(std::string_view name) const;
    void swap(std::string_view boneName, rt::DisplayPtr display); // frees what hung on the bone

protected:
    struct Figure {
        const char* skeleton; // resource
        const char* armature;
        const char* atlas; // none: see `textureAtlas`
        double scale = 1;
    };
    explicit SkelObject(const Figure& figure) : figure_(figure) {}
    static void preparseData(const char* skeleton); // so that the first figure need not read it
    virtual rt::AtlasPtr textureAtlas() const;
    void created() override;

private:
    const Figure& figure_; // the subclass's own, which is static
};

} // namespace hollyfen
