#include "net/Http.h"

#include "data/Guard.h"
#include "data/Log.h"
#include "net/Transfers.h"

#include <map>

namespace rt {

namespace {

class Requests : public Http {
public:
    RequestId send(HttpRequest request, Owner* owner, Done done, Progress progress) override {
        const RequestId id = ++last_;
        calls_.emplace(id, Call{owner->ref(), withoutQuery(request.url), std::move(done), std::move(progress)});
        if (network_ == Network::Off) fail(id);
        else transfers_.start(id, std::move(request), network_ == Network::Loopback);
        return id;
    }

    void cancel(RequestId& id) override {
        if (calls_.erase(id) > 0) transfers_.cancel(id);
        id = 0;
    }

    bool busy() const override {
        for (const auto& [id, call] : calls_)
            if (call.owner) return true;
        return false;
    }

    void setNetwork(Network network) override {
        if (network == network_) return;
        network_ = network;
        if (network != Network::Off) return;
        for (const auto& [id, call] : calls_) {
            transfers_.cancel(id);
            fail(id);
        }
    }

    void deliver() {
        for (auto call = calls_.begin(); call != calls_.end();) {
            if (!call->second.owner) transfers_.cancel(call->first);
            call = call->second.owner ? std::next(call) : calls_.erase(call);
        }
        std::vector<Transfers::Report> reports = transfers_.collect();
        for (const RequestId id : std::exchange(failed_, {})) {
            std::erase_if(reports, [id](const Transfers::Report& report) { return report.id == id; });
            HttpResult result;
            result.error = "no network";
            reports.push_back({id, 0, 0, std::move(result)});
        }
        for (const Transfers::Report& report : reports) deliver(report);
    }

private:
    struct Call {
        OwnerRef owner;
        std::string address; // without the query
        Done done;
        Progress progress;
        double received = -1;
    };

    void fail(RequestId id) { failed_.push_back(id); }

    // Any call may cancel this or other requests, or end their owners.
    void deliver(const Transfers::Report& report) {
        const auto known = [&] {
            const auto call = calls_.find(report.id);
            return call != calls_.end() && call->second.owner ? &call->second : nullptr;
        };
        Call* call = known();
        if (!call) return;
        const bool worthTelling = report.result ? report.result->ok : report.received != call->received;
        if (call->progress && worthTelling) {
            call->received = report.received;
            const Progress progress = call->progress;
            guarded("request progress", [&] { progress(report.received, report.total); });
            call = known();
        }
        if (!call || !report.result) return;
        const Call finished = std::move(*call);
        calls_.erase(report.id);
        if (!report.result->ok) log::info("{}: {}", finished.address, report.result->error);
        if (finished.done) guarded("request outcome", [&] { finished.done(*report.result); });
    }

    Transfers transfers_;
    std::map<RequestId, Call> calls_;
    std::vector<RequestId> failed_; // without network
    Network network_ = Network::All;
    RequestId last_ = 0;
};

std::unique_ptr<Requests>& instance() {
    static std::unique_ptr<Requests> requests;
    return requests;
}

} // namespace

Http& http() {
    if (!instance()) instance() = std::make_unique<Requests>();
    return *instance();
}

void deliverHttp() {
    if (instance()) instance()->deliver();
}

void endHttp() { instance().reset(); }

} // namespace rt
