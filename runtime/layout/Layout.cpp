#include "layout/Layout.h"

namespace rt {

LayoutPtr loadLayout(std::string_view) { return {}; } // Not built yet.
bool layoutExists(std::string_view) { return false; } // Not built yet.
void setLayoutFolder(std::string) {} // Not built yet.
void forgetLayouts() {} // Not built yet.

} // namespace rt
