#include "analytics/OrvoReferral.h"

#include "analytics/KontagentApiWrapperMobile.h"
#include "analytics/OrvoReferralExtension.h"
#include "base/SharedManager.h"
#include "base/log/Log.h"
#include "runtime/data/Guard.h"
#include "social/PellSocApi.h"

namespace hollyfen {
namespace {

constexpr const char *settingsGroup = "Referrel", *referralReportedKey = "ref";

bool wasReferralReported() { return SharedManager::getSetting(settingsGroup, referralReportedKey).boolean(); }

} // namespace

// Called when the game starts. Finds out through which link the player has come to the game's page in the app store. Stores the
// tag of this link in `uniqueTrackingTag`, so that reportToStatistics() can send it.
void OrvoReferral::init() {
    // A module of the device knows the link. Some devices do not have this module.
    using Module = OrvoReferralExtension;
    if (!Module::isSupported()) return Log::i("OrvoReferral not supported!");
    Module::init();

    // Read the tag, for example "utm_source=promo". runGuarded() catches exceptions, because the game must start even if this
    // fails.
    rt::runGuarded("install referrer", [] {
        Log::i("[OrvoReferral] init ::", Module::getVersion(), Module::getAndroidStoreIntentRaw(),
               Module::getAndroidStoreReferralObject());
        uniqueTrackingTag = Module::getAndroidStoreReferralString();
        Log::i("[OrvoReferral] uniqueTrackingTag ::", uniqueTrackingTag);
    });
}

// Called when the game starts, after init(). Reports the link that has led the player to the app store. Does this only once per
// installation.
void OrvoReferral::reportToStatistics() {
    if (uniqueTrackingTag.empty() || wasReferralReported()) return;

    // Called when the statistics service has received the report. Stores this, so that the game does not send the report again.
    const auto onAccepted = [] {
        SharedManager::setSetting(settingsGroup, referralReportedKey, true);
        SharedManager::flushData();
    };

    // Send the report. The statistics service treats the link as a post on a social network, and the player as somebody who has
    // responded to this post.
    const rt::Value noOptions;
    KontagentApiWrapperMobile::instance().api.trackStreamPostResponse(uniqueTrackingTag, PellSocApi::KT_network_user_id(),
                                                                      "stream", noOptions, onAccepted);
}

bool OrvoReferral::isNeedTrackRef() { return wasReferralReported(); } // the name says the opposite of the result

} // namespace hollyfen
