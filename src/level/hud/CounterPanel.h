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

// Shows the targets of the running level in the four places of the HUD. On boss levels it also shows the boss.
class CounterPanel : public LevelTargets::View {
public:
    static constexpr double ELEMENT_SCALE = 0.4;
    static constexpr double ELEMENT_SIZE = 71 * ELEMENT_SCALE;

    static inline CounterPanel* instance = nullptr; // the panel of the running level

    struct Counter {
        rt::Sprite* image = nullptr;       // the icon with its auras
        rt::BitmapText* label = nullptr;   // null on boss levels
        CheckmarkCounter* check = nullptr; // visible when the target is met; null on boss levels
        std::shared_ptr<CollectHitAnimation> splash;
    };

    CounterPanel();
    ~CounterPanel() override;
    CounterPanel(const CounterPanel&) = delete;
    void createCounterPanel(const std::vector<rt::Sprite*>& places = {}, rt::Sprite* bossStand = nullptr);
    void destructor();

    std::unique_ptr<BossPanel> bossPanel;
    rt::SpritePtr checkmarksContainer; // lies above the places

    const Counter* counterOf(const std::string& key) const; // null if the target has no place
    void placeCheckmarks();                                 // call it after the places have moved

    rt::Point getCounterPosition(const std::string& key) const override;
    void showCount(const RequiredItemVO& item) override;

private:
    void showTarget(const RequiredItemVO& item, rt::Sprite& place);
    void finish(const Counter& counter);
    void placeCheckmark(const Counter& counter);

    std::vector<rt::Sprite*> places_;
    std::map<std::string, Counter> counters_; // by the target's key
};

} // namespace hollyfen
