#pragma once

#include "runtime/display/Text.h"

namespace hollyfen {

// A text in the font of the game's language. The font changes when the language changes. The requested font name and `bold` are
// ignored, because only the language's own font has all the letters.
class TextFieldUni : public rt::Text {
public:
    TextFieldUni(double width, double height, std::string text = {}, const std::string& fontName = "Verdana", double size = 12,
                 rt::Color color = 0, bool bold = false);
    void setFormat(rt::TextFormat format); // ignores the font name and `bold`

    static std::string fontOfLanguage();

private:
    void notifyLangReady();
};

} // namespace hollyfen
