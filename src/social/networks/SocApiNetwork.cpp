#include "social/networks/SocApiNetwork.h"

#include "base/NetworkEvent.h"
#include "runtime/data/Digest.h"
#include "runtime/data/Utf8.h"
#include "social/PellSocApi.h"

#include <algorithm>

namespace hollyfen {
namespace {

std::string textOf(const rt::Value& value) {
    if (value.isBoolean()) return value.boolean() ? "true" : "false";
    if (!value.isList()) return value.text();
    std::string joined;
    for (const rt::Value& item : value.items()) joined += (joined.empty() ? "" : ",") + textOf(item);
    return joined;
}

} // namespace

void SocApiNetwork::start() { PellSocApi::GLOBAL_DISPATCHER().dispatch(NetworkEvent::API_READY); }

void SocApiNetwork::sigIt(rt::Value params) const {
    std::vector<std::string> pairs;
    for (const auto& [name, value] : params.members()) pairs.push_back(name + "=" + textOf(value));
    std::ranges::sort(pairs, rt::utf8::lessUtf16);
    std::string signedText;
    for (const std::string& pair : pairs) signedText += pair;
    params.set("sig", rt::md5(signedText + (PellSocApi::auth_key.empty() ? "null" : PellSocApi::auth_key)));
}

} // namespace hollyfen
