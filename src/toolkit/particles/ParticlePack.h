#pragma once

#include "runtime/display/Picture.h"

#include <vector>

namespace hollyfen {

struct ParticlesPreset;

struct ParticleState {
    double x, y, rotation, scale; // of its centre
    rt::Point speedVector, accelerationVector;
    double fall;               // added to the downward speed
    double rotationAngleSpeed; // these four: in each frame
    double sizeChangeSpeed;

    void doFrame(bool shrinksBack);
};

// The particles of one emission: they share a picture, a life and an opacity, and are drawn in one call. Used again after its
// end.
class ParticlePack {
public:
    ParticlePack();
    void setParam(const ParticlesPreset& preset, rt::TexturePtr image, rt::Point at, double rotation);
    bool doFrame(); // false once its life is over
    void utilization();

    rt::Batch& drawBatch() const { return *drawBatch_; }

private:
    ParticleState start(const ParticlesPreset& preset, rt::Point at, double rotation) const;
    void draw();

    std::shared_ptr<rt::Batch> drawBatch_; // freed with its container; the pack holds what is left of it until its end
    rt::TexturePtr image_;
    std::vector<ParticleState> particles_;
    double alpha_ = 1, transparencyChangeSpeed_ = 0;
    int lifeTimeFrames_ = 1, frameCounter_ = 0;
    bool isSizeCycled_ = false;
};

} // namespace hollyfen
