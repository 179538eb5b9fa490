#pragma once

#include "toolkit/containers/Container.h"

namespace hollyfen {

struct QuestConditionsData;

// Shows one target of a level: its picture and the required number.
class QuestCondition : public Container {
public:
    virtual void setData(const QuestConditionsData& data); // call it only once

protected:
    std::string parseUIClass() const override { return "QuestConditionMobile"; }
};

// Shows one target after the level: how many items were collected, or that the target is met.
class QuestConditionCollected : public QuestCondition {
public:
    void setData(const QuestConditionsData& data) override;
};

} // namespace hollyfen
