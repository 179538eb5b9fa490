#pragma once

#include "toolkit/containers/Container.h"

namespace hollyfen {

class QuestConditionItem;

// A task in a quest's window. Its child "count" follows the condition.
class QuestConditionViewBase : public Container {
public:
    static std::string captionOf(const QuestConditionItem& condition); // "Raise 30 butterflies"

    explicit QuestConditionViewBase(std::shared_ptr<QuestConditionItem> condition) : condition_(std::move(condition)) {}
    void update();

protected:
    void created() override;

    std::shared_ptr<QuestConditionItem> condition_;
};

// As a line of text.
class QuestConditionItemView : public QuestConditionViewBase {
public:
    using QuestConditionViewBase::QuestConditionViewBase;

protected:
    std::string parseUIClass() const override { return "QuestConditionView"; }
    void created() override;
};

// As a picture of what is to be collected.
class QuestConditionVegetablesView : public QuestConditionViewBase {
public:
    using QuestConditionViewBase::QuestConditionViewBase;

protected:
    std::string parseUIClass() const override { return "QuestConditionMobile"; }
    void created() override;
};

} // namespace hollyfen
