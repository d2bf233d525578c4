#pragma once

#include "backend/commands/session.h"
#include "backend/network_side.h"

// An account's time on the network thread, from signing in to the next one or the end.
namespace backend {

void start_session(NetworkSide&, commands::StartSession&&);
void keep_login(NetworkSide&, commands::KeepLogin&&);
void find_login(NetworkSide&, commands::FindLogin&&);
void set_token(NetworkSide&, commands::SetToken&&);
void connect_now(NetworkSide&, commands::ConnectNow&&);
void log_out(NetworkSide&, commands::LogOut&&);
void log_out_saved_account(NetworkSide&, commands::LogOutSavedAccount&&);
void go_offline(NetworkSide&, commands::GoOffline&&);

}
