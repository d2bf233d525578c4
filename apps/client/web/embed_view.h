#pragma once

#include <cstdint>
#include <string>

#include "discord/model/snowflake.h"
#include "web/view.h"

// The one provider's player that plays within the messages. Its view is made while the pointer rests on a play button,
// serves one player after the other, and goes when it has been parked for two minutes.
namespace web {

struct EmbedKey {
  discord::model::Snowflake message;
  size_t index = 0;  // among its embeds
  bool operator==(const EmbedKey&) const = default;
};

void play_embed(App&, EmbedKey, std::string address, uint32_t background);  // until another channel is opened
void park_player(App&);                                                     // something else plays or takes the window

// For whoever draws embeds, each frame.
void point_at_play_button(App&);
bool has_player(App&, EmbedKey);
void place_player(App&, const Slot&);  // for the embed that has it; without a slot it plays on unseen

void run_player(App&, toolkit::Context&);  // after drawing

}
