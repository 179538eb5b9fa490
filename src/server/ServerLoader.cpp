#include "server/ServerLoader.h"

#include "analytics/KontagentApiWrapperMobile.h"
#include "base/log/Log.h"
#include "runtime/data/Guard.h"
#include "server/NetworkChecker.h"
#include "toolkit/Root3d.h"
#include "toolkit/windows/LevelLoadingPanel.h"

#include <algorithm>
#include <stdexcept>
#include <string_view>

namespace hollyfen {
namespace {

constexpr double idleTimeout = 7600; // milliseconds
constexpr int streamError = 0, firstFailure = 400, badGateway = 502;
constexpr std::string_view errorMark = "ОШИБКА"; // begins the pages on which the servers tell a fault of theirs

// What a proxy or a dying server leaves is no answer. Any other status may come with one: see `heard`.
std::string failureOf(const rt::HttpResult& result) {
    const bool broken = !result.ok && result.status >= 200 && result.status < 300; // it ended in mid-answer
    if (result.status == streamError || result.status == badGateway || broken) return result.error;
    if (result.body.empty()) return "an empty answer";
    if (result.body.find(errorMark) != std::string::npos) return "an error page";
    return {};
}

std::string fieldOf(const rt::HttpRequest& request, std::string_view name) {
    const auto field = std::ranges::find(request.form, name, [](const auto& each) { return std::string_view(each.first); });
    return field == request.form.end() ? std::string() : field->second;
}

} // namespace

struct ServerLoader::Item {
    Writer writer;
    Completion completion;
    ErrorHandler error;
    OnCancel onCancel;
    std::function<void()> sent;
    std::string uid; // for the log
    rt::RequestId loading = 0;
    bool written = false;
    bool ended = false; // its outcome has been told

    void fail() {
        if (std::exchange(ended, true) || !error) return;
        rt::guarded("error handler of a server request", error);
    }
    // One that cannot be written has no address, and so fails like any other; but no server is to blame.
    rt::HttpRequest write() {
        written = false;
        try {
            const rt::HttpRequest request = writer();
            written = true;
            return request;
        } catch (const std::exception& fault) {
            Log::w("[ServerLoader] not sent ::", uid, fault);
            return {};
        }
    }
    // The reason when the completion handler could not take the body.
    std::string complete(const rt::HttpResult& result) {
        if (!completion) return {};
        try {
            completion(result.body, result.status);
            return {};
        } catch (const std::exception& fault) {
            return fault.what();
        }
    }
};

ServerLoader& ServerLoader::getInstance() {
    static ServerLoader loader;
    return loader;
}

rt::Value ServerLoader::heard(const rt::Value& answer, int status) {
    if (status < firstFailure) return answer;
    if (!answer["error"].exists()) throw std::runtime_error("an answer without an error, status " + std::to_string(status));
    return rt::Value::record({{"error", answer["error"]}});
}

rt::HttpRequest ServerLoader::createRequest(const std::string& url, Fields fields) {
    rt::HttpRequest request;
    request.url = url;
    request.method = "POST";
    request.form = std::move(fields);
    request.idleTimeout = idleTimeout;
    return request;
}

void ServerLoader::append(rt::HttpRequest request, Completion completion, ErrorHandler error, OnCancel onCancel) {
    append([request = std::move(request)] { return request; }, std::move(completion), std::move(error), onCancel);
}

void ServerLoader::append(Writer writer, Completion completion, ErrorHandler error, OnCancel onCancel,
                          std::function<void()> sent) {
    items_.push_back(
        std::make_shared<Item>(Item{std::move(writer), std::move(completion), std::move(error), onCancel, std::move(sent)}));
    if (!isLoading_) load(items_.front());
}

void ServerLoader::load(const ItemPtr item) {
    static int last = 0;
    isLoading_ = true;
    item->uid = "request" + std::to_string(++last);
    const rt::HttpRequest request = item->write();
    Log::i("[ServerLoader] load ::", item->uid, fieldOf(request, "command"), fieldOf(request, "method"));
    const auto sent = [item](double received, double) {
        if (received == 0 && item->sent) item->sent();
    };
    item->loading = rt::http().send(
        request, this, [this, item](const rt::HttpResult& result) { finish(item, result); }, sent);
}

void ServerLoader::finish(const ItemPtr& item, const rt::HttpResult& result) {
    if (item->ended) return;
    if (!result.ok) Log::w("[ServerLoader] status ::", item->uid, result.status);
    unsent_ = result.unsent;
    std::string failure = failureOf(result);
    const auto isCurrent = [&] { return !items_.empty() && items_.front() == item; };
    if (failure.empty()) {
        item->ended = true; // the handler may give up the queue
        repeats_ = false;
        failure = item->complete(result);
        item->ended = failure.empty() && !repeats_;
        if (failure.empty() && repeats_ && isCurrent()) return load(item);
    }
    if (!failure.empty() && item->written) {
        Log::e("[ServerLoader] failed ::", item->uid, failure);
        KontagentApiWrapperMobile::instance().trackError("server_response", result.timedOut ? "timeout" : "error", failure);
    }
    item->fail();
    if (isCurrent()) nextLoad();
}

void ServerLoader::nextLoad() {
    items_.erase(items_.begin());
    isLoading_ = false;
    if (!NetworkChecker::getInstance().networkAvailable(false))
        failNeeded();
    else if (!items_.empty())
        load(items_.front());
}

void ServerLoader::failNeeded() {
    const auto firstNeeded =
        std::ranges::stable_partition(items_, [](const ItemPtr& each) { return each->onCancel == OnCancel::Forget; });
    const std::vector<ItemPtr> needed(firstNeeded.begin(), firstNeeded.end());
    items_.erase(firstNeeded.begin(), firstNeeded.end());
    for (const ItemPtr& item : needed) item->fail(); // may append another one
}

void ServerLoader::cancelCurrentLoad() {
    if (items_.empty()) return;
    // By index, and still loading: what the handlers append now is given up as well.
    isLoading_ = true;
    unsent_ = false;
    for (std::size_t i = 0; i < items_.size(); ++i) {
        const ItemPtr item = items_[i];
        rt::http().cancel(item->loading);
        if (i == 0 || item->onCancel == OnCancel::Fail) item->fail();
        item->ended = true;
    }
    items_.clear();
    isLoading_ = false;
    if (LevelLoadingPanel::superImmortal) LevelLoadingPanel::getInstance().hideSuperImmortalSpinner();
    if (Root3d::instance) Root3d::instance->setTouchable(true);
}

} // namespace hollyfen
