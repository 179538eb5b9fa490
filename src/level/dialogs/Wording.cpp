#include "level/dialogs/Wording.h"

#include "app/Main.h"
#include "base/lang/Translit.h"
#include "social/SocApiUser.h"

namespace hollyfen {

const char* byGender(const char* man, const char* woman) {
    return !Main::player.socData || Main::player.socData->isMale() ? man : woman;
}

std::string playersFirstName() {
    return Main::player.socData ? Translit::convertFromRu(Main::player.socData->first_name) : std::string();
}

} // namespace hollyfen
