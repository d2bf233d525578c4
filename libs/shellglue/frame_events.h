#pragma once

#include <vector>

#include "toolkit/input.h"

namespace shellglue {

// After a stall many keys arrive at once. Screens look for Enter before the field takes in the text, and a list of
// suggestions opens only once its word is drawn. So a frame takes in a piece of text, or one press of a button, or one
// acting key. Where nobody writes, Space is one.
std::vector<toolkit::Event>::iterator first_of_next_frame(std::vector<toolkit::Event>&, bool is_typing);

// What a click or an acting key did is drawn a frame later, and whatever comes next waits for it: the words after an
// Enter are for what that has opened.
bool has_deed(const std::vector<toolkit::Event>&, bool is_typing);

bool begins_with_press(const std::vector<toolkit::Event>&);  // before anything else happens

// A press whose target had gone leaves the keyboard elsewhere. Of what was typed for that target already, the first
// `count` events, the words stay and Enter and its like do nothing with them.
void drop_deeds_for_missed(std::vector<toolkit::Event>&, size_t count);

// Held when the last of a frame's events happened: by now Shift may be down for the next sentence.
toolkit::Modifiers modifiers_at(const std::vector<toolkit::Event>&, toolkit::Modifiers now);

}
