#include "main/logout_all.h"

#include "base/files.h"
#include "discord/api/users.h"
#include "local/accounts.h"
#include "local/data_folders.h"
#include "net/runtime.h"
#include "platform/secret_store.h"

namespace accounts {
namespace {

net::Task<> tell_server(discord::http::ApiClient api) {
  co_await net::within(std::chrono::seconds(10), discord::http::logout(std::move(api)));
}

}

void end_login(std::string server, std::string token) {
  net::run_loop(tell_server(discord::http::ApiClient(std::move(token), std::move(server))));
}

void logout_all() {
  Saved saved = load(data_folders::config() / "accounts.json");
  const std::vector<Account> list = saved.list;
  for (const Account& account : list) {
    const auto token = login(account.id);
    if (!token) continue;
    end_login(account.id.server, *token);
    files::remove_tree(data_folders::drafts_of_account(account.id));
    forget(saved, account.id);
  }
  for (const Account& account : list) forget_logins_everywhere(account.id.user);  // those of older versions, too
  secret_store::wait_until_done();
}

}
