/*
 * Checks the rules for typed emoji, lengths and names without any window or server. Many samples
 * have letters of two bytes, so that counting bytes instead of characters would fail.
 */
#include <doctest/doctest.h>

#include "ui/server_settings/expression/forms.h"

namespace {

using namespace ui::server_settings;
using namespace discord::model;

// Shares its name with a standard emoji, to show which of them wins.
const GuildEmoji OWN[] = {{.id = Snowflake{7}, .name = "fire"}};

TEST_CASE("expression forms: the related emoji is one emoji or a name, and the guild's own names come first") {
  // A blank second value means that nothing is recognised. The flag consists of two characters.
  const std::pair<const char*, const char*> cases[] = {{" :fire: ", "🔥"}, {"fire", "🔥"}, {"🔥", "🔥"},   {"🇫🇷", "🇫🇷"},
                                                       {"🔥🔥", ""},       {"::", ""},     {"no such", ""}};
  for (const auto& [typed, meant] : cases) CHECK(parse_emoji_input(typed).value_or(ReactionEmoji{}).name == meant);
  CHECK(parse_emoji_input(":fire:", OWN)->id == Snowflake{7});
}

TEST_CASE("expression forms: a sticker needs a name and an emoji, and no description of one character") {
  CHECK(is_valid(StickerForm{"éé", "🔥", " "}));
  // One character once trimmed, though it has two bytes.
  CHECK_FALSE(is_valid(StickerForm{" é ", "🔥", ""}));
  CHECK_FALSE(is_valid(StickerForm{"Hot", "", ""}));
  CHECK_FALSE(is_valid(StickerForm{"Hot", "🔥", "x "}));
}

TEST_CASE("expression forms: a sound keeps another guild's emoji until the field is edited") {
  // Id 99 isn't among OWN, so the form can't name it.
  const SoundboardSound saved{.name = "Bell", .emoji_id = Snowflake{99}};
  SoundForm form = form_of(saved, OWN);
  REQUIRE(form.emoji.empty());
  CHECK(with_form(saved, form, OWN).emoji_id == Snowflake{99});

  form.emoji = ":bell:";
  // A standard emoji has no id, so the old one must go.
  CHECK_FALSE(with_form(saved, form, OWN).emoji_id);
  CHECK(with_form(saved, form, OWN).emoji_name == "🔔");
}

TEST_CASE("expression forms: names are made of a file's name") {
  CHECK(emoji_name_from("é") == "__");
  CHECK(emoji_name_from(std::string(40, 'a')).size() == 32);
  CHECK(suggested_name(" a ", 30) == "");
  CHECK(suggested_name("äöüß", 3) == "äöü");
}

}
