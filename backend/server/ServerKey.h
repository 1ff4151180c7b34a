#pragma once
#include <filesystem>
#include <memory>
#include <openssl/x509.h>
#include <string>

namespace backend {

/// The key by which games know their server again, with a certificate that nobody needs to have signed.
class ServerKey {
public:
    /// Made at the first start, in a file that only its owner can read.
    explicit ServerKey(const std::filesystem::path& file);

    /// The SHA-256 of the public key in Base64. It stands behind the server's address.
    std::string Pin() const;
    X509* Certificate() const { return certificate_.get(); }
    EVP_PKEY* PrivateKey() const { return key_.get(); }

private:
    struct Free {
        void operator()(X509* certificate) const { X509_free(certificate); }
        void operator()(EVP_PKEY* key) const { EVP_PKEY_free(key); }
        void operator()(BIO* text) const { BIO_free(text); }
    };
    void Read(const std::string& text);
    void Make();
    std::string Write() const;

    std::unique_ptr<EVP_PKEY, Free> key_;
    std::unique_ptr<X509, Free> certificate_;
};

}  // namespace backend
