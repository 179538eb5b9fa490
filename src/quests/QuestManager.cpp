#include "quests/QuestManager.h"

#include "base/log/Log.h"
#include "quests/CompleteCheckers.h"
#include "quests/QuestEvent.h"
#include "quests/QuestItem.h"
#include "quests/StartCheckers.h"
#include "quests/storage/QuestMobileLocalStorage.h"
#include "runtime/data/Guard.h"
#include "server/Connection.h"
#include "shop/BuySeedsPopup.h"
#include "social/PellSocApi.h"

#include <algorithm>

namespace hollyfen {
namespace {

using Storage = QuestMobileLocalStorage;
using MessageKey = Storage::MessageKey;

// Maximum number of rounds in checkQuestProgress(). Two rounds are usually enough, but a wrongly configured condition could cause
// an endless loop.
constexpr int maxCheckRounds = 4;

void addGold(int amount) {
    if (PellSocApi::isNO())
        Connection::addCoins(amount);
    else
        Connection::sendSeeds(amount, {}, PellSocApi::network());
}

// Ends the quest. Returns false if this was not stored, because another account's save has been opened since the quest was
// loaded. This account must neither pay for the quest nor get its reward.
bool completeAndStore(QuestItem& quest) {
    const int id = quest.quest_id; // setState() destroys the quest
    quest.setState(QuestItem::STATE_COMPLETE);
    return QuestManager::instance().isPassed(id);
}

} // namespace

QuestManager& QuestManager::instance() {
    if (!instance_) instance_.reset(new QuestManager);
    return *instance_;
}

void QuestManager::releaseInstance() {
    if (!instance_) return;
    instance_->destructLocalStorage();
    rt::releaseLater(std::exchange(instance_, nullptr));
}

void QuestManager::checkQuestsForLocalPush() {
    const QuestManager& quests = instance();
    isQuestNew |= quests.hasQuestState(QuestItem::STATE_NEW);
    isQuestDone |= quests.hasQuestState(QuestItem::STATE_DONE) || quests.hasQuestState(QuestItem::STATE_REWARD);
}

bool QuestManager::areQuestsEnabled(const char* call) {
    if (!Connection::IS_QUESTS_ENABLE) Log::add(std::string(call) + "() Quests disable!");
    return Connection::IS_QUESTS_ENABLE;
}

// -- skipping quests and paying rewards

// Called when the player wants to skip a quest for gold. The player gets no reward for this quest.
void QuestManager::buyQuest(int id) {
    // The player cannot skip a quest if they have already met all its conditions (STATE_DONE).
    const auto quest = instance().activeQuest(id);
    const bool canSkip = quest && quest->state() < QuestItem::STATE_DONE;
    if (!canSkip) return;

    // If the player has too little gold, open the window that sells gold.
    const int price = std::max(0, quest->skipPrice);
    if (!Connection::canAfford(price)) return BuySeedsPopup::instance().show();

    // End the quest, and take the gold. Both changes are saved at the same time.
    const Connection::SaveTransaction together;
    const bool isStored = completeAndStore(*quest); // false if the quest belongs to an account that the player has left
    if (isStored && price > 0) addGold(-price);
}

void QuestManager::payReward(QuestItem& quest) {
    if (quest.state() != QuestItem::STATE_REWARD) return;
    const int gold = quest.reward.count;
    const Connection::SaveTransaction together;    // saves the quest's new state and the reward at the same time
    const bool isStored = completeAndStore(quest); // false if the quest belongs to an account that the player has left
    if (isStored && gold > 0) addGold(gold);
}

// -- reading the quests from the storage

void QuestManager::setLocalStorage(std::shared_ptr<Storage> storage) {
    destructLocalStorage();
    if (!storage) return dispatch(NetworkEvent::QUEST);
    localStorage_ = std::move(storage);
    localStorage_->syncWithCurrentSave();
    localStorage_->on(Storage::CHANGE, this, &QuestManager::onStorageChange);
    init();
}

void QuestManager::destructLocalStorage() {
    if (!localStorage_) return;
    localStorage_->off(Storage::CHANGE, this);
    rt::releaseLater(std::exchange(localStorage_, nullptr));
    destroyQuests();
}

void QuestManager::init() {
    Log::i("[Quest] init", PellSocApi::network());
    reloadQuests();
    initInActiveQuests();
    applyPendingProgress();
}

// Called when the stored quests may have changed. They are part of the player's save, which contains the progress of one account.
void QuestManager::onStorageChange(const rt::Event& event) {
    // The quests still come from the same save. Update them.
    const bool isAnotherSave = event.data[std::string_view(Storage::HAS_SWITCHED_SAVE)].boolean();
    if (!isAnotherSave) {
        reloadQuests();
        return;
    }

    // The player has changed to another account. Create all quests again, because the state of an existing quest cannot go back.
    destroyQuests();
    init();
}

void QuestManager::destroyQuests() {
    justDeletedQuestId_ = -1;
    inActiveQuests_.clear();
    for (const auto& quest : std::exchange(activeQuests_, {})) quest->destroy();
}

// Called when the player's quests are loaded, and whenever the stored quests may have changed. Returns each active quest with its
// stored data. Creates the quests that do not exist as objects yet. The caller, reloadQuests(), then updates all active quests.
std::vector<QuestManager::StoredQuest> QuestManager::readActiveQuests() {
    std::vector<StoredQuest> storedQuests;
    const rt::Value records = localStorage_->activeQuests();
    for (const rt::Value& record : records.items()) {
        // Skip quests that have ended. `justDeletedQuestId_` is the id of the quest that has ended last. The storage may still
        // list this quest as active.
        const int id = record["quest_id"].integer();
        const bool hasJustEnded = id == justDeletedQuestId_;
        if (isPassed(id) || hasJustEnded) continue;

        // Use the existing object of this quest, or create it.
        std::shared_ptr<QuestItem> quest = activeQuest(id);
        if (!quest) {
            quest = createQuestWithListener(record);

            // Let the quest listen to its conditions, so that it notices when the player has met them. This call returns
            // immediately.
            quest->waitForComplete();
        }
        storedQuests.push_back({quest, record});
    }
    return storedQuests;
}

// Called when the player's quests are loaded, and whenever the stored quests may have changed. Updates the active quests from the
// storage.
void QuestManager::reloadQuests() {
    // Replace the list of active quests.
    const std::vector<StoredQuest> storedQuests = readActiveQuests(); // creates objects only for new quests
    const Quests previousQuests = std::exchange(activeQuests_, {});
    for (const StoredQuest& stored : storedQuests) activeQuests_.push_back(stored.quest);

    // Destroy the quests that are no longer active.
    for (const auto& quest : previousQuests) {
        const bool isStillActive = std::ranges::count(storedQuests, quest, &StoredQuest::quest) > 0;
        if (!isStillActive) quest->destroy();
    }

    // Update the state and the progress of each quest. This comes after the steps above, because a quest that changes here may
    // use the list of active quests.
    for (const auto& [quest, record] : storedQuests) {
        if (quest->isDestroyed()) continue; // a change of an earlier quest can end this quest
        quest->setData(record);
        quest->checkComplete(); // if all conditions are met, the state becomes STATE_DONE
    }

    // Some quests ask for something that the player may already have, such as a certain level. Update their progress too.
    checkQuestProgress();

    dispatch(NetworkEvent::QUEST); // updates the quests' icons on the map
}

// Some quests ask for something that the player may already have, such as a certain level or some gold. Updates the progress of
// these quests. Called whenever a quest may have changed.
void QuestManager::checkQuestProgress() {
    // checkAll() can change a quest, which calls this function again. This inner call only sets `mustCheckQuestsAgain_`. The loop
    // below then repeats checkAll().
    mustCheckQuestsAgain_ = true;
    if (isCheckingQuests_) return;

    isCheckingQuests_ = true;
    for (int round = 0; round < maxCheckRounds && mustCheckQuestsAgain_; ++round) {
        mustCheckQuestsAgain_ = false;
        rt::runGuarded("checking the quests", &CompleteCheckers::checkAll); // logs exceptions, so that the loop continues
    }
    isCheckingQuests_ = false;
}

// Called when the player's quests are loaded. Creates the inactive quests: quests that the player has not started yet. Each of
// them starts by itself when the player has met its start conditions.
void QuestManager::initInActiveQuests() {
    if (!areQuestsEnabled("initInActiveQuests") || !localStorage_) return;
    inActiveQuests_.clear();

    // Go through the descriptions of all quests in the game.
    for (const auto& [key, record] : localStorage_->questConfig().members()) {
        const int id = record["quest_id"].integer(-1);
        const bool isValid = id >= 0 && id <= LAST_QUEST_ID;
        if (!isValid) continue;

        // Skip quests that the player has already started or completed.
        const bool hasJustEnded = id == justDeletedQuestId_; // the save may not list this quest as passed yet
        if (isPassed(id) || activeQuest(id) || hasJustEnded) continue;

        // Create the quest. waitForStart() returns immediately. It lets the quest listen to its start conditions, so that the
        // quest starts as soon as the player has met all of them.
        const auto quest = inActiveQuests_.emplace_back(createQuestWithListener(record));
        quest->setState(QuestItem::STATE_INACTIVE);
        quest->waitForStart();
    }

    // The player may already meet the start conditions of a new quest. So tell all new quests which level the player has reached,
    // and which quests the player has completed. A quest that has waited only for this starts now, and becomes an active quest.
    StartCheckers::checkPlayerLvl();
    StartCheckers::checkCompletedQuests();
}

// -- state changes of a quest

std::shared_ptr<QuestItem> QuestManager::createQuestWithListener(const rt::Value& record) {
    const auto quest = QuestItem::create(record);
    quest->on(QuestEvent::QUEST_STATE_CHANGE, this, [this, &quest = *quest] { onStateChange(quest); });
    return quest;
}

// Called whenever the state of a quest has changed.
void QuestManager::onStateChange(QuestItem& quest) {
    if (quest.isDestroyed()) return;
    const int state = quest.state();

    // The player has met the start conditions, or the quest has ended.
    if (state == QuestItem::STATE_NEW) return startQuest(quest.shared_from_this());
    if (state == QuestItem::STATE_COMPLETE) return completeQuest(quest.shared_from_this());

    // Store the new state in the player's save. Only inactive quests are not stored.
    const bool isStored = std::ranges::count(QuestItem::updateStateList, state) > 0;
    if (isStored) saveQuestState(Storage::UPDATE, quest);

    // From now on, the quest counts progress. The player may already meet its conditions, for example have enough gold.
    if (state == QuestItem::STATE_ACTIVE) checkQuestProgress();
}

// Called when the player has met the start conditions of a quest. From now on, the player sees the quest's icon.
void QuestManager::startQuest(const std::shared_ptr<QuestItem>& quest) {
    // Remove the quest from the inactive quests. Do nothing if it was not one of them.
    const bool wasInactive = std::erase(inActiveQuests_, quest) > 0;
    if (!wasInactive) return;

    // Do not start the quest twice. The server may have reported that the player has started or completed it on another device.
    const bool hasStarted = isPassed(quest->quest_id) || activeQuest(quest->quest_id);
    if (hasStarted) return;

    // Start the quest, and store this in the player's save.
    activeQuests_.push_back(quest);
    quest->waitForComplete(); // only adds listeners, so that the quest notices when its conditions are met
    saveQuestState(Storage::START, *quest);
}

// Called when a quest has ended: the player has accepted the reward, or has skipped the quest for gold.
void QuestManager::completeQuest(const std::shared_ptr<QuestItem>& quest) {
    // Remove the quest from the active quests.
    const int id = quest->quest_id;
    justDeletedQuestId_ = id; // the game ignores the quest with this id while the save still contains it as active
    std::erase(activeQuests_, quest);

    // Store in the player's save that the quest is complete.
    saveQuestState(Storage::COMPLETE, *quest);

    // Destroy the quest. This also closes its window.
    quest->off(QuestEvent::QUEST_STATE_CHANGE, this);
    quest->destroy();

    // Some quests can only start when this quest is complete. Tell them, so that they can start now.
    trackStart(QuestEvent::QUEST_COMPLETE, /*value=*/1, /*itemId=*/id);
}

void QuestManager::saveQuestState(const char* action, const QuestItem& quest) {
    saveQuestChange(rt::Value::record(
        {{MessageKey::ACTION, action}, {MessageKey::QUEST_ID, quest.quest_id}, {MessageKey::STATE, quest.state()}}));
}

void QuestManager::saveQuestChange(const rt::Value& message) {
    Log::i("[Quest] send", message);
    if (localStorage_) localStorage_->saveProgress(message);
}

// -- queries

rt::Value QuestManager::passed_quests() const { return localStorage_ ? localStorage_->passedQuests() : rt::Value::list(); }

bool QuestManager::isPassed(int id) const { return passed_quests().indexOf(id) >= 0; }

std::shared_ptr<QuestItem> QuestManager::activeQuest(int id) const {
    const auto found = std::ranges::find(activeQuests_, id, &QuestItem::quest_id);
    return found == activeQuests_.end() ? nullptr : *found;
}

rt::Value QuestManager::getQuestConf(int id) const {
    const rt::Value record = localStorage_ ? localStorage_->configOf(id) : rt::Value();
    return record.isRecord() ? record : rt::Value::record();
}

bool QuestManager::hasQuestState(int state) const { return std::ranges::count(activeQuests_, state, &QuestItem::state) > 0; }

} // namespace hollyfen
