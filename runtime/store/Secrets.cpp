#include "runtime/data/Json.h"
#include "runtime/data/Log.h"
#include "runtime/store/DataStores.h"
#include "runtime/store/Files.h"
#include "runtime/store/Keyring.h"

#include <cerrno>
#include <cstring>
#include <fcntl.h>
#include <filesystem>
#include <sys/stat.h>
#include <unistd.h>

namespace rt {

namespace {

constexpr const char* secretsFile = "secrets.json";

// Writes all data into an open file. Returns false if this fails.
bool writeAll(int file, std::string_view data) {
    // The system may write only a part of the data at once. So repeat this until nothing is left.
    while (!data.empty()) {
        const ssize_t writtenBytes = ::write(file, data.data(), data.size());
        // A signal can interrupt write() before it has written anything. This is no error, so try again.
        const bool wasInterrupted = writtenBytes < 0 && errno == EINTR;
        if (writtenBytes <= 0 && !wasInterrupted) return false;
        if (writtenBytes > 0) data.remove_prefix(std::size_t(writtenBytes));
    }
    return true;
}

// Writes a file that other users of this computer cannot read, for example with the player's login. Returns false if this fails.
// The old file then remains.
bool writeForOwnerOnly(const std::string& path, std::string_view data) {
    // Create the folder if it does not exist yet.
    std::error_code ignored;
    std::filesystem::create_directories(std::filesystem::path(path).parent_path(), ignored);

    // Write the data into a new temporary file, which only the owner can read and write. Do not reuse an old temporary file,
    // because other users might be able to read it.
    const std::string temporaryPath = path + ".part";
    ::unlink(temporaryPath.c_str());
    const int file = ::open(temporaryPath.c_str(), O_WRONLY | O_CREAT | O_EXCL | O_CLOEXEC, S_IRUSR | S_IWUSR);
    if (file < 0) return false;
    const bool isWritten = writeAll(file, data);
    const bool isClosed = ::close(file) == 0;

    // If the temporary file is complete, it replaces the old file.
    return isWritten && isClosed && ::rename(temporaryPath.c_str(), path.c_str()) == 0;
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
        const bool isInKeyring = usesKeyring() && !secret.empty() && keyring::set(name, secret);
        // If the credential store has accepted the secret, remove the old secret from the file.
        writeSecretToFile(name, isInKeyring ? std::string_view() : secret);
    }

private:
    static Value readSecretsFile() {
        const std::optional<std::string> text = storage().read(secretsFile);
        const std::optional<Value> secrets = text ? json::parse(*text) : Value::record();
        if (secrets && secrets->isRecord()) return *secrets;
        // The parser's error message is not logged, because it might contain a secret.
        log::error("The file with the secrets is damaged; the player has to log in again");
        return Value::record();
    }
    static void writeSecretToFile(std::string_view name, std::string_view secret) { // an empty `secret` deletes the entry
        Value secrets = readSecretsFile();
        if (secrets[name].text() == secret) return;
        if (secret.empty())
            secrets.remove(name);
        else
            secrets.set(name, secret);
        if (!writeForOwnerOnly(storage().rootFolder() + "/" + secretsFile, json::write(secrets)))
            log::error("Cannot save the secrets: {}", std::strerror(errno));
    }
};

} // namespace

Secrets& secrets() {
    static SavedSecrets saved;
    return saved;
}

} // namespace rt
