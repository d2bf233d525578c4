#pragma once

#include "app/requests.h"
#include "backend/commands/requests.h"

// Changes to the account itself. The service may first want MFA, a code or the password: then the answer is
// {"__mfa": {"ticket", "methods"}}, and the same request goes once more with what the user typed.
namespace app {

void send_account_request(App&, const routes::Call&, Answered);
void confirm_account_request(App&, commands::MfaAnswer, Answered);  // sends it again with that answer, if there is one
void forget_account_request(App&);                                  // it may hold a password

// For requests whose refusal has a body that says what to do next: whatever the status, the answer is {"status",
// "body"}.
void request_raw(App&, const routes::Call&, Answered);

}
