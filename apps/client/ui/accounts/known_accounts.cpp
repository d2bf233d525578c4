#include "ui/accounts/known_accounts.h"

#include "local/accounts.h"
#include "store/store.h"
#include "store/users.h"

namespace ui::accounts {

std::vector<discord::model::User> known_accounts(App& app) {
  std::vector<discord::model::User> users;
  for (const ::accounts::Account& account : app.state<::accounts::Saved>().list)
    users.push_back({.id = account.id,
                     .username = account.username,
                     .global_name = account.global_name.value_or(""),
                     .avatar = account.avatar.value_or("")});
  if (users.empty() && app.store()->me) users.push_back(*app.store()->me);
  return users;
}

bool is_active(App& app, discord::model::Snowflake account) {
  const auto& active = app.state<::accounts::Saved>().active;
  return active ? *active == account : store::is_me(app.store(), account);
}

}
