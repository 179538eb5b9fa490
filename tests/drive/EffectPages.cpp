#include "drive/Gallery.h"

#include "assets/Root3dAsset.h"
#include "base/Dim.h"
#include "level/boosters/SkelBuben.h"
#include "level/boosters/SkelBubenItem.h"
#include "level/boosters/SkelCat.h"
#include "level/boosters/SkelLocust.h"
#include "level/boosters/SkelWand.h"
#include "level/boosters/SkelWandEffect.h"
#include "map/SkelMapUser.h"
#include "runtime/anim/Clock.h"
#include "runtime/display/Picture.h"
#include "runtime/display/Text.h"
#include "toolkit/effects/MagicRays.h"
#include "toolkit/effects/SkelRays.h"
#include "toolkit/particles/ParticleManager.h"
#include "toolkit/particles/ParticlesPreset.h"

namespace drive {

using namespace hollyfen;

namespace {

void paintSoil(rt::Sprite& screen) { screen.add(rt::make<rt::Quad>(5000, 5000, 0x8b6744)); }

// Shows all particle effects side by side, and repeats each effect.
void showParticles(rt::Sprite& screen) {
    paintSoil(screen);
    constexpr double cell = 190;
    const int columns = std::max(1, int(Dim::guiRect.width / cell));
    int place = 0;
    for (const ParticlesPreset& preset : ParticlesPreset::all()) {
        const double x = (place % columns + 0.5) * cell, y = (place / columns + 0.5) * cell;
        ++place;
        const rt::TextFormat format{.font = "FontLat", .size = 15, .color = 0xfffbe6, .align = rt::Align::Center};
        const auto label = screen.add(rt::make<rt::Text>(cell, 24, std::string(preset.key), format));
        label->setFit(rt::TextFit::Shrink);
        label->setPosition(x - cell / 2, y + cell / 2 - 24);
        const auto spot = screen.add(rt::make<rt::Sprite>());
        spot->setPosition(x, y);
        const bool trail = preset.particlesCount == 1;
        rt::clock().everySeconds(trail ? 0.1 : 1.5, spot.get(),
                                 [spot = spot.get(), &preset] { ParticleManager::createParticles(*spot, preset.key); });
    }
}

void repeatStates(const std::shared_ptr<SkelObject>& figure, std::vector<const char*> states, std::size_t next = 0) {
    figure->playState(
        states[next],
        [figure = figure.get(), states, next] {
            repeatStates(figure->sharedPointer<SkelObject>(), states, (next + 1) % states.size());
        },
        1);
}

// Shows all animated figures of the boosters and the map. Each figure plays its animations one after the other.
void showFigures(rt::Sprite& screen) {
    paintSoil(screen);
    const auto put = [&](std::shared_ptr<SkelObject> figure, double x, double y, std::vector<const char*> states) {
        figure->setPosition(x, y);
        screen.add(figure);
        repeatStates(figure, std::move(states));
    };
    put(rt::make<SkelWand>(), 200, 300, {SkelObject::SHOW, SkelObject::IDLE, SkelObject::ACTION});
    put(rt::make<SkelWandEffect>(), 420, 300, {SkelObject::ACTION});
    put(rt::make<SkelBuben>(), 860, 260, {SkelObject::SHOW, SkelObject::ACTION, SkelObject::ACTION, SkelObject::HIDE});
    put(rt::make<SkelBubenItem>(), 600, 300, {SkelObject::ACTION});
    put(rt::make<SkelLocust>(), 420, 560, {SkelObject::SHOW, SkelObject::IDLE, SkelObject::ACTION});
    put(rt::make<SkelCat>(), 600, 1000, {SkelCat::CAT_JUMPIN});
    const auto marker = rt::make<SkelMapUser>();
    const rt::AtlasPtr icons = Root3dAsset::getAtlas(Root3dAsset::ATLAS_ICONS);
    const auto photo = rt::make<rt::Picture>(icons ? icons->find("defaultAvatar") : nullptr);
    photo->setWidth(60);
    photo->setHeight(60);
    photo->setPosition(-26, -25);
    marker->setBonePicture(SkelMapUser::AVATAR_BONE, photo);
    put(marker, 200, 800, {SkelObject::ACTION});
}

// Shows two effects: the rays of light behind a window, and the rays of light behind a prize.
void showRays(rt::Sprite& screen) {
    screen.add(rt::make<rt::Quad>(5000, 5000, 0x4a2a84));
    const auto magic = screen.add(rt::make<MagicRays>());
    magic->setPosition(Dim::guiRect.width / 2, Dim::guiRect.height * 0.35);
    magic->show();
    const auto rays = screen.add(rt::make<SkelRays>());
    const rt::AtlasPtr icons = Root3dAsset::getAtlas(Root3dAsset::ATLAS_ICONS);
    const auto prize = screen.add(rt::make<rt::Picture>(icons ? icons->find("gift_06") : nullptr));
    prize->setPosition(Dim::guiRect.width / 2 - 90, Dim::guiRect.height * 0.75 - 90);
    rays->fitAround(*prize);
}

constexpr GalleryPage pages[] = {
    {"particles", "all particle effects, repeated", showParticles},
    {"figures", "the animated figures of the boosters and the map", showFigures},
    {"rays", "the rays of light behind windows and prizes", showRays},
};

} // namespace

std::span<const GalleryPage> effectPages() { return pages; }

} // namespace drive
