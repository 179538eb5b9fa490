#pragma once

#include "toolkit/containers/Container.h"

namespace hollyfen {

struct QuestConditionsData;

// Shows one target of a level: a picture of the item, and how many of these items the player must collect.
class QuestCondition : public Container {
public:
    virtual void setData(const QuestConditionsData& data); // must be called only once

protected:
    std::string parseUIClass() const override { return "QuestConditionMobile"; }
};

// Shows one target of a level after the level has ended: how many items the player has collected, or that the target is met.
class QuestConditionCollected : public QuestCondition {
public:
    void setData(const QuestConditionsData& data) override;
};

} // namespace hollyfen
