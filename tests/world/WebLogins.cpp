#include "world/WebLogins.h"

#include "runtime/anim/Timers.h"
#include "world/Modules.h"

#include <glib.h>

namespace world {
namespace {

constexpr double clickDelay = 100; // milliseconds until the simulated player chooses a link on a page

std::string textBetween(const std::string& text, const std::string& before, const char* after) {
    const std::size_t found = text.find(before);
    if (found == text.npos) return "";
    const std::size_t start = found + before.size();
    return text.substr(start, text.find(after, start) - start);
}

std::string escapeHtml(const std::string& text) {
    const std::unique_ptr<gchar, void (*)(void*)> html(g_markup_escape_text(text.c_str(), -1), g_free);
    return html.get();
}

// Requests the page from the simulated server. Then opens the address to which the server redirects, or the address of the link
// that the simulated player clicks.
void openNextPage(World& world, rt::scripted::WebView& view, const std::string& url) {
    const std::size_t pathStart = world.url().size();
    const std::string path = url.substr(pathStart, url.find('#') - pathStart); // browsers do not send the part after "#"
    const std::string request = "GET " + path + " HTTP/1.1\r\n\r\n";
    const std::string response = world.serve(request);
    if (!response.starts_with("HTTP")) return view.dispatch(view.ERROR, "The page cannot be loaded");
    const std::string redirect = textBetween(response, "Location: ", "\r");
    if (!redirect.empty()) return view.openPage(redirect);
    // The player clicks the link with the HTML id "ok", unless a test has chosen another link for this page.
    const std::string pageName = Request::parse(request).name; // for example "authorize"
    const std::string linkId = view.playerAnswers[pageName].text("ok");
    const std::string link = textBetween(response, "id=\"" + linkId + "\" href=\"", "\"");
    if (!link.empty()) view.openPage(link);
}

} // namespace

std::string issueToken(World& world, const std::string& network, const std::string& id) {
    Value tokens = world.serverData("tokens");
    const std::string token = fmt::format("secret-{}-{}", network, tokens.size() + 1);
    tokens.set(token, Value::record({{"network", network}, {"id", id}, {"issued", World::now()}}));
    return token;
}

Value tokenOwner(World& world, const std::string& network, const std::string& token) {
    const Value known = world.serverData("tokens")[token];
    const bool isValid = known["network"].text() == network && !known["revoked"].boolean();
    return isValid ? person(world, network, known["id"].text()) : Value();
}

Response choicePage(const std::string& title, const std::string& question, const std::string& ok, const std::string& cancel) {
    const auto link = [](const char* id, const char* label, const std::string& url) {
        return url.empty() ? "" : fmt::format(R"(<a id="{}" href="{}">{}</a>)", id, url, label);
    };
    return Response::page(fmt::format("<!doctype html><meta name=viewport content='width=device-width'><style>"
                                      "body{{font:18px sans-serif;text-align:center;margin:48px 24px}}"
                                      "a{{display:block;margin:16px;padding:16px;border-radius:8px;background:#47a;color:#fff}}"
                                      "</style><h1>{} (make-believe)</h1><p>{}</p>{}{}",
                                      title, escapeHtml(question), link("ok", "Yes", ok), link("cancel", "No", cancel)));
}

Response loginPage(World& world, const std::string& network, const std::string& title, const std::string& ok,
                   const std::string& cancel) {
    const Value who = person(world, network, idOfNextPlayerToLogIn(world, network));
    return choicePage(title, "Log in as " + who["first_name"].text() + "?", ok, cancel);
}

Value idsOfAllFriends(const Value& person) { return person["friends"].copy(); }

Value idsOfPlayingFriends(World& world, const std::string& network, const Value& person) {
    Value ids = Value::list();
    for (const std::string& id : friendIds(person, world, network, PersonKind::Player)) ids.push(id);
    return ids;
}

Value profilesOf(World& world, const std::string& network, const std::string& ids,
                 Value (*createProfile)(const World&, const Value& person)) {
    Value profiles = Value::list();
    for (const std::string& id : split(ids)) {
        const Value owner = person(world, network, id);
        if (!owner.exists()) continue;
        Value profile = createProfile(world, owner);
        for (const std::string_view name : {"first_name", "last_name"}) profile.set(name, owner[name]);
        profiles.push(profile);
    }
    return profiles;
}

std::string birthdayOf(const Value& person, const char* form) {
    const Value born = person["birthday"];
    return fmt::format(fmt::runtime(form), born["day"].integer(), born["month"].integer(), born["year"].integer());
}

Value errorRecord(int code, const char* message) { return Value::record({{"error_code", code}, {"error_msg", message}}); }

void handleOpenedPage(World& world, rt::scripted::WebView& view, const std::string& url) {
    const bool isSimulatedPage = url.starts_with(world.url("/"));
    if (!isSimulatedPage) return;
    rt::timers().afterMilliseconds(clickDelay, &view, [&world, &view, url, pageCount = view.visitedPages.size()] {
        const bool isStillOpen = view.isShown && view.visitedPages.size() == pageCount;
        if (isStillOpen) openNextPage(world, view, url);
    });
}

} // namespace world
