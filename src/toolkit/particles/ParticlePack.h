#pragma once

#include "runtime/display/Picture.h"

#include <vector>

namespace hollyfen {

struct ParticlesPreset;

// One particle. All speeds and accelerations are given per game step.
struct ParticleState {
    double x, y, rotation, scale; // x, y: the particle's centre
    rt::Point speedVector, accelerationVector;
    double fallAcceleration; // added to the downward speed in each game step
    double rotationAngleSpeed;
    double sizeChangeSpeed;

    void doFrame(bool shrinksBack);
};

// The particles of one effect. They have the same picture, lifetime and alpha value, and are drawn in one draw call.
class ParticlePack {
public:
    ParticlePack();
    void setParam(const ParticlesPreset& preset, rt::TexturePtr image, rt::Point at, double rotation);
    bool doFrame();       // returns false if the effect has ended
    void resetForReuse(); // prepares this object for the next effect

    rt::QuadBatch& drawBatch() const { return *drawBatch_; }

private:
    ParticleState createParticle(const ParticlesPreset& preset, rt::Point at, double rotation) const;
    void draw();

    std::shared_ptr<rt::QuadBatch> drawBatch_; // is also disposed if the effect's container is disposed
    rt::TexturePtr image_;
    std::vector<ParticleState> particles_;
    double alpha_ = 1, transparencyChangeSpeed_ = 0;
    int lifeTimeFrames_ = 1, frameCounter_ = 0;
    bool isSizeCycled_ = false;
};

} // namespace hollyfen
