#pragma once

#include <gio/gio.h>
#include <memory>

// Calls services of the desktop over D-Bus. Include this header only in .cpp files, because it includes GLib.
namespace rt::desktop {

struct Unref {
    void operator()(GVariant* value) const { g_variant_unref(value); }
    void operator()(GDBusConnection* bus) const { g_object_unref(bus); }
    void operator()(GError* error) const { g_error_free(error); }
};
template <class T>
using GlibPointer = std::unique_ptr<T, Unref>;

struct DBusService {
    const char* name;

    // Calls a method of the service and returns the result; null: the call has failed. Blocks for at most half a second.
    GlibPointer<GVariant> call(const char* path, const char* interface, const char* method, GVariant* arguments = nullptr) const;
    bool responds(const char* path) const; // the desktop starts the service if necessary
};

GDBusConnection* sessionBus(); // null: there is no desktop session

} // namespace rt::desktop
