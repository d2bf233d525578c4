/*
 * Makes, imports and uses P-256 keys through libcrypto. A private scalar first becomes a key pair,
 * whose two halves are then imported as one EVP_PKEY; a verifier imports only the public point.
 * Signing and verifying both hash the labelled content themselves and give libcrypto the finished
 * digest, so the two must label and hash alike.
 */
#include "voice/mls/signing_key.h"

#include <openssl/bn.h>
#include <openssl/core_names.h>
#include <openssl/err.h>
#include <openssl/evp.h>
#include <openssl/param_build.h>

#include "voice/mls/crypto.h"
#include "voice/mls/curve.h"
#include "voice/mls/libcrypto.h"

namespace voice::mls {
namespace {

using Key = Owned<EVP_PKEY, EVP_PKEY_free>;
using Operation = Owned<EVP_PKEY_CTX, EVP_PKEY_CTX_free>;

// A DER sequence of two integers: each takes 2 bytes of header and at most 33 of content, and the
// sequence has 2 of its own, so 2 + 2 * 35 = 72.
constexpr size_t LONGEST_SIGNATURE = 72;

// Null: the point isn't on the curve.
Key import_key(std::string_view point, const BIGNUM* scalar) {
  // The builder only refers to the point and the scalar until OSSL_PARAM_BLD_to_param copies them,
  // so both must live until then.
  const Owned<OSSL_PARAM_BLD, OSSL_PARAM_BLD_free> builder(OSSL_PARAM_BLD_new());
  must(builder && OSSL_PARAM_BLD_push_utf8_string(builder.get(), OSSL_PKEY_PARAM_GROUP_NAME, "P-256", 0));
  must(OSSL_PARAM_BLD_push_octet_string(builder.get(), OSSL_PKEY_PARAM_PUB_KEY, point.data(), point.size()));
  if (scalar) must(OSSL_PARAM_BLD_push_BN(builder.get(), OSSL_PKEY_PARAM_PRIV_KEY, scalar));
  const Owned<OSSL_PARAM, OSSL_PARAM_free> parameters(OSSL_PARAM_BLD_to_param(builder.get()));
  const Operation import(EVP_PKEY_CTX_new_from_name(nullptr, "EC", nullptr));
  must(parameters && import && EVP_PKEY_fromdata_init(import.get()) > 0);
  EVP_PKEY* key = nullptr;
  // The result shows in `key` alone, which stays null on failure. It is left to the callers to
  // deal with null.
  EVP_PKEY_fromdata(import.get(), &key, scalar ? EVP_PKEY_KEYPAIR : EVP_PKEY_PUBLIC_KEY, parameters.get());
  return Key(key);
}

}

SigningKey SigningKey::generate() {
  // Draws again whenever from_scalar finds that the random bytes are no valid private key.
  while (true)
    if (auto key = from_scalar(random_secret())) return std::move(*key);
}

std::optional<SigningKey> SigningKey::from_scalar(std::string_view big_endian) {
  auto pair = key_pair_of(big_endian);
  if (!pair) return {};
  // A secure number's copies in the parameters are wiped too.
  const Owned<BIGNUM, BN_clear_free> scalar(BN_secure_new());
  must(scalar && BN_bin2bn(in(big_endian), int(big_endian.size()), scalar.get()));
  SigningKey key;
  key.key_ = import_key(pair->public_key, scalar.get());
  must(key.key_ != nullptr);
  // Moved only now, since import_key reads the same string.
  key.public_key_ = std::move(pair->public_key);
  return key;
}

std::string SigningKey::sign(std::string_view label, std::string_view content) const {
  const std::string digest = hash(labelled(label, content));
  const Operation signing(EVP_PKEY_CTX_new_from_pkey(nullptr, key_.get(), nullptr));
  must(signing && EVP_PKEY_sign_init(signing.get()) > 0);
  std::string signature(LONGEST_SIGNATURE, 0);
  // Goes in as the room there is and comes back as the length used, which varies from one
  // signature to the next.
  size_t size = signature.size();
  must(EVP_PKEY_sign(signing.get(), out(signature.data()), &size, in(digest), digest.size()) > 0);
  signature.resize(size);
  return signature;
}

bool verify(std::string_view public_key, std::string_view label, std::string_view content, std::string_view signature) {
  // Must come first: import_key gives null for a point that isn't on the curve, and the `must`
  // below would then fail on a stranger's input.
  if (!is_point(public_key)) return false;
  const Key key = import_key(public_key, nullptr);
  const std::string digest = hash(labelled(label, content));
  const Operation check(EVP_PKEY_CTX_new_from_pkey(nullptr, key.get(), nullptr));
  must(check && EVP_PKEY_verify_init(check.get()) > 0);
  // Only 1 means a good signature. A malformed one may give a negative number instead of 0, and
  // both count as false.
  if (EVP_PKEY_verify(check.get(), in(signature), signature.size(), in(digest), digest.size()) == 1) return true;
  ERR_clear_error();  // otherwise TLS on this thread would take the error for its own
  return false;
}

}
