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
    rt::Weak<rt::DisplayObject> root;
    rt::Dispatcher::Id frames = 0; // id of the FRAME listener, which exists only while effects are running
    std::vector<PackPtr> live, free;
    // The pictures of all particles, in the order of ParticleID. They are loaded when the first effect starts. If the game
    // creates a new display tree with another root, they are loaded again.
    std::vector<rt::TexturePtr> stamps;

    const rt::TexturePtr& stamp(int id) {
        if (stamps.empty())
            for (int i = 1; i <= ParticleID::TYPES_TOTAL; ++i) stamps.push_back(ParticleID::linkImage(i));
        return stamps[std::size_t(id - 1)];
    }
    PackPtr factory() {
        if (free.empty()) return std::make_unique<ParticlePack>();
        PackPtr pack = std::move(free.back());
        free.pop_back();
        return pack;
    }
    void recycle(PackPtr pack) {
        pack->utilization();
        free.push_back(std::move(pack));
    }
};

Engine& engine() {
    static Engine engine;
    return engine;
}

} // namespace

void ParticleManager::init(rt::DisplayObject* root) {
    if (!root) root = Root3d::instance;
    Engine& all = engine();
    if (root == all.root.get()) return;
    if (all.root) all.root->off(all.frames);
    all.root = root;
    all.stamps.clear();
    if (root && !all.live.empty()) all.frames = root->on(rt::DisplayObject::FRAME, rt::forever(), onFrame);
}

void ParticleManager::createParticles(rt::Sprite& container, std::string_view key, double x, double y, double rotation) {
    if (pause) return;
    if (!engine().root) init();
    if (!engine().root) return;
    const ParticlesPreset* const preset = ParticlesPreset::find(key);
    if (!preset) {
        Log::e("[ParticleManager] createParticles :: no preset named", key);
        return;
    }
    PackPtr pack = engine().factory();
    pack->setParam(*preset, engine().stamp(preset->particlesType), {std::trunc(x), std::trunc(y)}, rotation);
    container.add(pack->drawBatch().shared());
    if (engine().live.empty()) engine().frames = engine().root->on(rt::DisplayObject::FRAME, rt::forever(), onFrame);
    engine().live.push_back(std::move(pack));
}

void ParticleManager::onFrame() {
    if (pause) return;
    std::vector<PackPtr>& live = engine().live;
    for (std::size_t i = 0; i < live.size(); ++i)
        if (!live[i]->doFrame()) engine().recycle(std::move(live[i]));
    std::erase(live, nullptr);
    if (live.empty()) engine().root->off(engine().frames);
}

} // namespace hollyfen
