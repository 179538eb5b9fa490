#include "runtime/data/Digest.h"

#include <openssl/evp.h>

namespace rt {

namespace {
// Returns the digest of `bytes` as lower-case hexadecimal text. A digest is a short checksum. The game uses it for example to
// sign requests to servers.
std::string digest(std::string_view bytes, const EVP_MD* algorithm) {
    // Calculate the digest. OpenSSL writes its bytes to `hash` and their number to `size`.
    unsigned char hash[EVP_MAX_MD_SIZE];
    unsigned int size = 0;
    EVP_Digest(bytes.data(), bytes.size(), hash, &size, algorithm, nullptr);

    // Write each byte as two digits. For example, 175 becomes "af".
    constexpr char digits[] = "0123456789abcdef";
    std::string text;
    for (unsigned int i = 0; i < size; ++i) text.append({digits[hash[i] >> 4], digits[hash[i] & 15]});
    return text;
}
} // namespace

std::string md5(std::string_view bytes) { return digest(bytes, EVP_md5()); }
std::string sha1(std::string_view bytes) { return digest(bytes, EVP_sha1()); }

} // namespace rt
