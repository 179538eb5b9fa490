#pragma once

#include "runtime/data/Owner.h"
#include "runtime/data/Value.h"

#include <functional>
#include <string>

namespace hollyfen {

// Sends the player's logs to the support, one report at a time.
class LogLoader : public rt::Owner {
public:
    static constexpr int MAX_NUM_TRY_TO_UPLOAD = 3; // failures that are tried again

    // Uploads both logs, then opens a letter to the support. Does nothing while the last report is under way.
    static void sendReport(std::function<void()> callback = {});
    // `data` as Log::getLoggerData gives it; `callback` follows a good upload only.
    void doWork(const rt::Value& data, std::function<void()> callback);
    static bool workDone() { return workDone_; }

private:
    void send();
    void sent(const std::string& answer);
    void failed(const std::string& error);
    void finish();
    static void setWorkDone(bool done);

    rt::Value data_;
    std::function<void()> callback_;
    int numTryToUpload_ = 0; // failures of this report
    static inline bool workDone_ = true;
};

} // namespace hollyfen
