#pragma once

#include "toolkit/containers/Container.h"

namespace hollyfen {

struct QuestConditionsData;

// Shows one target of a level: the item and the number to collect.
class QuestCondition : public Container {
public:
    virtual void setData(const QuestConditionsData& data); // must be called only once

protected:
    std::string parseUIClass() const override { return "QuestConditionMobile"; }
};

// Shows one target of an ended level: the collected number, or that the target is met.
class QuestConditionCollected : public QuestCondition {
public:
    void setData(const QuestConditionsData& data) override;
};

} // namespace hollyfen
