#pragma once

#include "toolkit/windows/Dialog.h"

namespace hollyfen {

// A window round a list whose rows come and go while it is open. Its layout has the place "list" and the bar "scroll".
class ListDialog : public Dialog {
protected:
    using MakeRow = std::function<rt::DisplayPtr(std::size_t index)>;

    // Rows are known by their names. Those that are there already stay as they are, and so does the list's position.
    void showRows(const std::vector<std::string>& names, const MakeRow& makeRow);
    const std::vector<rt::DisplayPtr>& rows() const { return rows_->childList(); } // after `showRows`

private:
    rt::Weak<rt::Sprite> rows_;
};

} // namespace hollyfen
