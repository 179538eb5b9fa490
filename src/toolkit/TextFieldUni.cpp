#include "toolkit/TextFieldUni.h"

#include "base/Dispatchers.h"
#include "base/NetworkEvent.h"
#include "base/lang/LangManager.h"

namespace hollyfen {

TextFieldUni::TextFieldUni(double width, double height, std::string text, const std::string&, double size, rt::Color color, bool)
    : Text(width, height, std::move(text), {.font = fontForCurrentLanguage(), .size = size, .color = color}) {
    Dispatchers::network().on(NetworkEvent::LANG_READY, this, &TextFieldUni::onLangReady);
}

void TextFieldUni::setFormat(rt::TextFormat format) {
    format.font = fontForCurrentLanguage();
    format.bold = false;
    Text::setFormat(std::move(format));
}

std::string TextFieldUni::fontForCurrentLanguage() {
    if (LangManager::language == "jp") return "_sans";
    return LangManager::language == LangManager::RU ? "FontCyr" : "FontLat";
}

void TextFieldUni::onLangReady() { setFormat(format()); }

} // namespace hollyfen
