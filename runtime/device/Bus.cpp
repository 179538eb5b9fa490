#include "runtime/device/Bus.h"

#include "runtime/data/Log.h"

namespace rt::desktop {

GDBusConnection* sessionBus() {
    static const Handle<GDBusConnection> bus = [] {
        GError* error = nullptr;
        Handle<GDBusConnection> connection(g_bus_get_sync(G_BUS_TYPE_SESSION, nullptr, &error));
        const Handle<GError> errorHandle(error); // frees the error
        // Do not end the game if this connection breaks.
        if (connection) g_dbus_connection_set_exit_on_close(connection.get(), FALSE);
        return connection;
    }();
    return bus.get();
}

Handle<GVariant> DBusService::call(const char* path, const char* interface, const char* method, GVariant* arguments) const {
    const Handle<GVariant> argumentsHandle(arguments ? g_variant_ref_sink(arguments) : nullptr); // frees the arguments
    if (!sessionBus()) return {};
    constexpr int timeoutInMilliseconds = 500;
    GError* error = nullptr;
    Handle<GVariant> answer(g_dbus_connection_call_sync(sessionBus(), name, path, interface, method, arguments, nullptr,
                                                        G_DBUS_CALL_FLAGS_NONE, timeoutInMilliseconds, nullptr, &error));
    const Handle<GError> errorHandle(error);
    if (error) log::info("{} {}: {}", name, method, error->message);
    return answer;
}

bool DBusService::responds(const char* path) const { return call(path, "org.freedesktop.DBus.Peer", "Ping") != nullptr; }

} // namespace rt::desktop
