#pragma once

#include <functional>
#include <string>
#include <utility>

#include "app/requests.h"

// Optimistic updates. For what the user changes and sees at once. Without an answer nobody knows whether the server has
// taken it, so the request is repeated: its route says how something shall be, and adds nothing. Of several changes to
// the same fields of one path, what remains is the last one that the server took.
namespace app {

// Puts a value in place of what is so now, and returns that: so it shows a change, lays it over whatever the account is
// told to be meanwhile, and takes it back. It captures nothing, since all that it needs is in the value. What is to
// stay when the server refuses it, such as a typed text, is returned itself.
template <class Value> using Put = Value (*)(App&, Value, AsOf);

template <class Value> void change(App&, const routes::Call&, Value wanted, std::type_identity_t<Put<Value>>,
                                   const char* failure, const char* success = nullptr);
template <class Value> void change(App&, const routes::Call&, Value wanted, std::type_identity_t<Put<Value>>, Refused);
void change(App&, const routes::Call&, const char* failure, const char* success = nullptr);  // shows nothing early

bool has_unanswered_changes(App&);

// Whoever replaces what changes are shown on does it in here. They are taken back before, and laid over what is so
// then.
void replace_beneath_changes(App&, const std::function<void()>& replace);
void replace_account(App&, const std::function<void()>& replace);  // with what READY and its followers tell

void account_asked_for(App&);              // READY will know of all that the server has taken by now
void change_ended(App&, uint32_t number);  // the store's: the gateway has told of it

// A change without the type of its value, for the templates below.
using Show = std::function<Action(App&)>;  // gives the undo
void send_change(App&, const routes::Call&, Show, Answered);
Answered told_to(Refused);

template <class Value> Show showing(Value wanted, Put<Value> put) {
  return [wanted = std::move(wanted), put](App& app) -> Action {
    const AsOf undo = AsOf::taken_back(app.store());
    return [before = put(app, wanted, AsOf::mine()), put, undo](App& app) { put(app, before, undo); };
  };
}

template <class Value> void change(App& app, const routes::Call& call, Value wanted,
                                   std::type_identity_t<Put<Value>> put, const char* failure, const char* success) {
  send_change(app, call, showing<Value>(std::move(wanted), put), toast_for(failure, success));
}

template <class Value>
void change(App& app, const routes::Call& call, Value wanted, std::type_identity_t<Put<Value>> put, Refused refused) {
  send_change(app, call, showing<Value>(std::move(wanted), put), told_to(std::move(refused)));
}

}
