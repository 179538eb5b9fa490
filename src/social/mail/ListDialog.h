#pragma once

#include "toolkit/windows/Dialog.h"

namespace hollyfen {

// A window with a list whose rows can change while the window is open. Its layout must contain the children "list" (the area of
// the list) and "scroll" (the scroll bar).
class ListDialog : public Dialog {
protected:
    using MakeRow = std::function<rt::DisplayPtr(std::size_t index)>;

    // Shows one row for each name. If the list already has a row with this name, that row is kept. Otherwise, `makeRow` creates
    // the row. The list stays at its scroll position.
    void showRows(const std::vector<std::string>& names, const MakeRow& makeRow);
    const std::vector<rt::DisplayPtr>& rows() const { return rows_->childList(); } // must not be called before showRows()

private:
    rt::Weak<rt::Sprite> rows_;
};

} // namespace hollyfen
