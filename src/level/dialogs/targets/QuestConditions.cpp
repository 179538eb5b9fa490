#include "level/dialogs/targets/QuestConditions.h"

#include "level/dialogs/targets/QuestCondition.h"

namespace hollyfen {

namespace {

template <class View>
QuestConditions& makeRow(const std::vector<QuestConditionsData>& list, rt::Sprite& holder) {
    const auto row = rt::make<QuestConditions>();
    for (const QuestConditionsData& data : list) {
        const auto view = rt::make<View>();
        view->setData(data);
        view->setX(QuestConditions::SLOT_WIDTH * row->childCount());
        row->add(view);
    }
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
