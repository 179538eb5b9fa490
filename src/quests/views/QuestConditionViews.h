#pragma once

#include "toolkit/containers/Container.h"

namespace hollyfen {

class QuestConditionItem;

// Base class for views that show one condition in the quest's window, with the player's progress, for example "3/10".
class QuestConditionViewBase : public Container {
public:
    // Returns the text that describes the condition, for example "Raise 30 butterflies".
    static std::string captionOf(const QuestConditionItem& condition);

    explicit QuestConditionViewBase(std::shared_ptr<QuestConditionItem> condition) : condition_(std::move(condition)) {}
    void showProgress();

protected:
    void onCreated() override;

    std::shared_ptr<QuestConditionItem> condition_;
};

// Shows the condition as a line of text.
class QuestConditionItemView : public QuestConditionViewBase {
public:
    using QuestConditionViewBase::QuestConditionViewBase;

protected:
    std::string parseUIClass() const override { return "QuestConditionView"; }
    void onCreated() override;
};

// Shows the condition as a picture of the item to collect or use.
class QuestConditionVegetablesView : public QuestConditionViewBase {
public:
    using QuestConditionViewBase::QuestConditionViewBase;

protected:
    std::string parseUIClass() const override { return "QuestConditionMobile"; }
    void onCreated() override;
};

} // namespace hollyfen
