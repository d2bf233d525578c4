#pragma once

#include <string>

#include "testing/convergence/stage.h"

// What is typed arrives where it was meant, once. Each word typed with the keyboard has a number, and at rest it stands
// in exactly one place: the message, the edit or the message box for which it was typed, unless its user has thrown it
// away or the message was deleted.
namespace testing::convergence {

// One frame of keys. The word belongs to what the user saw before; one that lands nowhere was typed while nothing had
// the keyboard, which they could see.
void type_word(Stage&, Actor&, const std::string& word);
// The word comes to the place for which it was pasted, or never.
std::string paste_word(Stage&, Actor&);  // tells what happened
void hand_over(Stage&, Actor&, size_t paste, bool comes);
toolkit::FileInput small_file(const std::string& name);

bool click_into_message_box(Actor&);                  // false: none shows
void forget_words_in(Actor&, std::string_view text);  // the user has thrown them away

// A conversation that didn't exist yet went by the other's id.
Snowflake known_by_now(Stage&, const Actor&, Snowflake channel);
bool has_arrived(const Stage&, const std::string& text);  // it may have been deleted since
void every_word_stands_once(Stage&, const Actor&);
void every_thread_has_its_first_message(Stage&, const Actor&);
void no_file_goes_elsewhere(Stage&, const Actor&);

}
