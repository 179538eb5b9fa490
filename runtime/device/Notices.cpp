#include "anim/Time.h"
#include "anim/Timers.h"
#include "data/Log.h"
#include "device/Desktop.h"

#include <SDL.h>
#include <algorithm>
#include <gio/gio.h>
#include <map>

namespace rt::desktop {

namespace {

constexpr const char* service = "org.freedesktop.Notifications";
constexpr const char* path = "/org/freedesktop/Notifications";

struct Unref {
    void operator()(GVariant* value) const { g_variant_unref(value); }
    void operator()(GDBusConnection* bus) const { g_object_unref(bus); }
    void operator()(GError* error) const { g_error_free(error); }
};
template <class T>
using Handle = std::unique_ptr<T, Unref>;

// Notices that the desktop shows while the game runs; with its end the planned ones are gone.
class Notices : public devices::Notifications {
public:
    ~Notices() override {
        if (bus_) g_dbus_connection_signal_unsubscribe(bus_.get(), signal_);
    }

    bool supported() const override {
        if (!tried_) const_cast<Notices*>(this)->connect(); // not before somebody asks: it may start the desktop's service
        return bus_ != nullptr;
    }

    void schedule(int id, double atSeconds, const std::string& title, const std::string& message, double repeatSeconds) override {
        if (!supported()) return;
        Notice& notice = planned_[id];
        timers().cancel(notice.timer);
        notice = {title, message, atSeconds, repeatSeconds};
        plan(id);
    }

    void cancelAll() override {
        for (auto& [id, notice] : planned_) timers().cancel(notice.timer);
        planned_.clear();
        for (const auto& [number, notice] : shown_) call("CloseNotification", g_variant_new("(u)", number));
        shown_.clear();
        timers().cancel(listening_);
    }

private:
    struct Notice {
        std::string title, message;
        double at = 0, repeat = 0;
        TimerId timer = 0;
    };

    void connect() {
        tried_ = true;
        GError* error = nullptr;
        bus_.reset(g_bus_get_sync(G_BUS_TYPE_SESSION, nullptr, &error));
        const Handle<GError> reason(error);
        if (bus_ && !call("GetServerInformation", nullptr)) bus_.reset();
        if (!bus_) return;
        signal_ = g_dbus_connection_signal_subscribe(bus_.get(), service, service, "ActionInvoked", path, nullptr, G_DBUS_SIGNAL_FLAGS_NONE,
                                                     onAction, this, nullptr);
    }

    void plan(int id) {
        Notice& notice = planned_[id];
        notice.timer = timers().after(std::max(notice.at - wallClock(), 0.0) * 1000, this, [this, id] { show(id); });
    }

    void show(int id) {
        const Notice notice = planned_[id];
        GVariantBuilder actions, hints;
        g_variant_builder_init(&actions, G_VARIANT_TYPE("as"));
        g_variant_builder_add(&actions, "s", "default"); // a click on the notice itself
        g_variant_builder_add(&actions, "s", "");
        g_variant_builder_init(&hints, G_VARIANT_TYPE("a{sv}"));
        const Handle<GVariant> answer = call("Notify", g_variant_new("(susssasa{sv}i)", "", 0, "", notice.title.c_str(), notice.message.c_str(),
                                                                     &actions, &hints, -1));
        if (answer) {
            guint32 number = 0;
            g_variant_get(answer.get(), "(u)", &number);
            shown_[number] = Value::record({{"id", id}, {"message", notice.message}});
            if (listening_ == 0) listening_ = timers().every(250, this, [] { while (g_main_context_iteration(nullptr, FALSE)) {} });
        }
        if (notice.repeat > 0) {
            planned_[id].at += notice.repeat;
            plan(id);
        } else {
            planned_.erase(id);
        }
    }

    static void onAction(GDBusConnection*, const char*, const char*, const char*, const char*, GVariant* arguments, void* self) {
        guint32 number = 0;
        const char* action = nullptr;
        g_variant_get(arguments, "(u&s)", &number, &action);
        static_cast<Notices*>(self)->open(number);
    }

    void open(guint32 number) {
        const auto found = shown_.find(number);
        if (found == shown_.end()) return; // another program's
        const Value notice = found->second;
        shown_.erase(found);
        if (SDL_Window* window = SDL_GetWindowFromID(1)) { // the game has one
            SDL_RestoreWindow(window);
            SDL_RaiseWindow(window);
        }
        dispatch(OPENED, notice);
    }

    // The answers of the desktop's own service come at once; one that hangs costs half a second at most.
    Handle<GVariant> call(const char* method, GVariant* arguments) {
        GError* error = nullptr;
        Handle<GVariant> answer(g_dbus_connection_call_sync(bus_.get(), service, path, service, method, arguments, nullptr, G_DBUS_CALL_FLAGS_NONE,
                                                            500, nullptr, &error));
        const Handle<GError> reason(error);
        if (reason) log::info("No notices: {}", reason->message);
        return answer;
    }

    Handle<GDBusConnection> bus_; // none: nobody shows notices here
    bool tried_ = false;
    guint signal_ = 0;
    std::map<int, Notice> planned_;
    std::map<guint32, Value> shown_; // by the number that the desktop gave
    TimerId listening_ = 0;
};

} // namespace

std::shared_ptr<devices::Notifications> notifications() { return std::make_shared<Notices>(); }

} // namespace rt::desktop
