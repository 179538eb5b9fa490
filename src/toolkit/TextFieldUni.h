#pragma once

#include "runtime/display/Text.h"

namespace hollyfen {

// A text field whose font depends on the game's language. When the player switches the language, the font changes, too. The
// arguments `fontName` and `bold` are ignored, because other fonts do not contain all letters of the language.
class TextFieldUni : public rt::Text {
public:
    TextFieldUni(double width, double height, std::string text = {}, const std::string& fontName = "Verdana", double size = 12,
                 rt::Color color = 0, bool bold = false);
    void setFormat(rt::TextFormat format); // ignores the format's font name and its field `bold`

    static std::string fontOfLanguage();

private:
    void notifyLangReady();
};

} // namespace hollyfen
