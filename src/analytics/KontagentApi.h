#pragma once

#include "runtime/data/CallbackOwner.h"
#include "runtime/data/Value.h"

#include <functional>
#include <string>
#include <vector>

namespace hollyfen {

// Sends messages to the event collector, a statistics service. Failed requests are not repeated.
// Most functions accept the options `subtype1` to `subtype3` and `data`. Further options are listed at each function.
class KontagentApi : public rt::CallbackOwner {
public:
    using StringRef = const std::string&;
    using Options = const rt::Value&;
    using AcceptedCallback = std::function<void()>; // called when the statistics service has accepted the message

    KontagentApi(std::string key, std::string collector, std::string appStart);

    // Options: `value`, `level`.
    void trackEvent(StringRef userId, StringRef name, Options options = {}, AcceptedCallback done = {});
    void trackPrf(const rt::Value& parameters);
    void trackPageRequest(StringRef userId); // sends at most two messages per run
    // Options: `uniqueTrackingTag`, `shortUniqueTrackingTag`.
    void trackApplicationAdded(StringRef userId, Options options = {}, AcceptedCallback done = {});
    void trackApplicationRemoved(StringRef userId, Options options = {});
    // Options: `birthYear`, `gender`, `country`, `friendCount`.
    void trackUserInformation(StringRef userId, Options options);
    void trackRevenue(StringRef userId, int value, Options options = {}); // options: `type`
    void trackGoalCount(StringRef userId, Options options);               // options: `goalCount1` to `goalCount4`
    // Reports a reward that the player has got through a link. `n` and `slice` are unchanged parameters of this link.
    void trackRMK(StringRef userId, StringRef rewardId, StringRef rewardDesc, int level = 0, int days = 0, StringRef n = {},
                  StringRef slice = {});

    // The next functions report messages from the player to other people, and the responses of these people.
    // A message and its responses have the same `tag`. `recipients`: ids, separated by commas
    void trackInviteSent(StringRef senderId, StringRef recipients, StringRef tag, Options options = {});
    void trackInviteResponse(StringRef tag, StringRef recipientId, Options options = {});
    void trackNotificationSent(StringRef senderId, StringRef recipients, StringRef tag, Options options = {});
    void trackNotificationResponse(StringRef tag, StringRef recipientId, Options options = {});
    void trackNotificationEmailSent(StringRef senderId, StringRef recipients, StringRef tag, Options options = {});
    void trackNotificationEmailResponse(StringRef tag, StringRef recipientId, Options options = {});
    void trackStreamPost(StringRef userId, StringRef tag, StringRef type, Options options = {});
    // Options: `recipientUserId`.
    void trackStreamPostResponse(StringRef tag, StringRef recipientId, StringRef type, Options options = {},
                                 AcceptedCallback done = {});
    void trackThirdPartyCommClick(StringRef type, StringRef shortTag, Options options = {});
    static std::string genUniqueTrackingTag();
    static std::string genShortUniqueTrackingTag();

    struct Attachment {
        std::string field, fileName, contentType, data;
    };
    void trackError(const rt::Value& parameters, const std::vector<Attachment>& attachments = {});
    // Reports the start of the game, even if the server settings contain no key for the statistics service. Adds the id of this
    // run to `record`.
    void trackAppStart(rt::Value record, AcceptedCallback done = {});
    // Returns the record for trackAppStart() as a text for the log, without the key and the push token.
    static std::string withoutSecrets(const rt::Value& appStart);

private:
    // Returns true if the server settings contain the key and the address of the statistics service.
    bool isOn() const { return !apiKey_.empty() && !collectorUrl_.empty(); }
    std::string statisticsUrl(const char* kind) const { return collectorUrl_ + apiKey_ + "/" + kind + "/"; }
    void sendMessage(const char* kind, rt::Value parameters, AcceptedCallback done = {});
    void sendGetRequest(const std::string& address, const rt::Value& fields, AcceptedCallback done);
    const std::string& runId();

    const std::string apiKey_, collectorUrl_, appStartUrl_;
    std::string runId_;
    // Tags of the message and of the advertisement that have brought the player to the game.
    std::string referringMessageTag_, referringAdTag_;
    bool hasSentMessage_ = false; // only the first message contains the version of the protocol
    int pageRequestCount_ = 0;
};

} // namespace hollyfen
