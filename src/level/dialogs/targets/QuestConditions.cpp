#include "level/dialogs/targets/QuestConditions.h"

#include "level/dialogs/targets/QuestCondition.h"

namespace hollyfen {

namespace {

// Shows the targets of a level side by side, in the middle of `holder`. `View` is the class that shows a single target.
template <class View>
QuestConditions& makeRow(const std::vector<QuestConditionsData>& list, rt::Sprite& holder) {
    // Add the targets from left to right.
    const auto row = rt::make<QuestConditions>();
    for (const QuestConditionsData& data : list) {
        const auto view = rt::make<View>();
        view->setData(data);
        view->setX(QuestConditions::SLOT_WIDTH * row->childCount()); // childCount() is the number of targets so far
        row->add(view);
    }

    // Centre the row.
    row->setX(int(holder.width()) / 2 - row->childCount() * QuestConditions::SLOT_WIDTH / 2);
    return *holder.add(row);
}

} // namespace

QuestConditions& QuestConditions::makeTargetConditions(const std::vector<QuestConditionsData>& list, rt::Sprite& holder) {
    return makeRow<QuestCondition>(list, holder);
}

QuestConditions& QuestConditions::makeResultsConditions(const std::vector<QuestConditionsData>& list, rt::Sprite& holder) {
    return makeRow<QuestConditionCollected>(list, holder);
}

} // namespace hollyfen
