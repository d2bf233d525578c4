#pragma once

#include <cstdint>
#include <string>

#include "discord/model/snowflake.h"
#include "web/view.h"

// The web player in the messages; there is only one at a time. Its view is created while the pointer rests on a play
// button. The view is closed with its player, so that a page that hangs can't hold up the next, or after two minutes
// without a player.
namespace web {

struct EmbedKey {
  discord::model::Snowflake message;
  size_t index = 0;  // among its embeds
  bool operator==(const EmbedKey&) const = default;
};

void play_embed(App&, EmbedKey, std::string address, uint32_t background);  // until another channel is opened
void stop_player(App&);                                                     // something else plays or fills the window
void play_again(App&);                                                      // after a failure

// Called in each frame, by the code that draws embeds.
void point_at_play_button(App&);
bool has_player(App&, EmbedKey);
const std::string& player_failure(App&);  // why the provider can't be reached; empty: no failure
void place_player(App&, const Slot&);     // for the embed that has it; without this call, it plays on unseen

// While a page fills the window, a note says how to leave it: for some seconds, or all the time if anybody could have
// made the page. In that case, this returns the page's host, with which the note begins; otherwise "". None: no note.
std::optional<std::string> leave_note(App&);

void leave_full_screen(App&, toolkit::Context&);  // called before anything else handles Escape
void run_player(App&, toolkit::Context&);         // called after drawing

}
