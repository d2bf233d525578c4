#include "platform/sealed_file.h"

#include <array>
#include <atomic>
#include <chrono>
#include <future>
#include <thread>

#include <pthread.h>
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

std::atomic<const Key*> found = nullptr;

void look(secret_store::Ask ask) {
  static Key key;
  if (sodium_init() < 0) return;
  randombytes_buf(key.data(), key.size());
  size_t size = 0;
  const auto known = secret_store::find_key({KEY_NAME}, to_hex(key), ask);
  if (known && sodium_hex2bin(key.data(), key.size(), known->data(), known->size(), nullptr, &size, nullptr) == 0 &&
      size == key.size())
    found = &key;
}

void look_until_found(std::promise<void> has_looked) {
  constexpr std::chrono::seconds BETWEEN_LOOKS{4};
  pthread_setname_np(pthread_self(), "talverno-keys");
  look(secret_store::Ask::Nobody);  // only the login may ask the user
  has_looked.set_value();
  while (!found) {
    std::this_thread::sleep_for(BETWEEN_LOOKS);
    look(secret_store::Ask::Access);
  }
}

// Early calls wait a little for the first search, which may take long while the desktop asks its user something.
const Key* key() {
  constexpr std::chrono::seconds PATIENCE{3};
  static const auto last_moment = std::chrono::steady_clock::now() + PATIENCE;
  static const std::shared_future<void> first_look = [] {
    std::promise<void> has_looked;
    auto looked = has_looked.get_future().share();
    std::thread(look_until_found, std::move(has_looked)).detach();
    return looked;
  }();
  first_look.wait_until(last_moment);
  return found;
}

uint8_t* bytes_of(std::string& text) {
  return reinterpret_cast<uint8_t*>(text.data());
}
const uint8_t* bytes_of(std::string_view text) {
  return reinterpret_cast<const uint8_t*>(text.data());
}

std::string sealed(std::string_view bytes) {
  std::string file(MAGIC);
  file.resize(MAGIC.size() + NONCE + bytes.size() + SEAL);
  uint8_t* const nonce = bytes_of(file) + MAGIC.size();
  randombytes_buf(nonce, NONCE);
  crypto_aead_xchacha20poly1305_ietf_encrypt(nonce + NONCE, nullptr, bytes_of(bytes), bytes.size(), nullptr, 0, nullptr,
                                             nonce, key()->data());
  return file;
}

}

bool is_unlocked() {
  return found;
}

bool write(const std::filesystem::path& path, std::string_view bytes) {
  return !path.empty() && key() && files::replace(path, sealed(bytes));
}

bool keep(const std::filesystem::path& path, std::string_view bytes) {
  if (path.empty() || !key()) return false;
  files::keep(path, sealed(bytes));
  return true;
}

std::optional<std::string> read(const std::filesystem::path& path) {
  const auto file = key() ? files::read(path) : std::nullopt;
  if (!file || !file->starts_with(MAGIC) || file->size() < MAGIC.size() + NONCE + SEAL) return {};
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
