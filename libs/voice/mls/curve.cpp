/*
 * Does P-256 arithmetic on libcrypto's low-level curve functions: checks public points, makes key
 * pairs from scalars, and computes Diffie-Hellman secrets. Bytes are checked as they become points
 * or scalars, and both kinds of product come from multiply.
 */
#include "voice/mls/curve.h"

#include <openssl/bn.h>
#include <openssl/crypto.h>
#include <openssl/ec.h>
#include <openssl/err.h>
#include <openssl/obj_mac.h>

#include "voice/mls/libcrypto.h"

namespace voice::mls {
namespace {

using Point = Owned<EC_POINT, EC_POINT_clear_free>;
using Scalar = Owned<BIGNUM, BN_clear_free>;

const EC_GROUP* curve() {
  static const EC_GROUP* const made = EC_GROUP_new_by_curve_name(NID_X9_62_prime256v1);
  return made;
}

Scalar scalar_of(std::string_view bytes) {
  Scalar scalar(BN_bin2bn(in(bytes), int(bytes.size()), nullptr));
  must(scalar != nullptr);
  // Asks libcrypto for its constant-time paths, as these numbers are private keys.
  BN_set_flags(scalar.get(), BN_FLG_CONSTTIME);
  return scalar;
}

// Null unless the point is on the curve, which libcrypto checks as it reads the bytes.
Point point_of(std::string_view bytes) {
  // The first byte is read only once the length is right, so empty input is fine. Compressed
  // points and the one-byte point at infinity are turned away here.
  if (bytes.size() != POINT_SIZE || bytes[0] != POINT_CONVERSION_UNCOMPRESSED) return {};
  Point point(EC_POINT_new(curve()));
  must(point != nullptr);
  if (EC_POINT_oct2point(curve(), point.get(), in(bytes), bytes.size(), nullptr)) return point;
  ERR_clear_error();  // otherwise TLS on this thread would take the error for its own
  return {};
}

// Returns the point times the number. Without a point, the curve's generator is taken.
std::string multiply(const BIGNUM* scalar, const EC_POINT* point) {
  const Point product(EC_POINT_new(curve()));
  // The function can add a multiple of the generator to a multiple of a point. Passing null for
  // one of them leaves a single product.
  must(product &&
       EC_POINT_mul(curve(), product.get(), point ? nullptr : scalar, point, point ? scalar : nullptr, nullptr));
  std::string bytes(POINT_SIZE, 0);
  must(EC_POINT_point2oct(curve(), product.get(), POINT_CONVERSION_UNCOMPRESSED, out(bytes.data()), POINT_SIZE,
                          nullptr) == POINT_SIZE);
  return bytes;
}

}

bool is_point(std::string_view public_key) {
  return point_of(public_key) != nullptr;
}

std::optional<KeyPair> key_pair_of(std::string_view bytes) {
  if (bytes.size() > SCALAR_SIZE) return {};
  const Scalar scalar = scalar_of(bytes);
  // Leaves 1 up to the order minus 1. Zero would give the point at infinity, which encodes to one
  // byte instead of 65 and would fail in multiply.
  if (BN_is_zero(scalar.get()) || BN_cmp(scalar.get(), EC_GROUP_get0_order(curve())) >= 0) return {};
  return KeyPair{Secret(bytes), multiply(scalar.get(), nullptr)};
}

std::optional<Secret> diffie_hellman(const Secret& private_key, std::string_view public_key) {
  const Point point = point_of(public_key);
  if (!point) return {};
  std::string product = multiply(scalar_of(private_key).get(), point.get());
  // Of the 65 bytes, byte 0 is the format, 1 to 32 are x and 33 to 64 are y. The shared secret is
  // x alone, and the whole product is wiped because it still holds a copy.
  const Secret x(std::string_view(product).substr(1, SCALAR_SIZE));
  OPENSSL_cleanse(product.data(), product.size());
  return x;
}

}
