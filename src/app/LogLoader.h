#pragma once

#include "runtime/data/CallbackOwner.h"
#include "runtime/data/Value.h"

#include <functional>
#include <string>

namespace hollyfen {

// Sends reports to the support team. A report contains the log files. Only one report can be sent at a time.
class LogLoader : public rt::CallbackOwner {
public:
    static constexpr int MAX_NUM_TRY_TO_UPLOAD = 3; // number of retries after a failed upload

    // Uploads the logs of the current and the previous run, and then opens an e-mail to the support team.
    static void sendReport(std::function<void()> callback = {});
    // Uploads `data`, which is the result of Log::getLoggerData(). `callback` is called only if the upload succeeds.
    void doWork(const rt::Value& data, std::function<void()> callback);
    static bool workDone() { return workDone_; }

private:
    void sendRequest();
    void onSent(const std::string& response);
    void onFailed(const std::string& error);
    void finishUpload();
    static void setUploadDone(bool done);

    rt::Value logsToUpload_;
    std::function<void()> onReportSent_;
    int numTryToUpload_ = 0; // number of failed attempts to upload the current report
    static inline bool workDone_ = true;
};

} // namespace hollyfen
