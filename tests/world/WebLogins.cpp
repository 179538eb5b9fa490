#include "world/WebLogins.h"

#include "runtime/anim/Timers.h"
#include "world/Modules.h"

#include <glib.h>

namespace world {
namespace {

constexpr double clickDelay = 100; // milliseconds until the simulated player chooses a link on a page

std::string textBetween(const std::string& text, const std::string& before, const char* after) {
    const std::size_t found = text.find(before), from = found + before.size();
    return found == text.npos ? "" : text.substr(from, text.find(after, from) - from);
}

std::string escapeHtml(const std::string& text) {
    const std::unique_ptr<gchar, void (*)(void*)> html(g_markup_escape_text(text.c_str(), -1), g_free);
    return html.get();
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
    return known["network"].text() == network && !known["revoked"].boolean() ? person(world, network, known["id"].text())
                                                                             : Value();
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

Value friendIdList(World& world, const std::string& network, const Value& person, bool onlyPlaying) {
    if (!onlyPlaying) return person["friends"].copy();
    Value ids = Value::list();
    for (const std::string& id : friendIds(person, world, network, true)) ids.push(id);
    return ids;
}

Value profilesOf(World& world, const std::string& network, const std::string& ids, Value (*own)(const World&, const Value&)) {
    Value profiles = Value::list();
    for (const std::string& id : split(ids)) {
        const Value one = person(world, network, id);
        if (!one.exists()) continue;
        Value profile = own(world, one);
        for (const std::string_view name : {"first_name", "last_name"}) profile.set(name, one[name]);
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
    if (!url.starts_with(world.url("/"))) return;
    rt::timers().afterMilliseconds(clickDelay, &view, [&world, &view, url, visit = view.visitedPages.size()] {
        if (!view.isShown || view.visitedPages.size() != visit) return;
        const std::string request =
            "GET " + url.substr(world.url().size(), url.find('#') - world.url().size()) + " HTTP/1.1\r\n\r\n";
        const std::string answer = world.serve(request), choice = view.playerAnswers[Request::parse(request).name].text("ok");
        if (!answer.starts_with("HTTP")) return view.dispatch(view.ERROR, "The page cannot be loaded");
        for (const std::string& next :
             {textBetween(answer, "Location: ", "\r"), textBetween(answer, "id=\"" + choice + "\" href=\"", "\"")})
            if (!next.empty()) return view.openPage(next);
    });
}

} // namespace world
