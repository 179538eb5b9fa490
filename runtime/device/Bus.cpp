#include "runtime/device/Bus.h"

#include "runtime/data/Log.h"

namespace rt::desktop {

GDBusConnection* sessionBus() {
    static const Handle<GDBusConnection> bus = [] {
        GError* error = nullptr;
        Handle<GDBusConnection> found(g_bus_get_sync(G_BUS_TYPE_SESSION, nullptr, &error));
        const Handle<GError> reason(error);
        if (found) g_dbus_connection_set_exit_on_close(found.get(), FALSE); // do not end the game if this connection breaks
        return found;
    }();
    return bus.get();
}

Handle<GVariant> DBusService::call(const char* path, const char* interface, const char* method, GVariant* arguments) const {
    const Handle<GVariant> owned(arguments ? g_variant_ref_sink(arguments) : nullptr);
    if (!sessionBus()) return {};
    constexpr int milliseconds = 500;
    GError* error = nullptr;
    Handle<GVariant> answer(g_dbus_connection_call_sync(sessionBus(), name, path, interface, method, arguments, nullptr,
                                                        G_DBUS_CALL_FLAGS_NONE, milliseconds, nullptr, &error));
    const Handle<GError> reason(error);
    if (reason) log::info("{} {}: {}", name, method, reason->message);
    return answer;
}

bool DBusService::responds(const char* path) const { return call(path, "org.freedesktop.DBus.Peer", "Ping") != nullptr; }

} // namespace rt::desktop
