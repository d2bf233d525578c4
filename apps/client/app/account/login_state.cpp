/*
 * Keeps values of any type for each account, apart from the running session, so they outlast a
 * switch to another account. A value is made at its first use and goes when the login is
 * forgotten.
 */
#include "app/account/login_state.h"

#include <map>
#include <unordered_map>

#include "app/account/session.h"
#include "app/messages/drafts.h"
#include "app/requests.h"
#include "app/toasts.h"

namespace app {
namespace {

struct Logins {
  // The inner map compares keys by address, not by their text, so a type must come with the same
  // pointer each time, as type_key gives it.
  std::map<AccountId, std::unordered_map<const char*, std::shared_ptr<void>>> states;
  static constexpr auto lives = Lives::Program;
};

}

AccountId account_in_use(App& app) {
  return app.state<Session>().account.value_or(AccountId{});
}

void* login_slot(App& app, const AccountId& account, const char* key, std::shared_ptr<void> (*make)()) {
  std::shared_ptr<void>& value = app.state<Logins>().states[account][key];
  if (!value) value = make();
  return value.get();
}

void forget_login(App& app, const AccountId& account) {
  app.state<Logins>().states.erase(account);
  forget_drafts(app, account);
  forget_questions(app, account);
  std::erase_if(app.state<Toasts>().list, [&](const Toast& toast) { return toast.owner == account; });
}

}
