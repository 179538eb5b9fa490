#include "social/networks/WebSocialNetwork.h"

#include "base/log/Log.h"
#include "runtime/net/ParsedUrl.h"
#include "social/FriendsLoader.h"

namespace hollyfen {

using rt::Value;

// Asks the social network for a list. The list contains the ids of the player's friends, or the profiles of users. Calls `onList`
// when the list has arrived. If the request fails, `onList` gets an empty list.
void WebSocialNetwork::loadList(const ListRequest& request, std::function<void(const Value&)> onList) {
    callApi(request.method, request.parameters, [request, onList, adapter = weakRef()](const ApiAnswer& answer) {
        // The list is either a member of the answer or the whole answer.
        const Value list = request.listField ? answer.value[std::string_view(request.listField)] : answer.value;
        const bool isGood = answer.kind == ApiAnswer::Good && list.isList();
        if (!isGood) Log::w("[WebNetwork]", request.method, ":: error", answer.errorText());
        if (!adapter) return; // this WebSocialNetwork was destroyed before the answer came, and `onList` would still use it

        // If the social network has not even sent an error code, the failure may be temporary, for example a lost connection.
        // Friends may be missing then, so the game loads all friends again later.
        const bool mayBeTemporary = !isGood && answer.errorCode() == 0;
        if (mayBeTemporary) FriendsLoader::isIncomplete = true;

        onList(isGood ? list : Value::list());
    });
}

void WebSocialNetwork::getFriends(const ListRequest& request, std::size_t maxCount, UsersCallback callback) {
    loadList(request, [this, maxCount, callback](const Value& list) {
        UserIds ids;
        for (const Value& id : list.items())
            if (ids.size() < maxCount && !id.text().empty()) ids.push_back(id.text());
        getProfiles(ids, callback);
    });
}

// Loads the profiles of the users with these ids from the social network, for example of the player's friends. `callback` gets
// the users, or an empty list after a failure.
void WebSocialNetwork::getProfiles(const UserIds& ids, UsersCallback callback) {
    if (ids.empty()) return callback({});

    loadList(profilesRequest(commaSeparated(ids)), [this, callback](const Value& list) {
        // Create a user from each profile.
        SocApiUsers users;
        for (const Value& profile : list.items()) {
            if (profile["uid"].text().empty()) continue; // the profile is invalid
            SocApiUser& user = *users.emplace_back(std::make_shared<SocApiUser>());
            user.network_id = profile["uid"].text();
            user.setName(profile["first_name"].text(), profile["last_name"].text());
            readProfile(profile, user); // reads the photo and other data, whose names are different in each social network
        }
        callback(users);
    });
}

std::string WebSocialNetwork::tokenIfServerIsSecure(const std::string& server, const std::string& token) {
    return rt::ParsedUrl(server).isSecure() ? token : std::string();
}

} // namespace hollyfen
