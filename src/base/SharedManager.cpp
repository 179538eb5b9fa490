#include "base/SharedManager.h"

#include "base/BodyEvent.h"
#include "base/Dispatchers.h"
#include "base/GameUtils.h"
#include "base/StorageAlerts.h"
#include "base/log/Log.h"
#include "runtime/data/Json.h"
#include "runtime/data/Utf8.h"
#include "runtime/store/DataStores.h"

#include <map>
#include <set>

namespace hollyfen {
namespace {

std::set<std::string, std::less<>> openedDataStores;

// Login records contain tokens. Therefore they are saved with rt::secrets(), not in the normal stores.
struct Login {
    rt::Value record = rt::Value::record();
    std::string lastSavedJson; // the JSON text that was last saved
};
std::map<std::string, Login, std::less<>> logins;

bool isLoginData(std::string_view store) { return store == "_vkmconnect" || store == "_okmconnect"; }

// Returns the player's stored login for a social network. It is read from the disk only once. `store`: the name under which it is
// stored, for example "_vkmconnect"
rt::Value loginRecord(std::string_view store) {
    // Return the login if it is already in memory.
    const auto known = logins.find(store);
    if (known != logins.end()) return known->second.record;

    // Read the login from the secret storage. Keep its text, so that saveLogins() can find out later whether the login has
    // changed.
    Login login;
    login.lastSavedJson = rt::secrets().get(store);
    const auto savedRecord = rt::json::parse(login.lastSavedJson);
    if (savedRecord && savedRecord->isRecord()) login.record = *savedRecord;

    // Keep the login in memory for the next call.
    logins.emplace(store, login);
    return login.record;
}

// Called whenever the game saves its settings. Writes the logins for the social networks to the secret storage, but only those
// that have changed.
void saveLogins() {
    for (auto& [store, login] : logins) {
        const std::string text = login.record.empty() ? std::string() : rt::json::write(login.record);
        const bool hasChanged = text != login.lastSavedJson;
        if (!hasChanged) continue;
        rt::secrets().set(store, text);
        login.lastSavedJson = text;
    }
}

void clearDataStore(std::string_view store) {
    if (!isLoginData(store)) return rt::dataStores().clear(store);
    loginRecord(store).clear();
    saveLogins();
}

// Converts a number of bytes to a text for the log, for example 5000 to "4 Kb".
std::string sizeText(std::size_t bytes) {
    constexpr const char* units[] = {"bytes", "Kb", "MB", "GB"};
    std::size_t unit = 0;
    // Use the largest unit in which the number is at least 1. Decimals are cut off.
    while (bytes >= 1024 && unit + 1 < std::size(units)) {
        bytes /= 1024;
        ++unit;
    }
    return fmt::format("{} {}", bytes, units[unit]);
}

void logUnsavedDataStores() {
    for (const std::string& name : openedDataStores)
        if (!isLoginData(name))
            Log::add("[SharedManager] flushData :: ERROR PENDING", name, ", size =", sizeText(rt::dataStores().size(name)));
}

bool wasAlertShown = false; // true if an alert has already told the player that saving fails; prevents further alerts

// Called when the player has closed the alert about the full disk, probably after deleting some files.
void saveWithoutAlert() {
    SharedManager::flushData(); // if this fails, no alert follows, because `wasAlertShown` is still true
    wasAlertShown = false;      // but if the next attempt to save fails, the alert appears again
}

// Called if saving fails for the first time. Only the alert about the full disk can appear again before saving succeeds.
void showSavingFailedAlert() {
    wasAlertShown = true;
    switch (rt::dataStores().lastFlushError()) {
    case rt::DataStores::FlushError::FullDisk: return StorageAlerts::showDiskFull(GameUtils::STORAGE_RESERVE, saveWithoutAlert);
    case rt::DataStores::FlushError::ReadOnly: return StorageAlerts::showCannotSave();
    case rt::DataStores::FlushError::Locked: return StorageAlerts::showSaveLocked();
    }
}

} // namespace

void SharedManager::init() {
    static rt::CallbackOwner listener;
    Dispatchers::network().off(BodyEvent::SAVE_PROGRESS, &listener);
    Dispatchers::network().on(BodyEvent::SAVE_PROGRESS, &listener, flushData);
}

rt::Value SharedManager::getStoreData(std::string_view store) {
    openedDataStores.emplace(store);
    return isLoginData(store) ? loginRecord(store) : rt::dataStores().open(store);
}

rt::Value SharedManager::getSetting(std::string_view store, std::string_view key) { return getStoreData(store)[key]; }

void SharedManager::setSetting(std::string_view store, std::string_view key, rt::Value value) {
    getStoreData(store).set(key, std::move(value));
}

rt::Value SharedManager::getOrSetSettingByDefaultVal(std::string_view store, std::string_view key, rt::Value byDefault) {
    rt::Value data = getStoreData(store);
    if (data.has(key)) return data[key];
    if (!byDefault.exists()) return nullptr;
    data.set(key, byDefault);
    return byDefault;
}

bool SharedManager::hasData(std::string_view store, std::string_view key) { return getStoreData(store).has(key); }

// Deletes all values of a store, which is a group of settings with a name. The name "all" means all stores that the game has used
// since its start.
void SharedManager::clear(std::string_view store) {
    if (rt::utf8::lower(store) == "all") {
        for (const std::string& name : openedDataStores) clearDataStore(name);
    } else {
        // Add the store to `openedDataStores`, the list for "all". The game may write new values into this store later, and "all"
        // must then delete them too.
        getStoreData(store);
        clearDataStore(store);
    }
}

// Writes the player's settings and saves to the disk. Called after important changes, and when the game goes to the background.
// If this fails, the player sees an alert.
void SharedManager::flushData() {
    saveLogins(); // logins are secret, so they are stored separately
    const bool isSaved = rt::dataStores().flush();
    if (isSaved) {
        wasAlertShown = false; // if saving fails later, the player sees a new alert
        return;
    }

    // Saving has failed, for example because the disk is full. The changes stay in memory until the next call.
    logUnsavedDataStores();
    if (!wasAlertShown) showSavingFailedAlert(); // only once, not after each failed call
}

} // namespace hollyfen
