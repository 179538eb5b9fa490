#include "social/AskFriendsManager.h"

#include "base/SharedManager.h"
#include "runtime/anim/Time.h"

#include <chrono>

namespace hollyfen {
namespace {

using rt::Value;

// The list of requests has no entries for levels above this number. Otherwise, a damaged level file with a huge level number
// would create a huge list.
constexpr int maxStoredLevel = 10'000;

// Returns the stored list of the player's requests to friends. The index is the level number. Changes to the returned list also
// change the stored list.
Value storedRequests() {
    Value cookies = SharedManager::getStoreData(SharedManager::KEY_COOKIES);
    if (!cookies["askFriendList"].isList()) cookies.set("askFriendList", Value::list());
    return cookies["askFriendList"];
}

int dayOfMonth() {
    using namespace std::chrono;
    const sys_seconds now{seconds(std::int64_t(rt::wallClock()) + rt::timeZoneMinutes() * 60)};
    return int(unsigned(year_month_day(floor<days>(now)).day()));
}

} // namespace

void AskFriendsManager::init() {
    dayOfMonth_ = dayOfMonth();
    Value list = storedRequests();
    for (Value& record : list.items()) {
        const bool wasAskedOnAnotherDay = record.isRecord() && record["day"].integer() != dayOfMonth_;
        if (wasAskedOnAnotherDay) record.set("canAsk", true);
    }
}

bool AskFriendsManager::canAskFriendOnLevel(int level) {
    constexpr bool canAskIfNothingIsStored = true;
    return storedRequests()[std::size_t(level)]["canAsk"].boolean(canAskIfNothingIsStored);
}

void AskFriendsManager::setCanAskFriend(int level, bool canAsk) {
    if (level < 0 || level > maxStoredLevel) return;
    Value list = storedRequests();
    if (list.size() <= std::size_t(level)) list.items().resize(std::size_t(level) + 1, nullptr);
    list.items()[std::size_t(level)] = Value::record({{"day", dayOfMonth_}, {"canAsk", canAsk}});
}

} // namespace hollyfen
