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
#include "discord/addresses.h"
#include "discord/api/server.h"
#include "discord/model/user.h"
#include "local/data_folders.h"

namespace accounts {

static bool read(json::Reader&, Account&);
static void write(json::Writer&, const Account&);

namespace {

using json::field;

// Older versions know neither of the two "server" fields. They read the ids, and take the server from a file of its
// own.
constexpr json::Fields account_fields{
    json::Field<Account>{"id", [](json::Reader& reader, Account& account) { return read(reader, account.id.user); },
                         [](json::Writer& writer, const Account& account) { write(writer, account.id.user); }},
    field<&Account::username>("username"),
    field<&Account::global_name>("global_name"),
    field<&Account::avatar>("avatar"),
    json::Field<Account>{"server",
                         [](json::Reader& reader, Account& account) { return read(reader, account.id.server); },
                         [](json::Writer& writer, const Account& account) { write(writer, account.id.server); }},
};

struct Written {
  std::vector<Account> list;
  std::optional<Snowflake> active;
  std::string server;  // of the active one
};

constexpr json::Fields written_fields{
    field<&Written::list>("list"),
    field<&Written::active>("active"),
    field<&Written::server>("server"),
};

std::filesystem::path server_file(const Saved& saved) {
  return saved.file.parent_path() / "server";
}

// Older versions saved no server with an account. They only used accounts of the last server.
void take_over(Saved& saved) {
  const std::string server = load_server(server_file(saved));
  const auto is_older = [](const Account& account) { return account.id.server.empty(); };
  if (saved.active && saved.active->server.empty()) saved.active->server = server;
  if (std::ranges::none_of(saved.list, is_older)) return;
  for (Account& account : std::exchange(saved.list, {})) {
    if (is_older(account)) {
      account.id.server = server;
      data_folders::take_over_files(account.id);
    }
    if (!std::ranges::count(saved.list, account.id, &Account::id)) saved.list.push_back(std::move(account));
  }
  save(saved);
}

std::optional<std::string> given(const std::string& text) {
  return text.empty() ? std::nullopt : std::optional(text);
}

std::string entry_name(Snowflake user) {
  return "discord-token:" + to_string(user);
}

secret_store::Entry entry(const AccountId& id) {
  return {entry_name(id.user), id.server};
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
  Written written;
  if (!written_fields.read(reader, written, "Saved") || !reader.finish()) written = {};
  Saved saved{.list = std::move(written.list), .file = std::move(file)};
  if (written.active) saved.active = {std::move(written.server), *written.active};
  take_over(saved);
  return saved;
}

void save(const Saved& saved) {
  if (saved.file.empty()) return;
  Written written{.list = saved.list};
  if (saved.active) {
    written.active = saved.active->user;
    written.server = saved.active->server;
  }
  json::Writer writer(json::Layout::Pretty);
  written_fields.write(writer, written);
  files::keep(saved.file, writer.take());
}

void activate(Saved& saved, const AccountId& id) {
  const bool is_known = std::ranges::count(saved.list, id, &Account::id) > 0;
  if (is_known && saved.active == id) return;
  if (!is_known) saved.list.push_back({.id = id});
  saved.active = id;
  save(saved);
  if (!saved.file.empty()) save_server(server_file(saved), id.server);
}

void refresh(Saved& saved, const AccountId& id, const discord::model::User& user) {
  const auto account = std::ranges::find(saved.list, id, &Account::id);
  if (account == saved.list.end()) return;
  const auto name = given(user.global_name), avatar = given(user.avatar);
  if (account->username == user.username && account->global_name == name && account->avatar == avatar) return;
  *account = {id, user.username, name, avatar};
  save(saved);
}

void forget(Saved& saved, const AccountId& id) {
  secret_store::forget(entry(id));
  std::erase_if(saved.list, [&](const Account& account) { return account.id == id; });
  if (!saved.file.empty()) {
    const files::Path drafts = data_folders::drafts_of_account(id);
    const auto unsent = files::read(drafts);
    files::remove_tree(data_folders::of_account(id));
    files::remove_tree(data_folders::cache_of_account(id));
    const auto may_own_older_files = [&](const Account& account) { return account.id.user == id.user; };
    if (std::ranges::none_of(saved.list, may_own_older_files)) data_folders::remove_older_files(id);
    if (unsent) files::keep(drafts, *unsent);
  }
  if (saved.active == id) saved.active.reset();
  save(saved);
}

void keep_login(const AccountId& id, const std::string& token, secret_store::Answer answer) {
  secret_store::keep(entry(id), token, [answer = std::move(answer)](const Result<void, secret_store::Refusal>& kept) {
    if (!kept)
      log::warn("talverno::accounts", "accounts: couldn't keep the login in the OS credential store: {}",
                kept.error().text);
    answer(kept);
  });
}

Result<std::string, secret_store::WhyMissing> login(const AccountId& id, secret_store::Ask ask) {
  return secret_store::find(entry(id), ask);
}

std::vector<std::string> servers_with_login(Snowflake user) {
  return secret_store::servers(entry_name(user));
}

void move(Saved& saved, const AccountId& from, const AccountId& to) {
  const auto account = std::ranges::find(saved.list, from, &Account::id);
  if (from == to || account == saved.list.end()) return;
  account->id = to;
  if (!saved.file.empty()) data_folders::move_account(from, to);
  save(saved);
}

void forget_logins_everywhere(Snowflake user) {
  secret_store::forget_everywhere(entry_name(user));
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
  return discord::server::normalised(files::read(file).value_or("")).value_or(std::string(discord::addresses::WEB));
}

void save_server(const std::filesystem::path& file, std::string_view address) {
  if (!file.empty()) files::keep(file, std::string(address));
}

}
