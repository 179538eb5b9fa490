#pragma once

#include "runtime/anim/Easing.h"
#include "runtime/display/Touch.h"
#include "toolkit/containers/Container.h"

#include <optional>

namespace hollyfen {

class QuestIconStatusArrow;
class QuestItem;

// A quest's icon on the map, with an arrow while the quest is new or done. The first tap starts the quest, and each tap opens its
// window.
class QuestListItemView : public Container {
public:
    static std::shared_ptr<QuestListItemView> create(std::shared_ptr<QuestItem> quest);
    explicit QuestListItemView(std::shared_ptr<QuestItem> quest) : quest_(std::move(quest)) {}

    const QuestItem& quest() const { return *quest_; }
    double heightWithoutAnimation() const { return boundsWithoutAnimation_.height; }

protected:
    std::string parseUIClass() const override { return "QuestItemView"; }
    void onCreated() override;

private:
    void showQuestState();
    void onTouch(rt::TouchEvent& event);
    void onTap();
    void animateScale(double scale, rt::Ease ease);

    std::shared_ptr<QuestItem> quest_;
    std::shared_ptr<QuestIconStatusArrow> arrow_;
    rt::Rect boundsWithoutAnimation_;     // bounds of the picture while it is not animated
    std::optional<rt::Point> pressPoint_; // point on the stage where the current touch began; none: the icon is not touched
    bool isHovered_ = false;
};

} // namespace hollyfen
