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
    std::map<std::string, rt::DisplayPtr> before;
    for (const rt::DisplayPtr& row : rows()) before[row->name()] = row;
    for (std::size_t i = 0; i < names.size(); ++i) {
        const auto kept = before.extract(names[i]);
        rows_->add(kept ? kept.mapped() : makeRow(i))->setName(names[i]);
    }
    for (const auto& [name, gone] : before) gone->removeAndDispose();
    scroll.setContentPosition();
    scroll.scrollTo(scroll.scrollPos());
}

} // namespace hollyfen
