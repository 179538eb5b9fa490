#pragma once

#include "toolkit/windows/Dialog.h"

namespace hollyfen {

// A window with a list whose rows can change. Its layout must contain the children "list" and "scroll" (the scroll bar).
class ListDialog : public Dialog {
protected:
    using MakeRow = std::function<rt::DisplayObjectPtr(std::size_t index)>;

    // Shows one row for each name. Keeps the rows that already exist, and creates the missing rows with `makeRow`.
    void showRows(const std::vector<std::string>& names, const MakeRow& makeRow);
    const std::vector<rt::DisplayObjectPtr>& rows() const { return rows_->childList(); } // must not be called before showRows()

private:
    rt::Weak<rt::Sprite> rows_;
};

} // namespace hollyfen
