#pragma once

#include <vector>

#include "toolkit/input.h"

namespace shellglue {

// After a stall many keys arrive at once. But screens look for Enter before the field takes in the text, and a list of
// suggestions opens only once its word is drawn. So a frame takes in one piece of text, one press of a button or one
// acting key. Space is an acting key while nobody is typing.
std::vector<toolkit::Event>::iterator first_of_next_frame(std::vector<toolkit::Event>&, bool is_typing);

// Whether the events have a click or an acting key. Its effect is drawn a frame later, and all following events wait
// for that: words typed after Enter are for whatever Enter has opened.
bool has_action(const std::vector<toolkit::Event>&, bool is_typing);

bool begins_with_press(const std::vector<toolkit::Event>&);  // before any other event that does something

// A press whose target had gone leaves the keyboard elsewhere. The first `count` events were still typed for that
// target: their words are kept, but Enter and the like are dropped.
void drop_actions_for_missed(std::vector<toolkit::Event>&, size_t count);

// The modifiers that were held at the last of a frame's events. By now, Shift may already be down for the next
// sentence.
toolkit::Modifiers modifiers_at(const std::vector<toolkit::Event>&, toolkit::Modifiers now);

}
