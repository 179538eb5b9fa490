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

// Shows up to four targets of the level, and how many items the player has collected for each. On boss levels, also shows the
// boss.
class CounterPanel : public LevelTargets::View {
public:
    static constexpr double ELEMENT_SCALE = 0.4;
    static constexpr double ELEMENT_SIZE = 71 * ELEMENT_SCALE;

    static inline CounterPanel* instance = nullptr; // the panel of the running level

    struct Counter {
        rt::Sprite* image = nullptr;           // the icon of the target
        rt::BitmapText* label = nullptr;       // the text with the numbers, for example "3/10"; null on boss levels
        CheckmarkCounter* checkmark = nullptr; // visible when the target is met; null on boss levels
        std::shared_ptr<CollectHitAnimation> splash;
    };

    CounterPanel();
    ~CounterPanel() override;
    CounterPanel(const CounterPanel&) = delete;
    void createCounterPanel(const std::vector<rt::Sprite*>& places = {}, rt::Sprite* bossStand = nullptr);
    void removeCounters();

    std::unique_ptr<BossPanel> bossPanel;
    rt::SpritePtr checkmarksContainer; // contains the check marks; lies in front of the targets

    const Counter* counterOf(const std::string& key) const; // null if the target with this key is not displayed
    void placeCheckmarks();                                 // must be called after the targets have moved

    rt::Point getCounterPosition(const std::string& key) const override;
    void showCount(const RequiredItemVO& item) override;

private:
    void showTarget(const RequiredItemVO& item, rt::Sprite& place);
    void showCheckmark(const Counter& counter);
    void placeCheckmark(const Counter& counter);

    // Each sprite can show one target of the level, such as ten tomatoes to collect. Unused sprites are hidden.
    std::vector<rt::Sprite*> targetPlaces_;
    std::map<std::string, Counter> counters_; // maps the key of each target to its counter
};

} // namespace hollyfen
