#pragma once

#include "toolkit/effects/SkelObject.h"

namespace hollyfen {

// Light that turns behind a won prize, for as long as it is shown.
class SkelRays : public SkelObject {
public:
    SkelRays() : SkelObject(figure) {}
    void fit(const rt::DisplayObject& target); // a sibling: the rays reach far beyond it on all sides

protected:
    rt::AtlasPtr textureAtlas() const override;
    void created() override;

private:
    static constexpr Figure figure{"SkelRays_SkeletonJSONData", "TB_FX_ANIM_BUSTER", nullptr};
};

} // namespace hollyfen
