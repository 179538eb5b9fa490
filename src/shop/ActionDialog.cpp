#include "shop/ActionDialog.h"

#include "notices/StartWindowsManager.h"

namespace hollyfen {

void ActionDialog::create(const rt::Value& action) { StartWindowsManager::instance().ActionDialogData = action; }

} // namespace hollyfen
