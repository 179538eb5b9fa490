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

// Called when the player taps the button that sends a report to the support team. The report contains the logs of this run and
// the previous run. `callback` is called when the report has been sent.
void LogLoader::sendReport(std::function<void()> callback) {
    static LogLoader& loader = *new LogLoader; // never destroyed, so it can be used until the program has ended
    static rt::TimerId uploadTimer = 0;

    // If the player has tapped the button again, do not send a second report.
    const bool isUploading = !workDone();
    if (isUploading || rt::timers().isRunning(uploadTimer)) return;

    // Read the logs from their files. Write the latest messages to the file first.
    Log::writeBufferToFile();
    const auto upload = [logs = Log::getLoggerData(), callback = std::move(callback)] { loader.doWork(logs, callback); };

    // Upload the logs a moment later.
    uploadTimer = rt::timers().afterMilliseconds(uploadDelay, &loader, upload);
}

// Uploads a report to the log server. `data` contains the logs. `callback` is called only if the upload succeeds.
void LogLoader::doWork(const rt::Value& data, std::function<void()> callback) {
    // If the settings contain no address of the log server, tell the player that the report cannot be sent.
    if (Connection::REPORT_URL.size() < minAddressLength) {
        Log::e("LogLoader:construct not available Connection.REPORT_URL, value =", Connection::REPORT_URL);
        NotificationToaster::getInstance().show("Not available Connection url, for send report.");
        return;
    }

    // Keep the report, because it is sent again if the upload fails.
    logsToUpload_ = data;
    onReportSent_ = std::move(callback);
    numTryToUpload_ = 0;

    setUploadDone(false); // the report button has no effect until the upload has ended
    Log::i("LogLoader.sendToLogServer: Sending report to", rt::withoutQuery(Connection::REPORT_URL));
    sendRequest();
}

// Sends the report to the log server. Called again if the upload has failed.
void LogLoader::sendRequest() {
    // Create a request with both logs: from the previous run and from this run.
    rt::HttpRequest request;
    request.url = Connection::REPORT_URL;
    request.method = "POST";
    request.form = {{"log_old", logsToUpload_["oldLog"].text()}, {"log", logsToUpload_["log"].text()}};
    request.idleTimeout = idleTimeout;

    // Send it. onFailed() repeats a failed upload up to three times.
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
    logsToUpload_ = {};
    onReportSent_ = {};
    setUploadDone(true);
}

void LogLoader::setUploadDone(bool done) {
    workDone_ = done;
    if (Main::settingsPanelInstance) Main::settingsPanelInstance->updateReportButton();
}

} // namespace hollyfen
