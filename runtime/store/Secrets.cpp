#include "data/Json.h"
#include "data/Log.h"
#include "store/Files.h"
#include "store/Stores.h"

#include <cerrno>
#include <cstring>
#include <fcntl.h>
#include <filesystem>
#include <sys/stat.h>
#include <unistd.h>

namespace rt {

namespace {

constexpr const char* fileName = "secrets.json";

bool writeForOwnerOnly(const std::string& file, std::string_view data) {
    std::error_code ignored;
    std::filesystem::create_directories(std::filesystem::path(file).parent_path(), ignored);
    const std::string beside = file + ".part";
    ::unlink(beside.c_str()); // an old one might be open to others
    const int out = ::open(beside.c_str(), O_WRONLY | O_CREAT | O_EXCL | O_CLOEXEC, S_IRUSR | S_IWUSR);
    if (out < 0) return false;
    bool written = true;
    while (written && !data.empty()) {
        const ssize_t put = ::write(out, data.data(), data.size());
        if (put > 0) data.remove_prefix(std::size_t(put));
        else written = put < 0 && errno == EINTR;
    }
    written = ::close(out) == 0 && written;
    return written && ::rename(beside.c_str(), file.c_str()) == 0;
}

class SecretFile : public Secrets {
public:
    std::string get(std::string_view name) const override { return read()[name].text(); }

    void set(std::string_view name, std::string_view secret) override {
        Value all = read();
        if (all[name].text() == secret) return;
        if (secret.empty()) all.remove(name);
        else all.set(name, secret);
        if (!writeForOwnerOnly(storage().root() + "/" + fileName, json::write(all))) log::error("The secrets are not saved: {}", std::strerror(errno));
    }

private:
    static Value read() {
        const std::optional<std::string> text = storage().read(fileName);
        std::optional<Value> all = text ? json::parse(*text) : Value::record();
        if (!all || !all->isRecord()) {
            log::error("The file of the secrets is damaged; the player has to log in again"); // the parser's words might quote one
            all = Value::record();
        }
        return *all;
    }
};

} // namespace

Secrets& secrets() {
    static SecretFile file;
    return file;
}

} // namespace rt
