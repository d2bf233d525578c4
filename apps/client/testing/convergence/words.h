#pragma once

#include <string>

#include "testing/convergence/stage.h"

// Checks that typed words arrive once, and in the right place. Each word typed with the keyboard has a number. At rest
// it must be in exactly one place: the message, the edit or the message box for which it was typed, unless its user has
// discarded it or the message was deleted.
namespace testing::convergence {

// Types a word in one frame. It belongs to the place that the user saw before. A word that lands nowhere doesn't count:
// no field had the focus, which the user could see.
void type_word(Stage&, Actor&, const std::string& word);
// Pastes a word from a slow program. It must arrive at the place where it was pasted, or nowhere.
std::string paste_word(Stage&, Actor&);  // returns a sentence for the step
void hand_over(Stage&, Actor&, size_t paste, bool comes);
toolkit::FileInput small_file(const std::string& name);

bool click_into_message_box(Actor&);                  // false: there is none
void forget_words_in(Actor&, std::string_view text);  // the user has discarded them

// The channel's present id: a conversation that doesn't exist yet is known by the other person's id.
Snowflake known_by_now(Stage&, const Actor&, Snowflake channel);
bool has_arrived(const Stage&, const std::string& text);  // true even if it was deleted since
void every_word_stands_once(Stage&, const Actor&);
void every_thread_has_its_first_message(Stage&, const Actor&);
void no_file_goes_elsewhere(Stage&, const Actor&);

}
