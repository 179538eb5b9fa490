#include "runtime/anim/Time.h"
#include "runtime/anim/Timers.h"
#include "runtime/app/App.h"
#include "runtime/data/Log.h"
#include "runtime/device/Bus.h"
#include "runtime/device/Desktop.h"

#include <algorithm>
#include <cmath>
#include <map>
#include <optional>

namespace rt::desktop {

namespace {

constexpr const char* serviceName = "org.freedesktop.Notifications"; // both the service and its interface have this name
constexpr const char* servicePath = "/org/freedesktop/Notifications";
constexpr DBusService service{serviceName};

// Shows notifications on the desktop while the game runs. When the game ends, scheduled notifications are lost.
class DesktopNotifications : public devices::Notifications {
public:
    ~DesktopNotifications() override {
        if (clickSubscription_ != 0) g_dbus_connection_signal_unsubscribe(sessionBus(), clickSubscription_);
    }

    bool supported() const override {
        // Only call responds() when the answer is needed, because it may start the service.
        if (!areNotificationsSupported_) areNotificationsSupported_ = service.responds(servicePath);
        return *areNotificationsSupported_;
    }

    void schedule(int id, double atSeconds, const std::string& title, const std::string& message, double repeatSeconds) override {
        if (!supported()) return;
        Notification& notification = scheduledNotifications_[id];
        timers().cancel(notification.timer);
        notification = {.title = title, .message = message, .time = atSeconds, .repeatSeconds = repeatSeconds};
        startTimer(id);
    }

    void cancelAll() override {
        for (auto& [id, notification] : scheduledNotifications_) timers().cancel(notification.timer);
        scheduledNotifications_.clear();
        for (const auto& [number, eventData] : shownNotifications_)
            service.call(servicePath, serviceName, "CloseNotification", g_variant_new("(u)", number));
        shownNotifications_.clear();
        timers().cancel(eventLoopTimer_);
    }

private:
    struct Notification {
        std::string title, message;
        double time = 0, repeatSeconds = 0; // see schedule()
        TimerId timer = 0;
    };

    void startTimer(int id) {
        Notification& notification = scheduledNotifications_[id];
        const double delay = std::max(notification.time - wallClock(), 0.0);
        notification.timer = timers().afterMilliseconds(delay * 1000, this, [this, id] { onTimer(id); });
    }

    void onTimer(int id) {
        const Notification notification = scheduledNotifications_[id];
        // The timer fires too early if game time jumps forward while the timer runs. This happens when the computer wakes up.
        const bool isTooEarly = notification.time > wallClock();
        if (isTooEarly) {
            startTimer(id);
            return;
        }
        show(id, notification);
        if (notification.repeatSeconds > 0) {
            // Skip repetitions that were missed, for example while the computer was asleep.
            const double missedCount = std::ceil((wallClock() - notification.time) / notification.repeatSeconds);
            scheduledNotifications_[id].time += notification.repeatSeconds * std::max(1.0, missedCount);
            startTimer(id);
        } else {
            scheduledNotifications_.erase(id);
        }
    }

    void show(int id, const Notification& notification) {
        listenForClicks();
        GVariantBuilder actions, hints;
        g_variant_builder_init(&actions, G_VARIANT_TYPE("as"));
        g_variant_builder_add(&actions, "s", "default"); // the action for a click on the notification
        g_variant_builder_add(&actions, "s", "");        // the label of this action, which is not shown
        g_variant_builder_init(&hints, G_VARIANT_TYPE("a{sv}"));
        constexpr const char *programName = "", *icon = "";
        constexpr guint32 replacedNotification = 0; // none
        constexpr int defaultTimeout = -1;
        const GlibPointer<GVariant> answer =
            service.call(servicePath, serviceName, "Notify",
                         g_variant_new("(susssasa{sv}i)", programName, replacedNotification, icon, notification.title.c_str(),
                                       notification.message.c_str(), &actions, &hints, defaultTimeout));
        if (!answer) return;
        guint32 number = 0;
        g_variant_get(answer.get(), "(u)", &number);
        shownNotifications_[number] = Value::record({{"id", id}, {"message", notification.message}});
    }

    // Lets the desktop call onNotificationClick() when the player clicks on a notification. GLib receives such calls only while
    // its event loop runs, so a timer runs the event loop regularly.
    void listenForClicks() {
        if (clickSubscription_ == 0)
            clickSubscription_ =
                g_dbus_connection_signal_subscribe(sessionBus(), serviceName, serviceName, "ActionInvoked", servicePath, nullptr,
                                                   G_DBUS_SIGNAL_FLAGS_NONE, onNotificationClick, this, nullptr);
        if (eventLoopTimer_ == 0)
            eventLoopTimer_ = timers().everyMilliseconds(250, this, [] {
                while (g_main_context_iteration(nullptr, FALSE)) {
                }
            });
    }

    static void onNotificationClick(GDBusConnection*, const char*, const char*, const char*, const char*, GVariant* arguments,
                                    void* self) {
        guint32 number = 0;
        const char* action = nullptr;
        g_variant_get(arguments, "(u&s)", &number, &action);
        static_cast<DesktopNotifications*>(self)->handleClick(number);
    }

    void handleClick(guint32 number) {
        const auto notification = shownNotifications_.find(number);
        if (notification == shownNotifications_.end()) return; // the notification belongs to another program
        const Value eventData = notification->second;
        shownNotifications_.erase(notification);
        app().bringToFront();
        dispatch(OPENED, eventData);
    }

    mutable std::optional<bool> areNotificationsSupported_;
    guint clickSubscription_ = 0;
    std::map<int, Notification> scheduledNotifications_;
    // Notifications that were shown. Key: the number that the desktop has given to the notification. Value: the data for the
    // event OPENED, which is sent when the player clicks on the notification.
    std::map<guint32, Value> shownNotifications_;
    TimerId eventLoopTimer_ = 0;
};

} // namespace

std::shared_ptr<devices::Notifications> notifications() { return std::make_shared<DesktopNotifications>(); }

} // namespace rt::desktop
