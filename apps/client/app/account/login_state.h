#pragma once

#include <memory>

#include "app/app.h"
#include "base/type_key.h"
#include "discord/model/account_id.h"

// What a user has typed or begun belongs to their login. It is kept while another account is in use, or after the
// service has ended the login, and is deleted when the user logs out.
namespace app {

using discord::model::AccountId;

AccountId account_in_use(App&);  // an empty one before a login is known
void* login_slot(App&, const AccountId&, const char* key, std::shared_ptr<void> (*make)());

// The one value of that type for an account, made when first asked for.
template <class State> State& login_state(App& app, const AccountId& account) {
  return *static_cast<State*>(login_slot(app, account, &base::type_key<State>,
                                         [] { return std::shared_ptr<void>(std::make_shared<State>()); }));
}
template <class State> State& login_state(App& app) {
  return login_state<State>(app, account_in_use(app));
}

void forget_login(App&, const AccountId&);  // and its drafts

}
