#include "quests/views/QuestIconStatusArrow.h"

#include "quests/views/QuestPictures.h"

namespace hollyfen {

void QuestIconStatusArrow::onCreated() {
    Container::onCreated();
    set_color({});
}

void QuestIconStatusArrow::set_color(std::string_view color) {
    rt::Sprite& holder = getChild<rt::Sprite>("arrow");
    if (rt::DisplayObject* const last = holder.childNamed("picture")) last->removeAndDispose();
    const rt::PicturePtr picture = QuestPictures::createPicture(color == GREEN ? "arrow_done" : "arrow_new");
    if (picture) holder.add(picture)->setName("picture");
}

} // namespace hollyfen
