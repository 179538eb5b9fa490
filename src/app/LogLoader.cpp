#include "app/LogLoader.h"

#include "app/Email.h"
#include "app/Main.h"
#include "base/lang/LangManager.h"
#include "base/log/Log.h"
#include "map/SettingsPanelMobile.h"
#include "runtime/anim/Timers.h"
#include "runtime/data/Guard.h"
#include "runtime/net/Http.h"
#include "server/Connection.h"
#include "toolkit/windows/NotificationToaster.h"

namespace hollyfen {
namespace {

constexpr std::size_t minAddressLength = 5;
constexpr double idleTimeout = 20 * 60 * 1000; // milliseconds
constexpr double uploadDelay = 200;            // milliseconds between the tap on the report button and the upload

} // namespace

void LogLoader::sendReport(std::function<void()> callback) {
    static LogLoader& loader = *new LogLoader; // never destroyed, so it can be used until the program has ended
    static rt::TimerId uploadTimer = 0;        // starts the upload shortly after the tap on the report button
    const bool isUploading = !workDone();
    if (isUploading || rt::timers().isRunning(uploadTimer)) return; // the player has tapped the button again
    Log::writeBufferToFile();
    const auto upload = [logs = Log::getLoggerData(), callback = std::move(callback)] { loader.doWork(logs, callback); };
    uploadTimer = rt::timers().afterMilliseconds(uploadDelay, &loader, upload);
}

void LogLoader::doWork(const rt::Value& data, std::function<void()> callback) {
    if (Connection::REPORT_URL.size() < minAddressLength) {
        Log::e("LogLoader:construct not available Connection.REPORT_URL, value =", Connection::REPORT_URL);
        NotificationToaster::getInstance().show("Not available Connection url, for send report.");
        return;
    }
    report_ = data;
    onReportSent_ = std::move(callback);
    numTryToUpload_ = 0;
    setWorkDone(false);
    Log::i("LogLoader.sendToLogServer: Sending report to", rt::withoutQuery(Connection::REPORT_URL));
    sendRequest();
}

void LogLoader::sendRequest() {
    rt::HttpRequest request;
    request.url = Connection::REPORT_URL;
    request.method = "POST";
    request.form = {{"log_old", report_["oldLog"].text()}, {"log", report_["log"].text()}};
    request.idleTimeout = idleTimeout;
    rt::http().send(std::move(request), this, [this](const rt::HttpResult& result) {
        if (result.ok)
            onSent(result.body);
        else
            onFailed(result.error);
    });
}

void LogLoader::onSent(const std::string& response) {
    Log::i("LogLoader.sentToLogServer: Report sent to", rt::withoutQuery(Connection::REPORT_URL));
    const auto callback = std::move(onReportSent_);
    finishUpload();
    if (callback) rt::runGuarded("after a report", callback);
    Email::sendMail(response);
}

void LogLoader::onFailed(const std::string& error) {
    Log::i("LogLoader.onIOError: error=" + error);
    ++numTryToUpload_;
    if (numTryToUpload_ <= MAX_NUM_TRY_TO_UPLOAD) return sendRequest();
    finishUpload();
    NotificationToaster::getInstance().show(LangManager::getText("no_send_mail"), NotificationToaster::CROSS_MARK);
}

void LogLoader::finishUpload() {
    report_ = {};
    onReportSent_ = {};
    setWorkDone(true);
}

void LogLoader::setWorkDone(bool done) {
    workDone_ = done;
    if (Main::settingsPanelInstance) Main::settingsPanelInstance->updateReportButton();
}

} // namespace hollyfen
