#pragma once

#include "runtime/display/Picture.h"
#include "runtime/display/Sprite.h"

namespace hollyfen {

// A vine that grows to the right over a line of cells, then draws back and disposes itself. For another direction, rotate the
// vine.
class Vine : public rt::Sprite {
public:
    // Sent when the vine has reached its full length. The derived class RayLBomb does not send this event.
    static constexpr const char* COMPLETE = "complete";

    explicit Vine(int cells) : lengthInCells_(cells) {}
    virtual void spread(); // starts the growth; set the position and the rotation first

protected:
    static rt::TexturePtr textureNamed(std::string_view name);
    // Adds the picture and stretches it over `cells` cells. Then the picture grows by one more cell while it fades.
    void growAndFade(const rt::PicturePtr& picture, int cells, double seconds, double fadeSeconds);

    const int lengthInCells_;

private:
    void addPictureAtStartSize(const rt::PicturePtr& picture);
    double throwLeaves();
};

} // namespace hollyfen
