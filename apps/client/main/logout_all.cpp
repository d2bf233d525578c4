#include "main/logout_all.h"

#include "discord/api/server.h"
#include "discord/api/users.h"
#include "local/accounts.h"
#include "local/data_folders.h"
#include "net/runtime.h"
#include "platform/secret_store.h"

namespace accounts {
namespace {

net::Task<> tell_server(std::string token) {
  co_await net::within(std::chrono::seconds(10), discord::http::logout(discord::http::ApiClient(std::move(token))));
}

}

void end_login(std::string token) {
  net::run_loop(tell_server(std::move(token)));
}

void logout_all() {
  const std::string server = load_server(data_folders::config() / "server");
  discord::server::set_base_url(server);
  Saved saved = load(data_folders::config() / "accounts.json");
  for (const Account& account : std::vector(saved.list)) {
    const auto token = login(account.id, server);
    if (!token) {
      forget_login(account.id);  // it may have one for another server
      continue;
    }
    end_login(*token);
    forget(saved, account.id);
  }
  secret_store::wait_until_done();
}

}
