#pragma once

#include "app/sending.h"

namespace discord::gateway {
struct Dispatch;
}

// Saves that are laid over what the service has by then (routes::Rebase).
namespace app {

void send_save(App&, const routes::Call&, std::string key);

// What the gateway tells of a record that is being saved. If it shows that the save took back what somebody else had
// just changed, that is put back.
void hear_saved(App&, const discord::gateway::Dispatch&);

}
