#pragma once

#include "runtime/display/Sprite.h"
#include "runtime/skeleton/Armature.h"

#include <functional>

namespace hollyfen {

// Shows an armature (an animated figure) and plays its animations, which are called states.
class AnimatedSprite : public rt::Sprite {
public:
    // Plays a state.
    // - `times`: how often the state is played; 0: for ever; -1: as often as the skeleton file says
    // - `complete`: called once, when the state has ended; may destroy this object or start the next state
    void playState(std::string_view state, std::function<void()> complete = {}, int times = -1);

protected:
    void setArmature(rt::ArmaturePtr armature); // `armature` is null if the skeleton is missing
    const rt::ArmaturePtr& armature() const { return armature_; }
    // Replaces the picture of the bone `bone` with `display` and disposes the old picture. If there is no such bone, only writes
    // a log line.
    static void replaceBonePicture(rt::Armature& armature, std::string_view bone, rt::DisplayObjectPtr display);
    void clearCompletionHandler() { completeHandler_ = nullptr; }

private:
    void onComplete();

    rt::ArmaturePtr armature_;
    std::function<void()> completeHandler_;
};

} // namespace hollyfen
