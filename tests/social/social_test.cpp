#include "data/EmbeddedData.h"

#include "social/FriendsHelper.h"
#include "social/FriendsLoader.h"
#include "social/FriendsLock.h"
#include "social/FriendsManager.h"
#include "social/PellSocApi.h"

#include <functional>
#include <vector>

using namespace hollyfen;
using rt::Value;

namespace {

SocApiUserPtr user(const std::string& id) {
    const auto person = std::make_shared<SocApiUser>();
    person->network_id = id;
    return person;
}

// A social network that only responds when the test calls sendPendingAnswers().
class SlowNetwork : public SocApiNetwork {
public:
    void getAppUserInfo(UsersCallback callback) override { answerLater(callback, player); }
    void getAppFriends(UsersCallback callback) override { answerLater(callback, playingFriends); }
    void getAllFriends(UsersCallback callback) override { answerLater(callback, friendList); }
    void sendPendingAnswers() {
        while (!pendingAnswers_.empty()) std::exchange(pendingAnswers_, {}).front()();
    }
    SocApiUsers player, playingFriends, friendList;

private:
    void answerLater(const UsersCallback& callback, const SocApiUsers& users) {
        pendingAnswers_.push_back([callback, users] { callback(users); });
    }
    std::vector<std::function<void()>> pendingAnswers_;
};

class Friends : public EmbeddedData {
protected:
    static std::string ids(const SocApiUsers& users) {
        std::string text;
        for (const SocApiUserPtr& each : users) text += each->network_id;
        return text;
    }
    static FriendsManager& friendsManager() { return FriendsManager::instance(); }
    rt::CallbackOwner listener;
};

} // namespace

TEST_F(Friends, PlayerOfUnknownSocialNetworkIsGuest) {
    std::string told;
    PellSocApi::GLOBAL_DISPATCHER().on(NetworkEvent::INIT_OK, &listener, [&told] { told += "ready "; });
    EXPECT_EQ(PellSocApi::network_user_id(), "");
    for (const char* const network : {"no", "vk", "../x"}) {
        PellSocApi::init(Value::record({{"network", network}}), {&listener, [&told] { told += "called "; }});
        EXPECT_TRUE(PellSocApi::isNO() && PellSocApi::isApiNO());
    }
    EXPECT_EQ(told, "ready called ready called ready called ");
    EXPECT_EQ(PellSocApi::socApiUser()->nameSurname(), "Player Player");
    EXPECT_TRUE(friendsManager().allFriends().empty());
}

TEST_F(Friends, ChangingSocialNetworkStopsLoadingFriends) {
    const auto old = std::make_shared<SlowNetwork>();
    old->playingFriends = {user("a")};
    FriendsLoader loader(old);
    loader.load();
    // Stop the event API_READY, so that the game does not begin to load friends from the new social network.
    PellSocApi::GLOBAL_DISPATCHER().on(NetworkEvent::API_READY, &listener, [](rt::Event& ready) { ready.skipOtherListeners(); });
    PellSocApi::init(Value::record({{"network", "no"}}), {});
    old->sendPendingAnswers();
    EXPECT_EQ(ids(friendsManager().appFriends()), "");
}

TEST(RequestSignature, CoversExactlyTheSentParameters) {
    EXPECT_EQ(SocApiNetwork::textToSign(Value::record({{"uids", Value::list({"", "7"})}, {"absent", Value()}, {"act", true}})),
              "act=trueuids=,7");
}

TEST_F(Friends, ResponsesOfPreviousSocialNetworkAreIgnored) {
    const auto first = std::make_shared<SlowNetwork>(), second = std::make_shared<SlowNetwork>();
    first->player = {user("A")};
    first->playingFriends = {user("a")};
    second->friendList = {user("b"), user("c")}; // `player` stays empty, as if the profile could not be loaded
    second->playingFriends = {user("b")};
    FriendsLoader before(first), after(second);
    int loaded = 0;
    for (FriendsLoader* const loader : {&before, &after})
        loader->on(FriendsLoader::FRIENDS_LOADED, &listener, [&loaded] { ++loaded; });
    before.load();
    after.load();
    first->sendPendingAnswers();
    EXPECT_EQ(friendsManager().playerProfile, nullptr);
    second->sendPendingAnswers();
    first->sendPendingAnswers();
    EXPECT_EQ(loaded, 1);
    ASSERT_TRUE(friendsManager().playerProfile);
    EXPECT_EQ(ids(friendsManager().appFriends()), "b");
    EXPECT_EQ(ids(friendsManager().notInAppFriends()), "c");
    friendsManager().addAppFriend(user("c")); // this friend has started to play
    EXPECT_EQ(ids(friendsManager().notInAppFriends()), "");
    EXPECT_EQ(ids(friendsManager().allFriends()), "bc");
}

TEST_F(Friends, FriendsAbsentForThreeDaysGetHelpRequestsFirst) {
    friendsManager().reset();
    struct {
        const char* id;
        bool plays, online;
        int paying, daysAway;
    } constexpr people[] = {{"a", true, false, 0, 10}, {"b", false, false, 0, -1}, {"c", true, true, 0, 1},
                            {"d", true, true, 0, 3},   {"e", false, true, 0, -1},  {"f", true, true, 2, 4},
                            {"g", true, true, 1, 5},   {"h", true, false, 1, 3}};
    Value news = Value::list({Value::record({{"level", 3}}), "nonsense"}); // the first two records are invalid
    for (const auto& person : people) {
        friendsManager().addFriend(user(person.id), person.plays);
        friendsManager().allFriends().back()->online = person.online;
        if (person.plays)
            news.push(Value::record(
                {{"user_id", person.id}, {"level", "7"}, {"paying", person.paying}, {"last_days_visit", person.daysAway}}));
    }
    FriendsHelper::setLevelDataForAppFriendsBy(news);
    EXPECT_EQ(friendsManager().appFriends()[0]->level, 7);
    EXPECT_EQ(ids(FriendsHelper::getListFor3MovesRequests()), "fdehbga");

    FriendsLock::instance().setList(Value::list({Value::record({{"friend_id", 5}, {"request_id", "9"}}), Value::record()}));
    EXPECT_TRUE(FriendsLock::instance().isLocked("5", 9));
    EXPECT_EQ(ids(FriendsHelper::getNotLocked({user("5"), user("6")}, 9)), "6");
}

TEST_F(Friends, BirthYearIsReadFromAllDateFormats) {
    for (const auto& [date, year] :
         {std::pair{"03/25/1990", "1990"}, {"1990.3.25", "1990"}, {"25.3.1990", "1990"}, {"25.3", "9999"}, {"", "9999"}}) {
        SocApiUser person;
        person.birthDate = date;
        EXPECT_EQ(person.birthYear(), year) << date;
    }
}
