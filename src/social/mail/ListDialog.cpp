#include "social/mail/ListDialog.h"

#include "toolkit/containers/VScroll.h"

#include <map>

namespace hollyfen {

// Shows a list in this window, with one row for each name. Called when the window opens, and whenever the list has changed.
//
// Rows that already exist are used again. `makeRow` creates a missing row. It gets the position of the row's name in `names`.
void ListDialog::showRows(const std::vector<std::string>& names, const MakeRow& makeRow) {
    // `rows_` is the object that contains the rows. It does not exist at the first call. It also disappears when the screen is
    // rotated, because the window then gets new content.
    auto& scroll = getChild<VScroll>("scroll");
    if (!rows_) {
        const auto holder = rt::make<rt::Sprite>();
        scroll.setContent(getChild<rt::Sprite>("list"), *holder);
        rows_ = holder.get();
    }

    // Remember the existing rows by their names.
    std::map<std::string, rt::DisplayObjectPtr> oldRows;
    for (const rt::DisplayObjectPtr& row : rows()) oldRows[row->name()] = row;

    // Add all rows in the new order. If a row already exists, add() moves it to the end.
    for (std::size_t i = 0; i < names.size(); ++i) {
        const auto keptRow = oldRows.extract(names[i]); // removes the row from `oldRows`; empty if there is no such row
        rows_->add(keptRow ? keptRow.mapped() : makeRow(i))->setName(names[i]);
    }

    // The remaining old rows are not needed any more.
    for (const auto& [name, unusedRow] : oldRows) unusedRow->removeAndDispose();

    // Put each row at its place. The list may be shorter than before, so also correct the scroll position.
    scroll.setContentPosition();
    scroll.scrollTo(scroll.scrollPos());
}

} // namespace hollyfen
