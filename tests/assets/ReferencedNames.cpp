#include "assets/ReferencedNames.h"

#include "Project.h"

#include <algorithm>
#include <fstream>
#include <sstream>

namespace hollyfen {
namespace {

namespace fs = std::filesystem;
constexpr auto none = std::string::npos;
// The game's code builds the names of some assets and texts from a prefix, such as "icon_", and at most this many further parts.
constexpr int maxNameParts = 2;

struct Token {
    enum Kind { Word, Literal, Punctuation } kind;
    std::string text;
    bool is(std::string_view other) const { return kind != Literal && text == other; }
};

bool isWordCharacter(char letter) { return std::isalnum(static_cast<unsigned char>(letter)) || letter == '_'; }

// Splits C++ code into words, string literals and other characters. Leaves out comments and #include lines.
std::vector<Token> tokensOf(const std::string& code) {
    std::vector<Token> tokens;
    for (std::size_t at = 0, end; at < code.size(); at = end) {
        const char first = code[at];
        end = at + 1;
        if ((first == '/' && code[end] == '/') || (first == '#' && code.compare(at, 8, "#include") == 0)) {
            end = code.find('\n', at);
        } else if (first == 'R' && code[end] == '"') {
            end = code.find(')' + code.substr(at + 2, code.find('(', at) - at - 2) + '"', at);
            end = code.find('"', end) + 1;
        } else if (first == '"' || first == '\'') {
            while (code.at(end) != first) end += code[end] == '\\' ? 2 : 1;
            if (first == '"') tokens.push_back({Token::Literal, code.substr(at + 1, end - at - 1)});
            ++end;
        } else if (isWordCharacter(first)) {
            while (isWordCharacter(code[end]) || (code[end] == '\'' && std::isdigit(first))) ++end;
            tokens.push_back({Token::Word, code.substr(at, end - at)});
        } else if (first != ' ' && first != '\n' && first != ':') {
            tokens.push_back({Token::Punctuation, {first}});
        }
    }
    return tokens;
}

// Returns all strings in double quotes that come directly after the text `lead`.
Names quotedStrings(const std::string& text, const std::string& lead = {}) {
    Names found;
    for (std::size_t at = 0; (at = text.find(lead + '"', at)) != none;) {
        const std::size_t begin = at + lead.size() + 1, end = text.find('"', begin);
        if (end == none) break;
        found.insert(text.substr(begin, end - begin));
        at = end + 1;
    }
    return found;
}

} // namespace

std::string readFile(const fs::path& file) { return (std::ostringstream() << std::ifstream(file).rdbuf()).str(); }

Names filesIn(const std::string& folder, const std::string& ending) {
    const fs::path whole = PROJECT_FOLDER + "/" + folder;
    Names names;
    if (!fs::exists(whole)) return names;
    for (const auto& file : fs::recursive_directory_iterator(whole))
        if (const std::string path = file.path().string().substr(whole.string().size() + 1); path.ends_with(ending))
            names.insert(path.substr(0, path.size() - ending.size()));
    return names;
}

ReferencedNames::ReferencedNames() {
    for (const std::string ending : {".h", ".cpp"})
        for (const std::string& file : filesIn("src", ending))
            collectNamesFromCode(readFile(PROJECT_FOLDER + "/src/" + file + ending));
    for (const std::string folder : {"data", "art/skeletons"})
        for (const std::string& file : filesIn(folder, ".json"))
            dataNames.merge(quotedStrings(readFile(PROJECT_FOLDER + "/" + folder + "/" + file + ".json")));
    for (const std::string& file : filesIn("art", ".svg")) {
        const std::string drawing = readFile(PROJECT_FOLDER + "/art/" + file + ".svg");
        elementNames.merge(quotedStrings(drawing, "label="));
        dataNames.merge(quotedStrings(drawing, "data-textureName="));
        for (const std::string& link : quotedStrings(drawing, "href="))
            if (link.ends_with(".svg"))
                linkedDrawings.insert((fs::path(file).parent_path() / link).lexically_normal().replace_extension());
    }
}

void ReferencedNames::collectNamesFromCode(const std::string& code) {
    static const Names callsForText{"get", "getText", "getSexText", "getRandomTagFrom", "getRandomTextFrom"};
    const std::vector<Token> tokens = tokensOf(code);
    // 0 if the current token is outside the first argument of a call such as LangManager::get(). Inside this argument: the number
    // of open brackets, including the opening bracket of the call.
    int depthInKey = 0;
    for (std::size_t i = 3; i + 1 < tokens.size(); ++i) {
        const Token &token = tokens[i], &next = tokens[i + 1];
        if (token.kind == Token::Word) {
            ++identifiers[token.text];
        } else if (token.kind == Token::Literal) {
            // True for the name of a record's member, such as "title" in `record["title"]`. Such a name is never the key of a
            // translated text.
            const bool isMember = tokens[i - 1].is("[");
            const bool isKey = !token.text.empty() && ((depthInKey > 0 && !isMember) || next.is("_text"));
            const std::size_t gap = token.text.find("{}");
            literals.insert(token.text);
            if (next.is("+") || gap != none || token.text.ends_with('_') || token.text.ends_with('/')) {
                (isKey ? textKeyPrefixes : namePrefixes).insert(token.text.substr(0, gap));
                if (gap != none) literals.insert(token.text.substr(token.text.rfind('}') + 1));
            } else if (isKey) {
                textKeys.insert(token.text);
            }
            if (tokens[i - 3].is("Root3dAsset") && tokens[i - 1].is(","))
                atlasPictures.emplace_back(tokens[i - 2].text, token.text);
        } else if (depthInKey == 0) {
            depthInKey = token.is("(") && tokens[i - 2].is("LangManager") && callsForText.contains(tokens[i - 1].text);
        } else if (token.is("(") || token.is("{") || token.is("[")) {
            ++depthInKey;
        } else if (token.is(")") || token.is("}") || token.is("]") || (token.is(",") && depthInKey == 1)) {
            --depthInKey;
        }
    }
}

bool ReferencedNames::isComposedName(const Names& from, const std::string& name) const {
    for (std::size_t length = 1; length < name.size(); ++length)
        if (from.contains(name.substr(0, length)) && consistsOfKnownNames(std::string_view(name).substr(length), maxNameParts))
            return true;
    return false;
}

bool ReferencedNames::consistsOfKnownNames(std::string_view rest, int pieces) const {
    if (isKnown(rest)) return true;
    rest.remove_prefix(std::min(rest.find_first_not_of("0123456789"), rest.size()));
    if (rest.find_first_not_of("0123456789_/") == none || isKnown(rest)) return true;
    if (rest.front() == '/') return consistsOfKnownNames(rest.substr(1), pieces);
    for (std::size_t length = 3; pieces > 1 && length < rest.size(); ++length)
        if (isKnown(rest.substr(0, length)) && consistsOfKnownNames(rest.substr(length), pieces - 1)) return true;
    return false;
}

} // namespace hollyfen
