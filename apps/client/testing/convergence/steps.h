#pragma once

#include <span>
#include <string>

#include "testing/convergence/stage.h"

// What may happen. A step tells itself in a sentence, or does nothing and tells nothing when it can't happen now.
namespace testing::convergence {

struct Happening {
  unsigned weight;  // how often, among all
  std::string (*happens)(Stage&, Dice&);
};

// What the users of the two clients do.
struct Doing {
  unsigned weight;
  std::string (*does)(Stage&, Actor&, Dice&);
};

std::span<const Happening> happenings_in_channels();  // others write, edit, react
std::span<const Happening> happenings_in_servers();   // channels, roles and people come and go
std::span<const Happening> happenings_by_moderators();
std::span<const Happening> happenings_in_weather();  // the way between clients and server
std::span<const Doing> doings_of_users();
std::span<const Doing> doings_of_managers();
std::span<const Doing> doings_on_other_devices();
std::span<const Doing> doings_with_lists();   // of servers and conversations, and what the account keeps of them
std::span<const Doing> doings_with_people();  // and their messages
std::span<const Doing> doings_in_calls();
std::span<const Doing> doings_with_keys();    // typing, amid whatever opens or goes away
std::span<const Doing> doings_with_pastes();  // from a slow program, and dropped files

// The step of that seed; empty: it couldn't happen.
std::string take_step(Stage&, unsigned seed);

}
