/*
 * Turns the saved accounts into what the account lists show, and tells which of them is active.
 * Both the switcher and the manage dialog build their rows from these two functions, so they agree
 * on names, servers and the current account.
 */
#include "ui/accounts/known_accounts.h"

#include <algorithm>

#include "app/account/session.h"
#include "local/accounts.h"
#include "store/store.h"
#include "store/users.h"

namespace ui::accounts {
namespace {

using ::accounts::Account, discord::model::AccountId;

std::string host_of(const std::string& server) {
  const size_t scheme = server.find("://");
  return scheme == server.npos ? server : server.substr(scheme + 3);
}

}

std::vector<KnownAccount> known_accounts(App& app) {
  std::vector<KnownAccount> known;
  const auto& saved = app.state<::accounts::Saved>().list;
  const std::string& here = app.state<app::Session>().server;
  // On an empty list the condition is never evaluated, so `front()` isn't reached.
  const bool is_one_server =
      std::ranges::all_of(saved, [&](const Account& account) { return account.id.server == saved.front().id.server; });
  for (const Account& account : saved) {
    const bool is_here = account.id.server == here;  // a picture is requested from its own server only
    known.push_back({account.id,
                     {.id = account.id.user,
                      .username = account.username,
                      .global_name = account.global_name.value_or(""),
                      .avatar = is_here ? account.avatar.value_or("") : ""},
                     is_one_server ? "" : host_of(account.id.server)});
  }
  // Applies only if nothing is saved.
  if (const auto& me = app.store()->me; known.empty() && me) known.push_back({{here, me->id}, *me});
  return known;
}

bool is_active(App& app, const AccountId& account) {
  const auto& active = app.state<::accounts::Saved>().active;
  // Without a recorded active account the user id alone decides, and the server isn't compared.
  return active ? *active == account : store::is_me(app.store(), account.user);
}

}
