#pragma once

#include "runtime/data/Value.h"

#include <string>
#include <string_view>

namespace hollyfen {

// The game identifies a product by its name, for example "coins_pack_100". The store uses an id, for example
// "com.tk.tobrel2.coins_pack_100".
struct Product {
    static constexpr std::string_view STORE_PREFIX = "com.tk.tobrel2.";
    static constexpr std::string_view PACK_PREFIX = "coins_pack_", DAY_OFFER_PREFIX = "coins_pack_action_";
    static constexpr const char* WHEEL = "wheel";

    static std::string packName(const rt::Value& pack) { return std::string(PACK_PREFIX) + pack["id"].text(); }
    static std::string dayOfferName(const rt::Value& pack) { return std::string(DAY_OFFER_PREFIX) + pack["id"].text(); }
    static std::string idOf(const std::string& name) { return std::string(STORE_PREFIX) + name; }
    static std::string nameOf(const std::string& id) { return id.substr(id.rfind('.') + 1); }
};

} // namespace hollyfen
