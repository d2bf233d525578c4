#include <fmt/format.h>

#include "app/messages/drafts.h"
#include "testing/convergence/steps.h"
#include "testing/convergence/words.h"
#include "toolkit/dropped.h"

namespace testing::convergence {
namespace {

std::string pastes_from_a_slow_program(Stage& stage, Actor& actor, Dice&) {
  return paste_word(stage, actor);
}

std::string gets_what_was_pasted(Stage& stage, Actor& actor, Dice& dice) {
  if (actor.pasted.empty()) return "";
  const size_t paste = dice.below(actor.pasted.size());
  const std::string word = actor.pasted[paste].word;
  const bool comes = !dice.once_in(4);
  hand_over(stage, actor, paste, comes);
  return fmt::format("{} \"{}\", which was pasted before", comes ? "gets" : "never gets", word);
}

std::string drops_a_file(Stage& stage, Actor& actor, Dice& dice) {
  const auto open = actor.open_channel();
  if (!open) return "";
  const std::string name = stage.new_text("file") + ".txt";
  actor.files.push_back({*open, name});
  const bool is_late = dice.once_in(2);
  if (is_late) {
    const uint64_t number = std::stoull(name.substr(name.find(' ')));
    toolkit::dropped(actor.app().ctx()) = number;
    actor.pasted.push_back({.number = number, .account = actor.id, .channel = *open, .word = name, .is_file = true});
  } else {
    actor.client->screen.drop_files({small_file(name)});
  }
  actor.client->frame();
  return fmt::format("drops \"{}\" over {}{}", name, open->value, is_late ? ", which is slow" : "");
}

constexpr Doing DOINGS[] = {
    {10, pastes_from_a_slow_program},
    {10, gets_what_was_pasted},
    {3, drops_a_file},
};

}

std::span<const Doing> doings_with_pastes() {
  return DOINGS;
}

}
