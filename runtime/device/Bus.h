#pragma once

#include <gio/gio.h>
#include <memory>

// Talks to the services of the desktop. For the .cpp files of the runtime only.
namespace rt::desktop {

struct Unref {
    void operator()(GVariant* value) const { g_variant_unref(value); }
    void operator()(GDBusConnection* bus) const { g_object_unref(bus); }
    void operator()(GError* error) const { g_error_free(error); }
};
template <class T>
using Handle = std::unique_ptr<T, Unref>;

struct Service {
    const char* name;

    // The answer, or none and a log line. A service that hangs costs half a second at most. Takes the arguments if they are
    // floating.
    Handle<GVariant> call(const char* path, const char* interface, const char* method, GVariant* arguments = nullptr) const;
    bool answers(const char* path) const; // it is there, or the desktop can start it
};

GDBusConnection* sessionBus(); // none outside a desktop session

} // namespace rt::desktop
