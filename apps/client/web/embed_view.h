#pragma once

#include <cstdint>
#include <string>

#include "discord/model/snowflake.h"
#include "web/view.h"

// The one provider's player that plays within the messages. Its view is made while the pointer rests on a play button,
// and goes with its player, or when two minutes have passed without one: a page that hangs can't hold up the next.
namespace web {

struct EmbedKey {
  discord::model::Snowflake message;
  size_t index = 0;  // among its embeds
  bool operator==(const EmbedKey&) const = default;
};

void play_embed(App&, EmbedKey, std::string address, uint32_t background);  // until another channel is opened
void stop_player(App&);                                                     // something else plays or takes the window
void play_again(App&);                                                      // after a failure

// For whoever draws embeds, each frame.
void point_at_play_button(App&);
bool has_player(App&, EmbedKey);
const std::string& player_failure(App&);  // why its provider can't be reached; empty: it plays
void place_player(App&, const Slot&);     // for the embed that has it; without a slot it plays on unseen

// While a page fills the window, a note tells how to leave: for some seconds, or throughout if anybody can have made
// the page. Then the note begins with this, the page's host.
std::optional<std::string> leave_note(App&);

void leave_full_screen(App&, toolkit::Context&);  // before anything else hears Escape
void run_player(App&, toolkit::Context&);         // after drawing

}
