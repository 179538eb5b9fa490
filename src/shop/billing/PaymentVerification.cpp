#include "shop/billing/PaymentVerification.h"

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

bool PaymentVerification::isPossible() {
    static const std::regex encryptedOrLocal(R"(https://.+|http://(127(\.\d+){3}|localhost|\[::1\])(:\d+)?(/.*)?)");
    return std::regex_match(Connection::VERIFY_PURCHASE, encryptedOrLocal);
}

// Called when the store has reported an order. Asks our server whether the order is really paid. Then calls `onAnswer` with the
// result, which is false if the server has not responded.
void PaymentVerification::askServer(const PaidOrder& order, const OrderBook::Buyer& buyer, OwnedCallback<bool> onAnswer) {
    if (!isPossible()) return onAnswer(false); // the server's address is unknown or not secure

    // Collect the data that the server needs. The receipt proves the payment. A guest has the user id "0".
    rt::Value fields = rt::Value::record({{"receipt", order.receipt},
                                          {"order_id", order.id},
                                          {"product_id", order.productId},
                                          {"user_id", buyer.socialNetwork == PellSocApi::NO ? "0" : buyer.accountId},
                                          {"social", buyer.socialNetwork}});
    Connection::setIDs(fields); // adds the device's ids to `fields`

    // Create the request.
    rt::HttpRequest request;
    request.url = Connection::VERIFY_PURCHASE;
    request.method = "POST";
    request.idleTimeout = timeout;
    for (const auto& [name, value] : fields.members()) request.form.emplace_back(name, value.text());

    // Send the request. The function below is called when the server has responded, or when the request has failed.
    rt::http().send(std::move(request), rt::permanentCallbackOwner(), [order, onAnswer](const rt::HttpResult& result) {
        const bool isOrderConfirmed = isConfirmed(result, order);
        if (!isOrderConfirmed) Log::w("[Verification] ask :: not confirmed:", order.id, "status", result.status);
        onAnswer(isOrderConfirmed);
    });
}

} // namespace hollyfen
