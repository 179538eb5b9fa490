#include "social/FriendData.h"

#include "base/lang/Translit.h"
#include "social/SocApiUser.h"

namespace hollyfen {

FriendData::FriendData(const SocApiUser& user)
    : firstName(Translit::convertFromRu(user.first_name)), secondName(Translit::convertFromRu(user.last_name)),
      network_id(user.network_id), photoUrl(user.photo), score(user.score), online(user.online), vip(user.vip),
      isStuckOnLevel(user.isStuckOnLevel) {}

} // namespace hollyfen
