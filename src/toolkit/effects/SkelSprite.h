#pragma once

#include "runtime/display/Sprite.h"
#include "runtime/skeleton/Armature.h"

#include <functional>

namespace hollyfen {

// An armature on the display, whose states can be played one after the other.
class SkelSprite : public rt::Sprite {
public:
    // `times`: -1 as often as the state says, 0 for ever. `complete` is called once, when the state has ended; it may free this
    // object or start the next state. A callback that still waits when another state begins without one answers the end of that.
    void playState(std::string_view state, std::function<void()> complete = {}, int times = -1);

protected:
    void setArmature(rt::ArmaturePtr armature); // the only child; none when its skeleton is missing
    const rt::ArmaturePtr& armature() const { return armature_; }
    // Frees what hangs on the bone and gives it `display`. Only a log line when there is no such bone.
    static void replacePicture(rt::Armature& armature, std::string_view bone, rt::DisplayPtr display);
    void dropCallback() { completeHandler_ = nullptr; }

private:
    void onComplete();

    rt::ArmaturePtr armature_;
    std::function<void()> completeHandler_;
};

} // namespace hollyfen
