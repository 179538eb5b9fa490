#include "quests/views/QuestConditionViews.h"

#include "base/lang/LangManager.h"
#include "base/lang/TextKey.h"
#include "quests/QuestConditionItem.h"
#include "quests/views/QuestPictures.h"
#include "runtime/data/Utf8.h"
#include "runtime/display/Text.h"

#include <algorithm>

namespace hollyfen {
namespace {

constexpr std::size_t maxLineLength = 30; // in characters; a longer title gets two lines
// Width and font size of the progress text on a condition's picture, for example "3/10". With larger values, the texts of
// neighbouring pictures would overlap.
constexpr double progressTextWidth = 160, progressFontSize = 48;

// Returns the name of the condition's item in the plural form for `requiredProgress`.
std::string itemNameOf(const QuestConditionItem& condition) {
    if (condition.item_id <= 0) return {};
    const std::string &type = condition.type, item = "_" + std::to_string(condition.item_id);
    const std::string keyForOne = type + item, keyForTwo = type + "2" + item, keyForFive = type + "5" + item;
    return LangManager::getForms(condition.requiredProgress, {keyForOne, keyForTwo, keyForFive});
}

} // namespace

std::string QuestConditionViewBase::captionOf(const QuestConditionItem& condition) {
    const std::string key =
        condition.descriptionKey.empty() ? "quest_condition_"_text + condition.type : condition.descriptionKey;
    return LangManager::getText(key, condition.requiredProgress, itemNameOf(condition));
}

void QuestConditionViewBase::onCreated() {
    Container::onCreated();
    condition_->on(QuestConditionItem::CHANGE, this, &QuestConditionViewBase::showProgress);
    showProgress();
}

void QuestConditionViewBase::showProgress() {
    const int required = condition_->requiredProgress, shownProgress = std::min(condition_->progress(), required);
    setTextOf("count", std::to_string(shownProgress) + "/" + std::to_string(required));
}

// Called when this row of a quest's window was created. Writes into the row what the player has to do, for example "Raise 30
// butterflies".
void QuestConditionItemView::onCreated() {
    QuestConditionViewBase::onCreated(); // shows the player's progress, for example "3/10"
    const std::string caption = captionOf(*condition_);
    rt::Text& title = getChild<rt::Text>("title");

    // A long text needs two lines. Make room for the second line above the first.
    const bool needsTwoLines = rt::utf8::length(caption) > maxLineLength;
    if (needsTwoLines) {
        title.setY(title.y() - title.boxHeight());
        title.setBoxSize(title.boxWidth(), 2 * title.boxHeight());
    }
    title.setText(caption);
}

// Called when this part of a quest's window was created. Shows a picture of what the player has to collect or use, and the
// player's progress, for example "3/10".
void QuestConditionVegetablesView::onCreated() {
    QuestConditionViewBase::onCreated(); // writes the progress into the text "count"
    for (const char* const unused : {"ready", "curr_count"}) getChild(unused).setVisible(false);

    // Centre the progress text horizontally on the picture.
    rt::Sprite& holder = getChild<rt::Sprite>("icon"); // the place of the picture
    rt::Text& count = getChild<rt::Text>("count");
    rt::TextFormat format = count.format();
    format.align = rt::Align::Center;
    format.size = progressFontSize;
    count.setFormat(format);
    count.setX(holder.bounds().centre().x - progressTextWidth / 2);
    count.setBoxSize(progressTextWidth, count.boxHeight());

    // Add the picture.
    holder.add(QuestPictures::createConditionPicture(*condition_, holder.localBounds().width));
}

} // namespace hollyfen
