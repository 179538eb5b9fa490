#include "social/mail/ListDialog.h"

#include "toolkit/containers/VScroll.h"

#include <map>

namespace hollyfen {

void ListDialog::showRows(const std::vector<std::string>& names, const MakeRow& makeRow) {
    auto& scroll = getChild<VScroll>("scroll");
    if (!rows_) { // true if the window's layout is new: at the first call and after each rotation of the screen
        const auto holder = rt::make<rt::Sprite>();
        scroll.setContent(getChild<rt::Sprite>("list"), *holder);
        rows_ = holder.get();
    }
    std::map<std::string, rt::DisplayPtr> oldRows;
    for (const rt::DisplayPtr& row : rows()) oldRows[row->name()] = row;
    for (std::size_t i = 0; i < names.size(); ++i) {
        const auto keptRow = oldRows.extract(names[i]); // removes the row from `oldRows`; empty if there is no such row
        rows_->add(keptRow ? keptRow.mapped() : makeRow(i))->setName(names[i]);
    }
    for (const auto& [name, unusedRow] : oldRows) unusedRow->removeAndDispose();
    scroll.setContentPosition();         // places the rows
    scroll.scrollTo(scroll.scrollPos()); // needed because the list may now be too short for this scroll position
}

} // namespace hollyfen
