#include "social/mail/PermissionDialog.h"

#include "base/lang/LangManager.h"
#include "server/Connection.h"
#include "server/NetworkChecker.h"
#include "social/mail/FacebookPermissionManager.h"

namespace hollyfen {

void PermissionDialog::fillLayout() {
    const RequestedPermission words = requestedPermission();
    setTextOf("header", LangManager::get(words.title));
    setTextOf("desc_text", LangManager::get(words.requestText));
    for (std::size_t i = 0; i < words.permissionReasons.size(); ++i)
        setTextOf("reason_" + std::to_string(i + 1), LangManager::get(words.permissionReasons[i]));
    onPress("btnAccept", LangManager::get("button_accept"), [this] { onAccept(); });
}

void PermissionDialog::onAccept() {
    if (isClosingOrClosed() || isWaitingForFacebook_ || !NetworkChecker::getInstance().networkAvailable()) return;
    isWaitingForFacebook_ = true;
    FacebookPermissionManager::getInstance().updatePermission(requestedPermission().permission, {this, [this] { onAnswer(); }});
}

void PermissionDialog::onAnswer() {
    isWaitingForFacebook_ = false;
    if (FacebookPermissionManager::getInstance().checkPermission(requestedPermission().permission))
        Connection::sendPermissionData(rt::Value::record({{"type", requestedPermission().nameOnServer}}));
    hide();
}

} // namespace hollyfen
