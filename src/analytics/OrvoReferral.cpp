#include "analytics/OrvoReferral.h"

#include "analytics/KontagentApiWrapperMobile.h"
#include "analytics/OrvoReferralExtension.h"
#include "base/SharedManager.h"
#include "base/log/Log.h"
#include "runtime/data/Guard.h"
#include "social/PellSocApi.h"

namespace hollyfen {
namespace {

constexpr const char *settingsGroup = "Referrel", *reportedKey = "ref";

bool wasReported() { return SharedManager::getSetting(settingsGroup, reportedKey).boolean(); }

} // namespace

void OrvoReferral::init() {
    using Module = OrvoReferralExtension;
    if (!Module::isSupported()) return Log::i("OrvoReferral not supported!");
    Module::init();
    rt::runGuarded("install referrer", [] { // the game must start even if these calls throw an exception
        Log::i("[OrvoReferral] init ::", Module::getVersion(), Module::getAndroidStoreIntentRaw(),
               Module::getAndroidStoreReferralObject());
        uniqueTrackingTag = Module::getAndroidStoreReferralString();
        Log::i("[OrvoReferral] uniqueTrackingTag ::", uniqueTrackingTag);
    });
}

// Reports the link that has led the player to the app store. The statistics service treats the link as a post on a social
// network, and the player as somebody who has responded to this post.
void OrvoReferral::report() {
    if (uniqueTrackingTag.empty() || wasReported()) return;
    const auto onAccepted = [] {
        SharedManager::setSetting(settingsGroup, reportedKey, true);
        SharedManager::flushData();
    };
    const rt::Value noOptions;
    KontagentApiWrapperMobile::instance().api.trackStreamPostResponse(uniqueTrackingTag, PellSocApi::KT_network_user_id(),
                                                                      "stream", noOptions, onAccepted);
}

bool OrvoReferral::isNeedTrackRef() { return wasReported(); } // the name says the opposite of the result

} // namespace hollyfen
