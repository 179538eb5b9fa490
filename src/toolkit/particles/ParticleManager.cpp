#include "toolkit/particles/ParticleManager.h"

#include "base/log/Log.h"
#include "toolkit/Root3d.h"
#include "toolkit/particles/ParticleID.h"
#include "toolkit/particles/ParticlePack.h"
#include "toolkit/particles/ParticlesPreset.h"

#include <cmath>

namespace hollyfen {
namespace {

using PackPtr = std::unique_ptr<ParticlePack>;

struct Engine {
    rt::Weak<rt::DisplayObject> root;     // sends the FRAME events
    rt::Dispatcher::Id frameListener = 0; // id of the FRAME listener, which exists only while effects are running
    std::vector<PackPtr> activePacks, unusedPacks;
    // The pictures of all particles, in the order of ParticleID. They are loaded when the first effect starts. If the game
    // creates a new display tree with another root, they are loaded again.
    std::vector<rt::TexturePtr> textures;

    const rt::TexturePtr& particleTexture(int id) {
        if (textures.empty())
            for (int i = 1; i <= ParticleID::TYPES_TOTAL; ++i) textures.push_back(ParticleID::linkImage(i));
        return textures[std::size_t(id - 1)];
    }
    PackPtr takePack() {
        if (unusedPacks.empty()) return std::make_unique<ParticlePack>();
        PackPtr pack = std::move(unusedPacks.back());
        unusedPacks.pop_back();
        return pack;
    }
    void recycle(PackPtr pack) {
        pack->resetForReuse();
        unusedPacks.push_back(std::move(pack));
    }
};

Engine& engine() {
    static Engine engine;
    return engine;
}

} // namespace

// `root`: sends the FRAME events that move the particles. Running effects continue with the new root.
void ParticleManager::init(rt::DisplayObject* root) {
    if (!root) root = Root3d::instance;
    Engine& state = engine();
    if (root == state.root.get()) return;
    if (state.root) state.root->off(state.frameListener);
    state.root = root;
    state.textures.clear();                                    // the next effect loads the pictures for the new display tree
    const bool areEffectsRunning = !state.activePacks.empty(); // if not, createParticles() adds the listener later
    if (root && areEffectsRunning) state.frameListener = root->on(rt::DisplayObject::FRAME, rt::permanentOwner(), onFrame);
}

void ParticleManager::createParticles(rt::Sprite& container, std::string_view key, double x, double y, double rotation) {
    if (isPaused) return;
    if (!engine().root) init();
    if (!engine().root) return;
    const ParticlesPreset* const preset = ParticlesPreset::find(key);
    if (!preset) {
        Log::e("[ParticleManager] createParticles :: no preset named", key);
        return;
    }
    PackPtr pack = engine().takePack();
    pack->setParam(*preset, engine().particleTexture(preset->particlesType), {std::trunc(x), std::trunc(y)}, rotation);
    container.add(pack->drawBatch().sharedPointer());
    if (engine().activePacks.empty())
        engine().frameListener = engine().root->on(rt::DisplayObject::FRAME, rt::permanentOwner(), onFrame);
    engine().activePacks.push_back(std::move(pack));
}

void ParticleManager::onFrame() {
    if (isPaused) return;
    std::vector<PackPtr>& packs = engine().activePacks;
    for (PackPtr& pack : packs) {
        const bool hasEnded = !pack->doFrame();
        if (hasEnded) engine().recycle(std::move(pack)); // leaves a null pointer in `packs`
    }
    std::erase(packs, nullptr);
    if (packs.empty()) engine().root->off(engine().frameListener);
}

} // namespace hollyfen
