#pragma once

#include <span>
#include <string_view>
#include <vector>

#include "discord/testing/call.h"

// The test server's routes, by subject: a file in routes/ and a line in routes/subjects.inc each.
namespace discord::testing {

// In a pattern, ":" stands for one segment and a last "*" for all the rest. If several routes match, the one with the
// fewest ":" and "*" answers. Among equals, a written route goes before a collection's, and a later subject before an
// earlier one.
struct Route {
  std::string_view method, pattern;
  Answer (*answer)(Call&);
  bool is_open = false;  // needs no login
};

struct Collection;
struct Document;

struct Subject {
  std::span<const Route> routes;
  std::vector<const Collection*> collections;
  std::vector<const Document*> documents;

  void (*furnish)(World&) = nullptr;  // adds its share to the furnished world of furniture.h
  void (*add_to_ready)(World&, const Person&, json::Value& ready) = nullptr;
  void (*add_to_guild)(World&, const Guild&, json::Value& guild) = nullptr;  // in READY and GUILD_CREATE

  // Gets every gateway command of a client that is signed in.
  void (*hear)(World&, Person&, std::string_view session, int op, const json::Value& d) = nullptr;
};

std::span<const Subject* const> subjects();

Answer answer(World&, const Seen& request);

}
