/*
 * Makes the key package by which somebody can be added to a group, and checks those of others as
 * well as the leaves of a tree. Signatures nest: the leaf is signed first, then the package around
 * it, and checking a package verifies both.
 */
#include "voice/mls/key_package.h"

#include <algorithm>

#include "voice/mls/crypto.h"
#include "voice/mls/signing_key.h"

namespace voice::mls {
namespace {

constexpr std::string_view LEAF_LABEL = "LeafNodeTBS", PACKAGE_LABEL = "KeyPackageTBS";
constexpr uint16_t LAST_DEFAULT_EXTENSION = 5;  // these need no mention among the capabilities

std::string signed_content(const LeafNode& leaf, std::string_view group_id, LeafIndex index) {
  return to_be_signed(leaf) + (leaf.source == LeafNode::FromKeyPackage ? "" : encode(group_id, index));
}

// A leaf may carry extensions of types 1 to 5 unlisted; one of type 6 has to be among its
// capabilities.
bool supports_itself(const LeafNode& leaf) {
  const Capabilities& can = leaf.capabilities;
  return std::ranges::count(can.credentials, BASIC_CREDENTIAL) &&
         std::ranges::all_of(leaf.extensions, [&](const Extension& extension) {
           return extension.type <= LAST_DEFAULT_EXTENSION || std::ranges::count(can.extensions, extension.type);
         });
}

}

OwnKeyPackage make_key_package(std::string identity, const SigningKey& key) {
  // Two pairs, because check() refuses a package whose init key is also its leaf's encryption key.
  OwnKeyPackage own{.init = generate_key_pair(), .encryption = generate_key_pair()};
  KeyPackage& package = own.package;
  package.init_key = own.init.public_key;
  package.leaf = {
      .encryption_key = own.encryption.public_key,
      .signature_key = key.public_key(),
      .credential = {std::move(identity)},
      .capabilities = {.versions = {VERSION}, .cipher_suites = {CIPHER_SUITE}, .credentials = {BASIC_CREDENTIAL}}};
  // Comes before the package's signature, which covers the leaf together with the leaf's own.
  sign(package.leaf, key, {}, 0);
  package.signature = key.sign(PACKAGE_LABEL, to_be_signed(package));
  return own;
}

std::string reference_of(const KeyPackage& package) {
  return reference_hash("MLS 1.0 KeyPackage Reference", encode(package));
}

Result<void> check(const KeyPackage& package) {
  if (package.cipher_suite != CIPHER_SUITE) return refused("a key package is of another cipher suite");
  // A leaf of another source is signed for a group and a place, and the call at the end has
  // neither to check it against.
  if (package.leaf.source != LeafNode::FromKeyPackage) return refused("a key package holds a group's leaf");
  if (!is_point(package.init_key) || package.init_key == package.leaf.encryption_key)
    return refused("a key package has a bad init key");
  if (!verify(package.leaf.signature_key, PACKAGE_LABEL, to_be_signed(package), package.signature))
    return refused("a key package has a wrong signature");
  return check(package.leaf, {}, 0);
}

// Comes after the last change to the leaf, whose other fields are covered by the signature.
void sign(LeafNode& leaf, const SigningKey& key, std::string_view group_id, LeafIndex index) {
  leaf.signature = key.sign(LEAF_LABEL, signed_content(leaf, group_id, index));
}

// Accepts a leaf of whatever source, so a caller who needs a certain one looks at it first.
Result<void> check(const LeafNode& leaf, std::string_view group_id, LeafIndex index) {
  if (!is_point(leaf.encryption_key)) return refused("a leaf has a bad encryption key");
  if (!supports_itself(leaf)) return refused("a leaf uses what it is not capable of");
  if (!verify(leaf.signature_key, LEAF_LABEL, signed_content(leaf, group_id, index), leaf.signature))
    return refused("a leaf has a wrong signature");
  return {};
}

}
