#pragma once

#include <chrono>
#include <memory>
#include <optional>
#include <string>
#include <unordered_map>
#include <unordered_set>
#include <vector>

#include "backend/link.h"
#include "base/json/value.h"
#include "demo/data/people.h"
#include "discord/spotify/player.h"
#include "net/task.h"

// What the demo's backend remembers while it runs. Only for the network thread.
namespace demo {

struct World {
  backend::EventSender events;  // of the running session
  std::unordered_map<Snowflake, json::Value> messages;
  std::unordered_set<Snowflake> deleted;  // messages; otherwise the prepared history would bring them back
  std::unordered_map<std::string, std::shared_ptr<const std::string>> uploads;  // by address
  std::unordered_map<Snowflake, std::vector<json::Value>> pins;                 // by channel, newest first
  uint64_t ids_made = 0;
  bool is_lively = false;    // others write by themselves
  bool is_announced = true;  // the user is listed as a user of this client
  discord::spotify::PlayerState player{.title = "Low Tide",
                                       .artists = "The Tentacles",
                                       .device = "This PC",
                                       .progress_ms = 47'000,
                                       .duration_ms = 158'000,
                                       .can_set_volume = true,
                                       .volume = 60,
                                       .is_playing = true};
  double haste = 1;  // how much faster the demo answers than real people
};

// Tasks outlive the command that started them.
using WorldRef = std::shared_ptr<World>;

Snowflake make_id(World&);
net::Task<> pause(WorldRef, std::chrono::milliseconds);

// Sends the interface a dispatch, as the service would.
void dispatch(const World&, std::string name, const json::Value& data);

}
