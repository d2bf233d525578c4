#pragma once

#include <map>
#include <optional>

#include "app/app.h"
#include "discord/model/snowflake.h"

// Where the user was when the program ended. Each account has its own; the demo remembers nothing.
namespace app {

using discord::model::Snowflake;

struct ListMemory {
  std::map<std::optional<Snowflake>, float> scrolled;  // of the channel lists, in points, by guild; none: conversations
  // Categories that the user closed (true) or opened (false). Those of a server are only here until the service knows.
  std::map<Snowflake, bool> collapsed;
};

void open_first_place(App&);                   // the last one, else the first server
void go_on_to_last_place(App&);                // once READY knows it: the account's copy on disk may be older
void keep_place_for_reload(App&);              // to open it first after the reload, also where nothing is remembered
void save_place(App&);                         // before the program ends
void remember_place(App&, toolkit::Context&);  // in every frame; writes some time after a change

}
