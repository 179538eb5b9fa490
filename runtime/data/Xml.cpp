#include "runtime/data/Xml.h"

#include <algorithm>
#include <charconv>
#include <fmt/format.h>
#include <pugixml.hpp>

namespace rt::xml {

namespace {

// Limits how deeply elements may be nested, because elements are created and destroyed recursively. Real files are far below this
// limit.
constexpr int maxDepth = 500;

std::string trimmed(std::string_view text) {
    constexpr std::string_view blanks = " \t\r\n";
    const std::size_t start = text.find_first_not_of(blanks);
    return start == std::string_view::npos ? "" : std::string(text.substr(start, text.find_last_not_of(blanks) + 1 - start));
}

// Copies an XML element with everything inside it from the XML library's `node` to `element`. `depth` is the number of elements
// around this element. Returns false if the elements are nested too deeply.
bool readElement(const pugi::xml_node& node, Element& element, int depth) {
    if (depth > maxDepth) return false;

    // Copy the name and the attributes.
    element.name = node.name();
    for (const pugi::xml_attribute& attribute : node.attributes())
        element.attributes.emplace_back(attribute.name(), attribute.value());

    // Copy the elements and texts inside this element. There may be several pieces of text, which are joined. Comments are left
    // out.
    for (const pugi::xml_node& content : node) {
        if (content.type() == pugi::node_element) {
            if (!readElement(content, element.children.emplace_back(), depth + 1)) return false;
        } else if (content.type() == pugi::node_pcdata || content.type() == pugi::node_cdata) { // the two kinds of text in XML
            element.text += content.value();
        }
    }
    element.text = trimmed(element.text);
    return true;
}

} // namespace

std::string Element::attribute(std::string_view name, std::string_view fallback) const {
    for (const auto& [key, value] : attributes)
        if (key == name) return value;
    return std::string(fallback);
}

double Element::number(std::string_view name, double fallback) const {
    const std::string text = trimmed(attribute(name));
    double number = 0;
    const auto [end, error] = std::from_chars(text.data(), text.data() + text.size(), number);
    return error == std::errc() && end == text.data() + text.size() ? number : fallback;
}

const Element* Element::child(std::string_view name) const {
    const auto found =
        std::find_if(children.begin(), children.end(), [&](const Element& element) { return element.name == name; });
    return found == children.end() ? nullptr : &*found;
}

// Reads an XML text and returns its root element, which contains all other elements. If the text is invalid, returns nothing and
// writes the reason to `error`, unless `error` is null.
std::optional<Element> parse(std::string_view text, std::string* error) {
    const auto fail = [&](std::string reason) {
        if (error) *error = std::move(reason);
        return std::nullopt;
    };

    // Let the XML library read the text. If it finds a mistake, report the line, for example "line 3: Start-end tags mismatch".
    pugi::xml_document document;
    const pugi::xml_parse_result result = document.load_buffer(text.data(), text.size());
    if (!result) {
        const auto errorPosition = text.begin() + std::min(result.offset, std::ptrdiff_t(text.size()));
        const auto line = std::count(text.begin(), errorPosition, '\n') + 1;
        return fail(fmt::format("line {}: {}", line, result.description()));
    }

    // Copy the library's elements to our own type.
    Element root;
    if (!readElement(document.document_element(), root, 0)) return fail("nested too deeply");
    return root;
}

// Prepares a text for writing it into an XML file. Some characters have a special meaning in XML, so they are replaced. For
// example, "<" becomes "&lt;".
std::string escape(std::string_view text) {
    std::string result;
    result.reserve(text.size());
    for (const char c : text) {
        switch (c) {
        case '&': result += "&amp;"; break;
        case '<': result += "&lt;"; break;
        case '>': result += "&gt;"; break;
        case '"': result += "&quot;"; break;
        case '\'': result += "&apos;"; break;
        default: result += c;
        }
    }
    return result;
}

} // namespace rt::xml
