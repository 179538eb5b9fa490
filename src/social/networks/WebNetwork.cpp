#include "social/networks/WebNetwork.h"

#include "base/log/Log.h"
#include "runtime/net/ParsedUrl.h"
#include "social/FriendsLoader.h"

namespace hollyfen {

using rt::Value;

void WebNetwork::requestList(const ListRequest& question, std::function<void(const Value&)> answered) {
    callApi(question.method, question.parameters, [question, answered, adapter = ref()](const RestAnswer& answer) {
        const Value list = question.listField ? answer.value[std::string_view(question.listField)] : answer.value;
        const bool isGood = answer.kind == RestAnswer::Good && list.isList();
        if (!isGood) Log::w("[WebNetwork]", question.method, ":: error", answer.errorText());
        if (!adapter) return;
        FriendsLoader::isIncomplete |= !isGood && !answer.hasErrorCode();
        answered(isGood ? list : Value::list());
    });
}

void WebNetwork::getFriends(const ListRequest& question, std::size_t most, UsersCallback callback) {
    requestList(question, [this, most, callback](const Value& list) {
        Ids ids;
        for (const Value& id : list.items())
            if (ids.size() < most && !id.text().empty()) ids.push_back(id.text());
        getProfiles(ids, callback);
    });
}

void WebNetwork::getProfiles(const Ids& ids, UsersCallback callback) {
    if (ids.empty()) return callback({});
    requestList(profilesRequest(joined(ids)), [this, callback](const Value& list) {
        SocApiUsers users;
        for (const Value& profile : list.items()) {
            if (profile["uid"].text().empty()) continue;
            SocApiUser& user = *users.emplace_back(std::make_shared<SocApiUser>());
            user.network_id = profile["uid"].text();
            user.setName(profile["first_name"].text(), profile["last_name"].text());
            readProfile(profile, user);
        }
        callback(users);
    });
}

std::string WebNetwork::tokenIfSecure(const std::string& server, const std::string& token) {
    return rt::ParsedUrl(server).isSecure() ? token : std::string();
}

} // namespace hollyfen
