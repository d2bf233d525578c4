#pragma once

#include <memory>

#include "app/app.h"
#include "base/type_key.h"
#include "discord/model/account_id.h"

// What a user has typed or begun belongs to their login. It waits while another account is in use, or while the service
// has ended the login, and goes when its user logs out.
namespace app {

using discord::model::AccountId;

void* login_slot(App&, const char* key, std::shared_ptr<void> (*make)());

// The one value of that type for the account in use, made when first asked for.
template <class State> State& login_state(App& app) {
  return *static_cast<State*>(
      login_slot(app, &base::type_key<State>, [] { return std::shared_ptr<void>(std::make_shared<State>()); }));
}

void forget_login(App&, const AccountId&);  // its drafts, too

}
