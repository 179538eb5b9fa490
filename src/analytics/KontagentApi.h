#pragma once

#include "runtime/data/Owner.h"
#include "runtime/data/Value.h"

#include <functional>
#include <string>
#include <vector>

namespace hollyfen {

// Sends messages to the event collector, a statistics service. Failed requests are not repeated.
// Most functions accept the options `subtype1` to `subtype3` and `data`. Further options are listed at each function.
class KontagentApi : public rt::Owner {
public:
    using Text = const std::string&;
    using Options = const rt::Value&;
    using AcceptedCallback = std::function<void()>; // called when the statistics service has accepted the message

    KontagentApi(std::string key, std::string collector, std::string appStart);

    void trackEvent(Text userId, Text name, Options options = {}, AcceptedCallback done = {}); // options: `value`, `level`
    void trackPrf(const rt::Value& parameters);
    void trackPageRequest(Text userId); // sends at most two messages per run
    // Options: `uniqueTrackingTag`, `shortUniqueTrackingTag`.
    void trackApplicationAdded(Text userId, Options options = {}, AcceptedCallback done = {});
    void trackApplicationRemoved(Text userId, Options options = {});
    // Options: `birthYear`, `gender`, `country`, `friendCount`.
    void trackUserInformation(Text userId, Options options);
    void trackRevenue(Text userId, int value, Options options = {}); // options: `type`
    void trackGoalCount(Text userId, Options options);               // options: `goalCount1` to `goalCount4`
    // Reports a reward that the player has got through a link. `n` and `slice` are unchanged parameters of this link.
    void trackRMK(Text userId, Text rewardId, Text rewardDesc, int level = 0, int days = 0, Text n = {}, Text slice = {});

    // The next functions report messages from the player to other people, and the responses of these people.
    // A message and its responses have the same `tag`. `recipients`: ids, separated by commas
    void trackInviteSent(Text senderId, Text recipients, Text tag, Options options = {});
    void trackInviteResponse(Text tag, Text recipientId, Options options = {});
    void trackNotificationSent(Text senderId, Text recipients, Text tag, Options options = {});
    void trackNotificationResponse(Text tag, Text recipientId, Options options = {});
    void trackNotificationEmailSent(Text senderId, Text recipients, Text tag, Options options = {});
    void trackNotificationEmailResponse(Text tag, Text recipientId, Options options = {});
    void trackStreamPost(Text userId, Text tag, Text type, Options options = {});
    // Options: `recipientUserId`.
    void trackStreamPostResponse(Text tag, Text recipientId, Text type, Options options = {}, AcceptedCallback done = {});
    void trackThirdPartyCommClick(Text type, Text shortTag, Options options = {});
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
    std::string messageUrl(const char* kind) const { return collectorUrl_ + apiKey_ + "/" + kind + "/"; }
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
