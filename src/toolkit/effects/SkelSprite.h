#pragma once

#include "runtime/display/Sprite.h"
#include "runtime/skeleton/Armature.h"

#include <functional>

namespace hollyfen {

// Shows an armature and plays its states.
class SkelSprite : public rt::Sprite {
public:
    // `times`: how often the state is played; -1: as defined by the state, 0: for ever. `complete` is called once, when the state
    // has ended. It may destroy this object or start the next state. If another state is started without a callback before this
    // state has ended, `complete` is called at the end of the new state.
    void playState(std::string_view state, std::function<void()> complete = {}, int times = -1);

protected:
    void setArmature(rt::ArmaturePtr armature); // null if the skeleton is missing
    const rt::ArmaturePtr& armature() const { return armature_; }
    // Disposes the bone's current picture and replaces it with `display`. If there is no such bone, only a log line is written.
    static void replacePicture(rt::Armature& armature, std::string_view bone, rt::DisplayPtr display);
    void dropCallback() { completeHandler_ = nullptr; }

private:
    void onComplete();

    rt::ArmaturePtr armature_;
    std::function<void()> completeHandler_;
};

} // namespace hollyfen
