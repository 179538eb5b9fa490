#pragma once

#include "toolkit/containers/Container.h"

namespace hollyfen {

struct QuestConditionsData;

// One target: its picture and how many of it the level asks for.
class QuestCondition : public Container {
public:
    virtual void setData(const QuestConditionsData& data); // once

protected:
    std::string parseUIClass() const override { return "QuestConditionMobile"; }
};

// The same after the level: how many were collected, or that it is done.
class QuestConditionCollected : public QuestCondition {
public:
    void setData(const QuestConditionsData& data) override;
};

} // namespace hollyfen
