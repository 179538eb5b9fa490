#pragma once

#include "toolkit/containers/Container.h"

namespace hollyfen {

// An arrow with a text, such as "New" or "Done", that points at a quest's icon on the map.
class QuestIconStatusArrow : public Container {
public:
    static constexpr const char* GREEN = "green"; // a colour for `set_color`; any other text makes the arrow yellow

    void set_color(std::string_view color);
    void set_text(const std::string& text) { setTextOf("text", text); }

protected:
    std::string parseUIClass() const override { return "QuestIconStatusArrow"; }
    void onCreated() override;
};

} // namespace hollyfen
