#pragma once

#include "app/sending.h"

// Saves that are laid over what the service has by then (routes::Rebase).
namespace app {

void send_save(App&, const routes::Call&, std::string key);

}
