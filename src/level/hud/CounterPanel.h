#pragma once

#include "level/LevelTargets.h"
#include "runtime/display/Sprite.h"

#include <map>
#include <memory>
#include <vector>

namespace rt {
class BitmapText;
}

namespace hollyfen {

class BossPanel;
class CheckmarkCounter;
class CollectHitAnimation;

// Shows the targets of the running level in the HUD's places, of which there are four, or the boss who takes the hits.
class CounterPanel : public LevelTargets::View {
public:
    static constexpr double ELEMENT_SCALE = 0.4;
    static constexpr double ELEMENT_SIZE = 71 * ELEMENT_SCALE;

    static inline CounterPanel* instance = nullptr; // of the running level

    struct Counter {
        rt::Sprite* image = nullptr;       // the icon with its auras
        rt::BitmapText* label = nullptr;   // none on a boss level, as the next
        CheckmarkCounter* check = nullptr; // shown once the target is met
        std::shared_ptr<CollectHitAnimation> splash;
    };

    CounterPanel();
    ~CounterPanel() override;
    CounterPanel(const CounterPanel&) = delete;
    void createCounterPanel(const std::vector<rt::Sprite*>& places = {}, rt::Sprite* bossStand = nullptr);
    void destructor();

    std::unique_ptr<BossPanel> bossPanel;
    rt::SpritePtr checkmarksContainer; // above the places

    const Counter* counterOf(const std::string& key) const; // none for a target without a place
    void placeCheckmarks();                                 // beside their targets, which have moved

    rt::Point getCounterPosition(const std::string& key) const override;
    void showCount(const RequiredItemVO& item) override;

private:
    void showTarget(const RequiredItemVO& item, rt::Sprite& place);
    void finish(const Counter& counter);
    void placeCheckmark(const Counter& counter);

    std::vector<rt::Sprite*> places_;
    std::map<std::string, Counter> counters_; // by target
};

} // namespace hollyfen
