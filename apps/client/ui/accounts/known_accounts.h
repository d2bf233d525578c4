#pragma once

#include <string>
#include <vector>

#include "app/app.h"
#include "discord/model/account_id.h"
#include "discord/model/user.h"

namespace ui::accounts {

struct KnownAccount {
  discord::model::AccountId id;
  discord::model::User user;
  std::string server{};  // as people write it; empty if all accounts are on the same one
};

// The accounts saved on this machine; in the demo, the one that is signed in.
std::vector<KnownAccount> known_accounts(App&);
bool is_active(App&, const discord::model::AccountId&);

}
