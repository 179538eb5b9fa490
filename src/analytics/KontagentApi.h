#pragma once

#include "runtime/data/Owner.h"
#include "runtime/data/Value.h"

#include <functional>
#include <string>
#include <vector>

namespace hollyfen {

// Speaks to the collector of events: one request a message, without a queue or a second try. Without a key or an address nothing
// is sent. `options` is a record that may hold `subtype1` to `subtype3` and `data`, and what a function names.
class KontagentApi : public rt::Owner {
public:
    using Text = const std::string&;
    using Options = const rt::Value&;
    using Done = std::function<void()>; // the collector has answered

    KontagentApi(std::string key, std::string collector, std::string appStart);

    void trackEvent(Text userId, Text name, Options options = {}, Done done = {}); // `value`, `level`
    void trackPrf(const rt::Value& parameters);
    void trackPageRequest(Text userId); // twice a run at most
    void trackApplicationAdded(Text userId, Options options = {},
                               Done done = {}); // `uniqueTrackingTag`, `shortUniqueTrackingTag`
    void trackApplicationRemoved(Text userId, Options options = {});
    void trackUserInformation(Text userId, Options options);         // `birthYear`, `gender`, `country`, `friendCount`
    void trackRevenue(Text userId, int value, Options options = {}); // `type`
    void trackGoalCount(Text userId, Options options);               // `goalCount1` to `goalCount4`
    void trackRMK(Text userId, Text rewardId, Text rewardDesc, int level = 0, int days = 0, Text n = {}, Text slice = {});

    // What a player sends to others, and who comes by it. A tag ties the two together; `recipients` are joined by commas.
    void trackInviteSent(Text senderId, Text recipients, Text tag, Options options = {});
    void trackInviteResponse(Text tag, Text recipientId, Options options = {});
    void trackNotificationSent(Text senderId, Text recipients, Text tag, Options options = {});
    void trackNotificationResponse(Text tag, Text recipientId, Options options = {});
    void trackNotificationEmailSent(Text senderId, Text recipients, Text tag, Options options = {});
    void trackNotificationEmailResponse(Text tag, Text recipientId, Options options = {});
    void trackStreamPost(Text userId, Text tag, Text type, Options options = {});
    void trackStreamPostResponse(Text tag, Text recipientId, Text type, Options options = {},
                                 Done done = {}); // `recipientUserId`
    void trackThirdPartyCommClick(Text type, Text shortTag, Options options = {});
    static std::string genUniqueTrackingTag();
    static std::string genShortUniqueTrackingTag();

    struct Attachment {
        std::string field, fileName, type, data;
    };
    void trackError(const rt::Value& parameters, const std::vector<Attachment>& attachments = {});
    void trackAppStart(rt::Value record, Done done = {});         // needs no key; adds `sid` to the record
    static std::string withoutSecrets(const rt::Value& appStart); // for the log

private:
    bool isOn() const { return !key_.empty() && !collector_.empty(); }
    std::string addressOf(const char* kind) const { return collector_ + key_ + "/" + kind + "/"; }
    void sendMessage(const char* kind, rt::Value parameters, Done done = {});
    void get(const std::string& address, const rt::Value& fields, Done done);
    const std::string& runId();

    const std::string key_, collector_, appStart_;
    std::string runId_;
    std::string responseTag_, clickTag_; // tell the message of the installation what has brought the player
    bool introduced_ = false;            // the first message names the protocol
    int pageRequests_ = 0;
};

} // namespace hollyfen
