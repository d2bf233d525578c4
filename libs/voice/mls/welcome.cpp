/*
 * Seals the secrets of a group for its newcomers and opens them again on their side. The group
 * info is encrypted once, under a key and nonce derived from the joiner secret, and the joiner
 * secret is then sealed to the init key of each newcomer. Opening runs the other way: find the own
 * entry, open it with the init key pair, derive the same key and nonce, and decrypt the group
 * info.
 */
#include "voice/mls/welcome.h"

#include <algorithm>

#include "voice/mls/key_package.h"
#include "voice/mls/key_schedule.h"

namespace voice::mls {
namespace {

constexpr std::string_view LABEL = "Welcome", NO_PRE_SHARED_KEYS;
// Two hashes, each behind a one-byte length, then the byte that says a path secret is present and
// the one-byte length of the empty list. Hashes of 32 bytes would make it 2 * 33 + 2 = 68.
constexpr size_t GROUP_SECRETS_SIZE = 2 * (1 + HASH_SIZE) + 2;

struct InfoKeys {
  Secret key, nonce;
};

InfoKeys info_keys(const Secret& joiner) {
  const Secret secret = welcome_secret(joiner);
  return {expand_with_label(secret, "key", {}, KEY_SIZE), expand_with_label(secret, "nonce", {}, NONCE_SIZE)};
}

Secret read_secret(Reader& reader) {
  const std::string_view bytes = reader.opaque();
  reader.require(bytes.size() == HASH_SIZE);
  return reader.failed() ? Secret() : Secret(bytes);
}

bool read_group_secrets(std::string_view bytes, OpenedWelcome& opened) {
  Reader reader(bytes);
  opened.joiner = read_secret(reader);
  if (reader.present()) opened.path_secret = read_secret(reader);
  return reader.opaque() == NO_PRE_SHARED_KEYS && reader.finished();
}

}

Welcome seal_welcome(const GroupInfo& info, const Secret& joiner, std::span<const Newcomer> newcomers) {
  const auto [key, nonce] = info_keys(joiner);
  Welcome welcome{.encrypted_group_info = Cipher(key).seal(nonce, {}, encode(info))};
  // The ciphertext is part of what binds each envelope, so the group info must be sealed first,
  // and open_welcome() must pass the same bytes.
  const Envelope envelope(LABEL, welcome.encrypted_group_info);
  for (const auto& [package, path_secret] : newcomers) {
    Writer secrets;
    secrets.bytes.reserve(GROUP_SECRETS_SIZE);  // growing would leave copies behind
    write_each(secrets, joiner, std::optional(path_secret), NO_PRE_SHARED_KEYS);
    welcome.secrets.push_back({reference_of(*package), envelope.seal(package->init_key, secrets.bytes)});
    wipe(secrets.bytes);
  }
  return welcome;
}

const EncryptedGroupSecrets* secrets_for(const Welcome& welcome, std::string_view reference) {
  const auto found = std::ranges::find(welcome.secrets, reference, &EncryptedGroupSecrets::new_member);
  return found == welcome.secrets.end() ? nullptr : &*found;
}

Result<OpenedWelcome> open_welcome(const Welcome& welcome, const KeyPackage& package, const KeyPair& init) {
  if (welcome.cipher_suite != CIPHER_SUITE) return refused("the welcome is of another cipher suite");
  const EncryptedGroupSecrets* own = secrets_for(welcome, reference_of(package));
  if (!own) return refused("the welcome is for somebody else");
  auto secrets = Envelope(LABEL, welcome.encrypted_group_info).open(init, own->secrets);
  if (!secrets) return refused("the welcome's secrets don't open");

  OpenedWelcome opened;
  const bool are_readable = read_group_secrets(*secrets, opened);
  // Wiped before the result is looked at, so that the plaintext goes on the failing path too.
  wipe(*secrets);
  if (!are_readable) return refused("the welcome's secrets are malformed, or name a pre-shared key");

  const auto [key, nonce] = info_keys(opened.joiner);
  auto info = Cipher(key).open(nonce, {}, welcome.encrypted_group_info).and_then(decode<GroupInfo>);
  if (!info) return refused("the welcome's group info is unreadable");
  opened.info = std::move(*info);
  return opened;
}

}
