#include "runtime/data/Json.h"
#include "runtime/data/Log.h"
#include "runtime/store/Files.h"
#include "runtime/store/Keyring.h"
#include "runtime/store/Stores.h"

#include <cerrno>
#include <cstring>
#include <fcntl.h>
#include <filesystem>
#include <sys/stat.h>
#include <unistd.h>

namespace rt {

namespace {

constexpr const char* secretsFile = "secrets.json";

bool writeForOwnerOnly(const std::string& file, std::string_view data) {
    std::error_code ignored;
    std::filesystem::create_directories(std::filesystem::path(file).parent_path(), ignored);
    const std::string beside = file + ".part";
    ::unlink(beside.c_str()); // do not reuse an old temporary file, because other users might be able to read it
    const int out = ::open(beside.c_str(), O_WRONLY | O_CREAT | O_EXCL | O_CLOEXEC, S_IRUSR | S_IWUSR);
    if (out < 0) return false;
    bool written = true;
    while (written && !data.empty()) {
        const ssize_t put = ::write(out, data.data(), data.size());
        if (put > 0)
            data.remove_prefix(std::size_t(put));
        else
            written = put < 0 && errno == EINTR;
    }
    written = ::close(out) == 0 && written;
    return written && ::rename(beside.c_str(), file.c_str()) == 0;
}

// False if a test or the test driver has replaced the folder for the player's data. Secrets are then saved only in a file in the
// replacement folder, not in the system's credential store.
bool usesKeyring() { return usesDefaultStorageFolder(); }

class SavedSecrets : public Secrets {
public:
    std::string get(std::string_view name) const override {
        // Read the file first: it contains only secrets that the credential store did not accept. The credential store may still
        // contain an older secret.
        const std::string secret = readSecretsFile()[name].text();
        return secret.empty() && usesKeyring() ? keyring::get(name) : secret;
    }

    void set(std::string_view name, std::string_view secret) override {
        if (get(name) == secret) return;
        if (usesKeyring() && secret.empty()) keyring::remove(name);
        const bool kept = usesKeyring() && !secret.empty() && keyring::set(name, secret);
        writeSecretToFile(name, kept ? std::string_view() : secret);
    }

private:
    static Value readSecretsFile() {
        const std::optional<std::string> text = storage().read(secretsFile);
        std::optional<Value> all = text ? json::parse(*text) : Value::record();
        if (all && all->isRecord()) return *all;
        // The parser's error message is not logged, because it might contain a secret.
        log::error("The file with the secrets is damaged; the player has to log in again");
        return Value::record();
    }
    static void writeSecretToFile(std::string_view name, std::string_view secret) {
        Value all = readSecretsFile();
        if (all[name].text() == secret) return;
        if (secret.empty())
            all.remove(name);
        else
            all.set(name, secret);
        if (!writeForOwnerOnly(storage().root() + "/" + secretsFile, json::write(all)))
            log::error("Cannot save the secrets: {}", std::strerror(errno));
    }
};

} // namespace

Secrets& secrets() {
    static SavedSecrets saved;
    return saved;
}

} // namespace rt
