#include "platform/sealed_file.h"

#include <array>
#include <atomic>
#include <future>

#include <sodium.h>

#include "base/files.h"
#include "platform/secret_store.h"

namespace sealed_file {
namespace {

constexpr std::string_view MAGIC = "TVS1";
constexpr size_t NONCE = crypto_aead_xchacha20poly1305_ietf_NPUBBYTES;
constexpr size_t SEAL = crypto_aead_xchacha20poly1305_ietf_ABYTES;

using Key = std::array<uint8_t, crypto_aead_xchacha20poly1305_ietf_KEYBYTES>;

std::string to_hex(const Key& key) {
  std::string text(2 * key.size() + 1, 0);
  sodium_bin2hex(text.data(), text.size(), key.data(), key.size());
  text.pop_back();
  return text;
}

constexpr char KEY_NAME[] = "cache-key";

std::optional<Key> find_key() {
  const secret_store::Entry entry{KEY_NAME};
  Key key;
  if (sodium_init() < 0) return {};
  if (const auto known = secret_store::find(entry)) {
    size_t size = 0;
    const int done = sodium_hex2bin(key.data(), key.size(), known->data(), known->size(), nullptr, &size, nullptr);
    if (done == 0 && size == key.size()) return key;
  }
  randombytes_buf(key.data(), key.size());
  std::promise<bool> is_kept;
  secret_store::keep(entry, to_hex(key), [&](const auto& kept) { is_kept.set_value(kept.has_value()); });
  if (!is_kept.get_future().get()) return {};
  return key;
}

std::atomic<bool> unlocked = false;

const std::optional<Key>& key() {
  static const std::optional<Key> found = find_key();
  unlocked = true;
  return found;
}

uint8_t* bytes_of(std::string& text) {
  return reinterpret_cast<uint8_t*>(text.data());
}
const uint8_t* bytes_of(std::string_view text) {
  return reinterpret_cast<const uint8_t*>(text.data());
}

}

bool is_unlocked() {
  return unlocked;
}

bool write(const std::filesystem::path& path, std::string_view bytes, files::Until until) {
  if (path.empty() || !key()) return false;
  std::string file(MAGIC);
  file.resize(MAGIC.size() + NONCE + bytes.size() + SEAL);
  uint8_t* const nonce = bytes_of(file) + MAGIC.size();
  randombytes_buf(nonce, NONCE);
  crypto_aead_xchacha20poly1305_ietf_encrypt(nonce + NONCE, nullptr, bytes_of(bytes), bytes.size(), nullptr, 0, nullptr,
                                             nonce, key()->data());
  return files::replace(path, file, until);
}

std::optional<std::string> read(const std::filesystem::path& path) {
  const auto file = files::read(path);
  if (!file || !file->starts_with(MAGIC) || file->size() < MAGIC.size() + NONCE + SEAL || !key()) return {};
  const std::string_view nonce = std::string_view(*file).substr(MAGIC.size(), NONCE);
  const std::string_view sealed = std::string_view(*file).substr(MAGIC.size() + NONCE);
  std::string bytes(sealed.size() - SEAL, 0);
  const int done = crypto_aead_xchacha20poly1305_ietf_decrypt(
      bytes_of(bytes), nullptr, nullptr, bytes_of(sealed), sealed.size(), nullptr, 0, bytes_of(nonce), key()->data());
  return done == 0 ? std::optional(std::move(bytes)) : std::nullopt;
}

void forget_key() {
  secret_store::forget({KEY_NAME});
}

}
