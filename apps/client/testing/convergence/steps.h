#pragma once

#include <span>
#include <string>

#include "testing/convergence/stage.h"

// The steps of a random round. Each function does its step and returns a sentence that describes it. If the step isn't
// possible now, it does nothing and returns "".
namespace testing::convergence {

struct Happening {
  unsigned weight;  // how often it is chosen, relative to the others
  std::string (*happens)(Stage&, Dice&);
};

// Something that a user of one of the two clients does.
struct Doing {
  unsigned weight;
  std::string (*does)(Stage&, Actor&, Dice&);
};

std::span<const Happening> happenings_in_channels();  // others write, edit, react
std::span<const Happening> happenings_in_servers();   // channels, roles and people come and go
std::span<const Happening> happenings_by_moderators();
std::span<const Happening> happenings_in_weather();  // the network between clients and server
std::span<const Doing> doings_of_users();
std::span<const Doing> doings_of_managers();
std::span<const Doing> doings_on_other_devices();
std::span<const Doing> doings_with_lists();   // servers, conversations and the account's settings for them
std::span<const Doing> doings_with_people();  // and their messages
std::span<const Doing> doings_in_calls();
std::span<const Doing> doings_with_keys();    // typing while things open and close
std::span<const Doing> doings_with_pastes();  // from a slow program, and dropped files

// Does the step of that seed, and returns its sentence. Empty: it wasn't possible.
std::string take_step(Stage&, unsigned seed);

}
