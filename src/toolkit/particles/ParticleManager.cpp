#include "toolkit/particles/ParticleManager.h"

#include "base/log/Log.h"
#include "toolkit/Root3d.h"
#include "toolkit/particles/ParticleID.h"
#include "toolkit/particles/ParticlePack.h"
#include "toolkit/particles/ParticlesPreset.h"

#include <cmath>

namespace hollyfen {
namespace {

using ParticlePackPtr = std::unique_ptr<ParticlePack>;

struct ParticleEngine {
    rt::Weak<rt::DisplayObject> root;          // sends the FRAME events
    rt::EventDispatcher::Id frameListener = 0; // id of the FRAME listener, which exists only while effects are running
    std::vector<ParticlePackPtr> activeParticlePacks, unusedParticlePacks;
    // The pictures of all particles, in the order of ParticleID. They are loaded when the first effect starts.
    std::vector<rt::TexturePtr> textures;

    const rt::TexturePtr& particleTexture(int id) {
        if (textures.empty())
            for (int i = 1; i <= ParticleID::TYPES_TOTAL; ++i) textures.push_back(ParticleID::linkImage(i));
        return textures[std::size_t(id - 1)];
    }
    ParticlePackPtr reuseOrCreatePack() {
        if (unusedParticlePacks.empty()) return std::make_unique<ParticlePack>();
        ParticlePackPtr pack = std::move(unusedParticlePacks.back());
        unusedParticlePacks.pop_back();
        return pack;
    }
    void recycle(ParticlePackPtr pack) {
        pack->resetForReuse();
        unusedParticlePacks.push_back(std::move(pack));
    }
};

ParticleEngine& particleEngine() {
    static ParticleEngine engine;
    return engine;
}

} // namespace

// Sets the root, the object whose FRAME events move the particles. Called before the first effect starts. By default, this is the
// root of the game's display tree.
void ParticleManager::init(rt::DisplayObject* root) {
    if (!root) root = Root3d::instance;
    ParticleEngine& state = particleEngine();
    if (root == state.root.get()) return; // nothing has changed

    // The game only listens to the root while effects are running. In this case, listen to the new root from now on.
    const bool areEffectsRunning = !state.activeParticlePacks.empty();
    if (areEffectsRunning && state.root) state.root->off(state.frameListener);
    if (areEffectsRunning && root)
        state.frameListener = root->on(rt::DisplayObject::FRAME, rt::permanentCallbackOwner(), onFrame);

    state.root = root;
}

// Starts a short effect of many small pictures (particles), for example when a piece is destroyed. `key`: the name of the
// effect's preset, which describes the particles. `x`, `y`: the place in `container`. `rotation`: the angle of the particles in
// radians; 0: the preset decides.
void ParticleManager::createParticles(rt::Sprite& container, std::string_view key, double x, double y, double rotation) {
    if (isPaused) return;

    // The root sends the events that move the particles. Without a root, there are no effects.
    if (!particleEngine().root) init(); // looks for the root
    if (!particleEngine().root) return;

    const ParticlesPreset* const preset = ParticlesPreset::find(key);
    if (!preset) {
        Log::e("[ParticleManager] createParticles :: no preset named", key);
        return;
    }

    // A pack contains all particles of one effect. Take an unused pack, fill it with new particles, and show it.
    ParticlePackPtr pack = particleEngine().reuseOrCreatePack();
    pack->setParam(*preset, particleEngine().particleTexture(preset->particlesType), {std::trunc(x), std::trunc(y)}, rotation);
    container.add(pack->drawBatch().sharedPointer());

    // If this is the only effect, start to listen. onFrame() then moves the particles in each game step.
    if (particleEngine().activeParticlePacks.empty())
        particleEngine().frameListener =
            particleEngine().root->on(rt::DisplayObject::FRAME, rt::permanentCallbackOwner(), onFrame);
    particleEngine().activeParticlePacks.push_back(std::move(pack));
}

// Called in each game step while effects are running. Moves all particles. A pack contains the particles of one effect.
void ParticleManager::onFrame() {
    if (isPaused) return;

    // Move the particles of each effect. If an effect has ended, keep its pack for a later effect.
    std::vector<ParticlePackPtr>& packs = particleEngine().activeParticlePacks;
    for (ParticlePackPtr& pack : packs) {
        const bool hasEnded = !pack->doFrame();
        if (hasEnded) particleEngine().recycle(std::move(pack)); // leaves a null pointer in `packs`
    }
    std::erase(packs, nullptr);

    // If no effect is left, stop listening. createParticles() adds the listener again.
    if (packs.empty()) particleEngine().root->off(particleEngine().frameListener);
}

} // namespace hollyfen
