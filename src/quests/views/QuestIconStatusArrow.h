#pragma once

#include "toolkit/containers/Container.h"

namespace hollyfen {

// The label that points at a quest's icon.
class QuestIconStatusArrow : public Container {
public:
    static constexpr const char* GREEN = "green"; // any other name makes the arrow yellow

    void set_color(std::string_view color);
    void set_text(const std::string& text) { setTextOf("text", text); }

protected:
    std::string parseUIClass() const override { return "QuestIconStatusArrow"; }
    void created() override;
};

} // namespace hollyfen
