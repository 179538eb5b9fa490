#include "shop/billing/Verification.h"

#include "base/log/Log.h"
#include "runtime/data/Json.h"
#include "runtime/net/Http.h"
#include "server/Connection.h"
#include "social/PellSocApi.h"

#include <regex>

namespace hollyfen {
namespace {

constexpr double timeout = 20'000; // milliseconds

bool isConfirmed(const rt::HttpResult& result, const PaidOrder& order) {
    const rt::Value answer = rt::json::parse(result.body).value_or(rt::Value());
    const std::string status = answer["status"].text();
    const bool isPaid = status == "ok" || status == "restored";
    const bool isSameOrder = answer["order_id"].text() == order.id && answer["product_id"].text() == order.productId;
    return result.ok && isPaid && isSameOrder;
}

} // namespace

bool Verification::isPossible() {
    static const std::regex encryptedOrLocal(R"(https://.+|http://(127(\.\d+){3}|localhost|\[::1\])(:\d+)?(/.*)?)");
    return std::regex_match(Connection::VERIFY_PURCHASE, encryptedOrLocal);
}

void Verification::askServer(const PaidOrder& order, const OrderBook::Buyer& buyer, OwnedCallback<bool> onAnswer) {
    if (!isPossible()) return onAnswer(false);
    rt::Value fields = rt::Value::record({{"receipt", order.receipt},
                                          {"order_id", order.id},
                                          {"product_id", order.productId},
                                          {"user_id", buyer.network == PellSocApi::NO ? "0" : buyer.accountId},
                                          {"social", buyer.network}});
    Connection::setIDs(fields); // adds the device's ids to `fields`
    rt::HttpRequest request;
    request.url = Connection::VERIFY_PURCHASE;
    request.method = "POST";
    request.idleTimeout = timeout;
    for (const auto& [name, value] : fields.members()) request.form.emplace_back(name, value.text());
    rt::http().send(std::move(request), rt::permanentOwner(), [order, onAnswer](const rt::HttpResult& result) {
        const bool isOrderConfirmed = isConfirmed(result, order);
        if (!isOrderConfirmed) Log::w("[Verification] ask :: not confirmed:", order.id, "status", result.status);
        onAnswer(isOrderConfirmed);
    });
}

} // namespace hollyfen
