#pragma once

#include "runtime/display/Text.h"

namespace hollyfen {

// A text field in the font for the game's language. `fontName` and `bold` are ignored, because other fonts may lack letters.
class TextFieldUni : public rt::Text {
public:
    TextFieldUni(double width, double height, std::string text = {}, const std::string& fontName = "Verdana", double size = 12,
                 rt::Color color = 0, bool bold = false);
    void setFormat(rt::TextFormat format); // ignores the format's font name and its field `bold`

    static std::string fontForCurrentLanguage();

private:
    void onLangReady();
};

} // namespace hollyfen
