#include "runtime/device/Bus.h"

#include "runtime/data/Log.h"

namespace rt::desktop {

// Returns the connection to D-Bus, through which the game calls services of the desktop, such as notifications. The first call
// opens the connection. Returns null if there is no desktop session.
GDBusConnection* sessionBus() {
    static const GlibPointer<GDBusConnection> bus = [] {
        GError* error = nullptr;
        GlibPointer<GDBusConnection> connection(g_bus_get_sync(G_BUS_TYPE_SESSION, nullptr, &error));
        const GlibPointer<GError> errorHandle(error); // frees the error

        // Do not end the game if the connection breaks.
        if (connection) g_dbus_connection_set_exit_on_close(connection.get(), FALSE);
        return connection;
    }();
    return bus.get();
}

// Calls a method of a desktop service over D-Bus and waits for its result, at most half a second. Returns null if the call has
// failed. This function frees `arguments`.
GlibPointer<GVariant> DBusService::call(const char* path, const char* interface, const char* method, GVariant* arguments) const {
    // This pointer frees the arguments at the end.
    const GlibPointer<GVariant> argumentsHandle(arguments ? g_variant_ref_sink(arguments) : nullptr);
    if (!sessionBus()) return {};

    // Call the method.
    constexpr int timeoutInMilliseconds = 500;
    GError* error = nullptr;
    GlibPointer<GVariant> answer(g_dbus_connection_call_sync(sessionBus(), name, path, interface, method, arguments, nullptr,
                                                             G_DBUS_CALL_FLAGS_NONE, timeoutInMilliseconds, nullptr, &error));

    // If the call has failed, log the reason.
    const GlibPointer<GError> errorHandle(error); // frees the error at the end
    if (error) log::info("{} {}: {}", name, method, error->message);
    return answer;
}

bool DBusService::responds(const char* path) const { return call(path, "org.freedesktop.DBus.Peer", "Ping") != nullptr; }

} // namespace rt::desktop
