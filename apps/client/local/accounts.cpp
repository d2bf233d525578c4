#include "local/accounts.h"

#include <algorithm>
#include <array>

#include <sodium.h>

#include "base/files.h"
#include "base/json/record.h"
#include "base/log.h"
#include "base/text/characters.h"
#include "base/text/encodings.h"
#include "base/text/strings.h"
#include "discord/api/server.h"
#include "discord/model/user.h"
#include "local/data_folders.h"
#include "platform/secret_store.h"

namespace accounts {

static bool read(json::Reader&, Account&);
static void write(json::Writer&, const Account&);

namespace {

using json::field;

constexpr json::Fields account_fields{
    field<&Account::id>("id"),
    field<&Account::username>("username"),
    field<&Account::global_name>("global_name"),
    field<&Account::avatar>("avatar"),
};

constexpr json::Fields saved_fields{
    field<&Saved::list>("list"),
    field<&Saved::active>("active"),
};

std::optional<std::string> given(const std::string& text) {
  return text.empty() ? std::nullopt : std::optional(text);
}

std::string entry_name(Snowflake id) {
  return "discord-token:" + to_string(id);
}

}

static bool read(json::Reader& reader, Account& account) {
  return account_fields.read(reader, account, "Account");
}
static void write(json::Writer& writer, const Account& account) {
  account_fields.write(writer, account);
}

Saved load(std::filesystem::path file) {
  const std::string text = files::read(file).value_or("");
  json::Reader reader(text);
  Saved saved;
  if (!saved_fields.read(reader, saved, "Saved") || !reader.finish()) saved = {};
  saved.file = std::move(file);
  return saved;
}

bool save(const Saved& saved) {
  if (saved.file.empty()) return true;
  json::Writer writer(json::Layout::Pretty);
  saved_fields.write(writer, saved);
  return files::replace(saved.file, writer.take());
}

void activate(Saved& saved, Snowflake id) {
  const bool is_known = std::ranges::count(saved.list, id, &Account::id) > 0;
  if (is_known && saved.active == id) return;
  if (!is_known) saved.list.push_back({.id = id});
  saved.active = id;
  save(saved);
}

void refresh(Saved& saved, const discord::model::User& user) {
  const auto account = std::ranges::find(saved.list, user.id, &Account::id);
  if (account == saved.list.end()) return;
  const auto name = given(user.global_name), avatar = given(user.avatar);
  if (account->username == user.username && account->global_name == name && account->avatar == avatar) return;
  *account = {user.id, user.username, name, avatar};
  save(saved);
}

void forget(Saved& saved, Snowflake id) {
  forget_login(id);
  if (!saved.file.empty()) {
    files::remove_tree(data_folders::of_account(id));
    files::remove_tree(data_folders::cache_of_account(id));
  }
  std::erase_if(saved.list, [=](const Account& account) { return account.id == id; });
  if (saved.active == id) saved.active.reset();
  save(saved);
}

void keep_login(Snowflake id, const std::string& token, const std::string& server, std::function<void()> refused) {
  secret_store::keep({entry_name(id), server}, token, [refused = std::move(refused)](const Result<void>& kept) {
    if (kept) return;
    log::warn("talverno::accounts", "accounts: couldn't keep the login in the OS credential store: {}",
              kept.error().text);
    refused();
  });
}

std::optional<std::string> login(Snowflake id, const std::string& server) {
  return secret_store::find({entry_name(id), server});
}

void forget_login(Snowflake id) {
  secret_store::forget(entry_name(id));
}

std::optional<Snowflake> owner(std::string_view token) {
  const auto id = text::from_base64(token.substr(0, token.find('.')));
  return id ? discord::model::id_from(*id) : std::nullopt;
}

std::string fingerprint(std::string_view token) {
  constexpr size_t ENOUGH = 4;
  if (token.empty()) return {};
  std::array<char, crypto_hash_sha256_BYTES> digest;
  crypto_hash_sha256(reinterpret_cast<uint8_t*>(digest.data()), reinterpret_cast<const uint8_t*>(token.data()),
                     token.size());
  return text::hex({digest.data(), ENOUGH});
}

std::string load_server(const std::filesystem::path& file) {
  const std::string address(text::trim(files::read(file).value_or("")));
  return discord::server::normalised(address.empty() ? discord::server::DEFAULT_ADDRESS : address)
      .value_or(std::string(discord::server::DEFAULT_ADDRESS));
}

void save_server(const std::filesystem::path& file, std::string_view address) {
  if (!file.empty() && !files::replace(file, address))
    log::warn("talverno::accounts", "login: couldn't save the server address: {}", file.string());
}

}
