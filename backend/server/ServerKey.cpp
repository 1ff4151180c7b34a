#include "backend/server/ServerKey.h"

#include <openssl/ec.h>
#include <openssl/pem.h>
#include <openssl/rand.h>
#include <stdexcept>

#include "engine/storage/Encoding.h"
#include "engine/storage/Files.h"

namespace backend {
namespace {

void Require(bool isDone, const char* what) {
    if (!isDone) throw std::runtime_error(std::string("The server's key: ") + what);
}

}  // namespace

ServerKey::ServerKey(const std::filesystem::path& file) {
    if (const auto text = engine::Files::Read(file)) {
        Read(*text);
        return;
    }
    Make();
    const bool isWritten = engine::Files::WriteKeepingOld(file, Write(), {}, engine::Files::Readers::OwnerAlone);
    Require(isWritten, "it cannot be written");
}

void ServerKey::Read(const std::string& text) {
    const std::unique_ptr<BIO, Free> from(BIO_new_mem_buf(text.data(), static_cast<int>(text.size())));
    key_.reset(PEM_read_bio_PrivateKey(from.get(), nullptr, nullptr, nullptr));
    certificate_.reset(PEM_read_bio_X509(from.get(), nullptr, nullptr, nullptr));
    // Another one would be another server to every game.
    Require(key_ && certificate_ && X509_check_private_key(certificate_.get(), key_.get()) == 1, "its file is damaged");
}

void ServerKey::Make() {
    constexpr long kYears = 100L * 365 * 24 * 3600;
    key_.reset(EVP_EC_gen("P-256"));
    certificate_.reset(X509_new());
    Require(key_ && certificate_, "it cannot be made");
    X509* const made = certificate_.get();
    uint32_t serial = 0;
    RAND_bytes(reinterpret_cast<unsigned char*>(&serial), sizeof serial);
    ASN1_INTEGER_set(X509_get_serialNumber(made), static_cast<long>(serial));
    X509_set_version(made, X509_VERSION_3);
    X509_gmtime_adj(X509_getm_notBefore(made), -24L * 3600);
    X509_gmtime_adj(X509_getm_notAfter(made), kYears);
    X509_set_pubkey(made, key_.get());
    X509_NAME* const name = X509_get_subject_name(made);
    X509_NAME_add_entry_by_txt(name, "CN", MBSTRING_ASC, reinterpret_cast<const unsigned char*>("wainwright"), -1, -1,
                               0);
    X509_set_issuer_name(made, name);
    Require(X509_sign(made, key_.get(), EVP_sha256()) > 0, "it signs nothing");
}

std::string ServerKey::Write() const {
    const std::unique_ptr<BIO, Free> to(BIO_new(BIO_s_mem()));
    PEM_write_bio_PrivateKey(to.get(), key_.get(), nullptr, nullptr, 0, nullptr, nullptr);
    PEM_write_bio_X509(to.get(), certificate_.get());
    char* text = nullptr;
    const long size = BIO_get_mem_data(to.get(), &text);
    return {text, static_cast<size_t>(size)};
}

std::string ServerKey::Pin() const {
    unsigned char* bytes = nullptr;
    const int size = i2d_PUBKEY(key_.get(), &bytes);
    Require(size > 0, "it has no public part");
    const std::string key(reinterpret_cast<const char*>(bytes), static_cast<size_t>(size));
    OPENSSL_free(bytes);
    return engine::ToBase64(engine::Sha256(key));
}

}  // namespace backend
