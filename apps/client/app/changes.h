#pragma once

#include <functional>
#include <string>
#include <utility>

#include "app/requests.h"

// Optimistic updates. A change by the user shows at once. Without an answer nobody knows whether the server has
// accepted it, so the request is repeated. That is safe, since its route says how something should be, and adds
// nothing. Of several changes to the same fields of one path, the last one that the server accepted remains.
namespace app {

// Stores a value and returns the one that was there. The same function shows a change, shows it again on top of newer
// data from the gateway, and undoes it. It captures nothing, since all that it needs is in the value. What should
// survive a refusal, such as a typed text, it returns unchanged.
template <class Value> using Put = Value (*)(App&, Value, AsOf);

template <class Value> void change(App&, const routes::Call&, Value wanted, std::type_identity_t<Put<Value>>,
                                   const char* failure, const char* success = nullptr);
template <class Value> void change(App&, const routes::Call&, Value wanted, std::type_identity_t<Put<Value>>, Refused);
void change(App&, const routes::Call&, const char* failure, const char* success = nullptr);  // shows nothing early

bool has_unanswered_changes(App&);

// Code that replaces data on which changes are shown must do it in here: the changes are taken back before, and shown
// again on top of the new data.
void replace_beneath_changes(App&, const std::function<void()>& replace);
void replace_account(App&, const std::function<void()>& replace);  // the same, for READY and what follows it

void account_asked_for(App&);              // the next READY includes all that the server has accepted by now
void change_ended(App&, uint32_t number);  // by the store's number: the gateway has reported the change

// A change without the type of its value, for the templates below.
using Show = std::function<Action(App&)>;  // returns the undo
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
