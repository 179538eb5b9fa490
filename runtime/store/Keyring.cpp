#include "runtime/store/Keyring.h"

#include "runtime/device/Bus.h"
#include "runtime/store/Files.h"

#include <initializer_list>

namespace rt::keyring {

namespace {

using desktop::GlibPointer;

// These functions make values that can be sent over D-Bus. A GVariant frees the GVariants that it contains.
GVariant* dbusTuple(std::initializer_list<GVariant*> values) { return g_variant_new_tuple(values.begin(), values.size()); }
GVariant* dbusByteArray(std::string_view data) {
    return g_variant_new_fixed_array(G_VARIANT_TYPE_BYTE, data.data(), data.size(), 1);
}
GVariant* dbusProperty(const char* name, GVariant* value) {
    return g_variant_new_dict_entry(g_variant_new_string(name), g_variant_new_variant(value));
}
GVariant* dbusDictionary(std::initializer_list<GVariant*> properties) {
    return g_variant_new_array(nullptr, properties.begin(), properties.size());
}

constexpr desktop::DBusService service{"org.freedesktop.secrets"};
constexpr const char* servicePath = "/org/freedesktop/secrets";
constexpr const char* defaultKeyringPath = "/org/freedesktop/secrets/aliases/default";
constexpr const char* serviceInterface = "org.freedesktop.Secret.Service";

// The attributes by which a secret is found. They include the player's folder, so that every folder has its own secrets.
GVariant* secretAttributes(std::string_view name) {
    GVariantBuilder pairs;
    g_variant_builder_init(&pairs, G_VARIANT_TYPE("a{ss}"));
    g_variant_builder_add(&pairs, "{ss}", "storage", storage().rootFolder().c_str());
    g_variant_builder_add(&pairs, "{ss}", "name", std::string(name).c_str());
    return g_variant_builder_end(&pairs);
}

// The label under which the desktop shows a secret to the player, and the attributes by which the game finds the secret.
GVariant* secretProperties(std::string_view name) {
    const std::string label = "Login: " + std::string(name);
    return dbusDictionary({dbusProperty("org.freedesktop.Secret.Item.Label", g_variant_new_string(label.c_str())),
                           dbusProperty("org.freedesktop.Secret.Item.Attributes", secretAttributes(name))});
}

// Returns a secret in the form in which a session transfers it.
GVariant* dbusSecret(const std::string& session, std::string_view secret) {
    GVariant* const noParameters = dbusByteArray(""); // only encrypted sessions need parameters
    return dbusTuple(
        {g_variant_new_object_path(session.c_str()), noParameters, dbusByteArray(secret), g_variant_new_string("text/plain")});
}

// Opens a session with the credential store. In this session, secrets are transferred unencrypted. This is safe, because other
// users cannot read the session bus.
std::string openSession() {
    const GlibPointer<GVariant> answer =
        service.call(servicePath, serviceInterface, "OpenSession", g_variant_new("(sv)", "plain", g_variant_new_string("")));
    const char* path = nullptr;
    if (answer) g_variant_get(answer.get(), "(v&o)", nullptr, &path);
    return path ? path : "";
}

// Finds a secret, such as the player's login, in the desktop's credential store. Returns the address (D-Bus path) by which the
// other functions can read or delete the secret. Returns an empty text if there is no such secret, or if it is locked.
std::string findPathOfSecret(std::string_view name) {
    // Ask the credential store for all secrets with this name.
    const GlibPointer<GVariant> answer =
        service.call(servicePath, serviceInterface, "SearchItems", g_variant_new("(@a{ss})", secretAttributes(name)));
    if (!answer) return {};

    // The answer contains a list of unlocked secrets and a list of locked ones. Only look at the first list, because the player
    // would have to enter a password for a locked secret.
    const GlibPointer<GVariant> unlocked(g_variant_get_child_value(answer.get(), 0));
    if (g_variant_n_children(unlocked.get()) == 0) return {};

    // Return the path of the first secret in the list.
    const GlibPointer<GVariant> first(g_variant_get_child_value(unlocked.get(), 0));
    return g_variant_get_string(first.get(), nullptr);
}

bool isUnlocked() {
    const GlibPointer<GVariant> answer = service.call(defaultKeyringPath, "org.freedesktop.DBus.Properties", "Get",
                                                      g_variant_new("(ss)", "org.freedesktop.Secret.Collection", "Locked"));
    if (!answer) return false;
    GVariant* locked = nullptr;
    g_variant_get(answer.get(), "(v)", &locked);
    return !g_variant_get_boolean(GlibPointer<GVariant>(locked).get());
}

} // namespace

// Reads a secret, such as the player's login, from the desktop's credential store. Returns an empty text if there is no such
// secret, or if it cannot be read.
std::string get(std::string_view name) {
    // Find the secret, and open a session. The credential store only sends secrets in a session.
    const std::string item = findPathOfSecret(name);
    if (item.empty()) return {};
    const std::string session = openSession();
    if (session.empty()) return {};

    // Ask for the secret.
    const GlibPointer<GVariant> answer =
        service.call(item.c_str(), "org.freedesktop.Secret.Item", "GetSecret", g_variant_new("(o)", session.c_str()));
    if (!answer) return {};

    // The answer contains a tuple of four elements: session, parameters, value and content type. The secret itself is the value.
    constexpr gsize valueIndex = 2;
    const GlibPointer<GVariant> secret(g_variant_get_child_value(answer.get(), 0));
    const GlibPointer<GVariant> value(g_variant_get_child_value(secret.get(), valueIndex));
    gsize size = 0;
    const auto* bytes = static_cast<const char*>(g_variant_get_fixed_array(value.get(), &size, 1));
    return {bytes, size};
}

// Saves a secret, such as the player's login, in the desktop's credential store. Returns false if the secret was not saved.
//
// The credential store is another program. The game calls its functions over D-Bus, and passes the arguments as one tuple.
bool set(std::string_view name, std::string_view secret) {
    // If the store is locked, the player would have to enter a password. The game must not ask for it.
    if (!isUnlocked()) return false;
    const std::string session = openSession(); // the store only accepts secrets in a session
    if (session.empty()) return false;

    // Call the store's function "CreateItem". It has three arguments: the name under which the store finds the secret, the secret
    // itself, and whether to replace an older secret with the same name.
    constexpr gboolean replaceOldSecret = TRUE;
    GVariant* const arguments =
        dbusTuple({secretProperties(name), dbusSecret(session, secret), g_variant_new_boolean(replaceOldSecret)});
    const GlibPointer<GVariant> answer =
        service.call(defaultKeyringPath, "org.freedesktop.Secret.Collection", "CreateItem", arguments);

    // The answer consists of two texts, which the format "(&o&o)" reads. Only the first one matters. It is the address of the
    // saved secret. The address "/" means that the secret was not saved, because the store first wants to ask the player.
    const char* itemPath = "/";
    if (answer) g_variant_get(answer.get(), "(&o&o)", &itemPath, nullptr);
    const bool wasSaved = std::string_view(itemPath) != "/";
    return wasSaved;
}

void remove(std::string_view name) {
    const std::string item = findPathOfSecret(name);
    if (!item.empty()) service.call(item.c_str(), "org.freedesktop.Secret.Item", "Delete");
}

} // namespace rt::keyring
