#pragma once

#include <optional>
#include <string>
#include <string_view>
#include <vector>

namespace rt::xml {

struct Element {
    std::string name;
    std::string text; // the text directly inside this element, trimmed
    std::vector<std::pair<std::string, std::string>> attributes;
    std::vector<Element> children;

    std::string attribute(std::string_view name, std::string_view fallback = {}) const;
    double number(std::string_view name, double fallback = 0) const;
    const Element* child(std::string_view name) const; // the first child with this name; null: none
};

// Returns the root element. If the text is invalid, returns nullopt and writes the reason to `error`.
std::optional<Element> parse(std::string_view text, std::string* error = nullptr);
std::string escape(std::string_view text);

} // namespace rt::xml
