#pragma once

#include <functional>

#include "app/requests.h"

// Changes to the account itself. The service may first want a code or the password: then the answer is
// {"__mfa": {"ticket", "methods"}}, and the same request goes once more with what the user typed.
namespace app {

void send_account_request(App&, commands::HttpRequest, std::function<void(App&, Answer)> answered);
void confirm_account_request(App&, commands::MfaAnswer);  // nothing when none was sent

}
