/*
 * Translates between what the dialogs hold and what is saved or sent. `form_of` fills a form from
 * a saved item, `is_valid` judges it, and `fields_of` or `with_form` turns it back. Texts are
 * trimmed on the way back and not while typing. `parse_emoji_input` is shared by validation and
 * conversion, so both agree on what counts as an emoji.
 */
#include "ui/server_settings/expression/forms.h"

#include <algorithm>
#include <cmath>

#include "base/text/shorten.h"
#include "base/text/strings.h"
#include "base/text/utf8.h"
#include "drawcore/text/emoji_cluster.h"
#include "text/emoji/emoji.h"
#include "ui/server_settings/text_limits.h"

namespace ui::server_settings {
namespace {

constexpr size_t SHORTEST_NAME = 2;

// True if the first cluster covers the whole text. A flag is two characters but one cluster, while
// "🔥🔥" has a first cluster of 1 out of 2.
bool is_one_emoji(std::string_view typed) {
  std::u32string characters;
  while (!typed.empty()) characters += text::take_character(typed);
  return drawcore::text::emoji_cluster_len(characters, 0) == characters.size();
}

}

// Tries the sign itself, then the guild's names, then the standard shortcodes. The id is set for a
// custom emoji alone.
std::optional<ReactionEmoji> parse_emoji_input(std::string_view typed, CustomEmoji custom) {
  typed = text::trim(typed);
  while (typed.starts_with(':')) typed.remove_prefix(1);
  while (typed.ends_with(':')) typed.remove_suffix(1);
  // Text made of nothing but colons and spaces, such as "::", ends up here.
  if (typed.empty()) return {};
  if (is_one_emoji(typed)) return ReactionEmoji{{}, std::string(typed)};
  if (const auto own = std::ranges::find(custom, typed, &GuildEmoji::name); own != custom.end() && own->id)
    return ReactionEmoji{own->id, own->name, own->animated};
  return emoji::emoji_for_shortcode(typed).transform(
      [](std::string_view sign) { return ReactionEmoji{{}, std::string(sign)}; });
}

std::string emoji_name_from(std::string_view file_stem) {
  std::string name = text::emoji_name(file_stem);
  // Pads with underscores up to 2 and cuts at 32.
  name.resize(std::clamp(name.size(), SHORTEST_NAME, LONGEST_EMOJI_NAME), '_');
  return name;
}

std::string suggested_name(std::string_view file_stem, size_t longest) {
  // Counts characters, not bytes: "äöüß" with a limit of 3 gives "äöü".
  const std::string name = text::make_utf8(text::first_characters(text::trim(file_stem), longest));
  return text::length(name) < SHORTEST_NAME ? "" : name;
}

StickerForm form_of(const Sticker& sticker) {
  // Takes the first tag, "bread" of "bread,yum". Without a comma `find` gives npos and the whole
  // text is taken.
  return {sticker.name, sticker.tags.substr(0, sticker.tags.find(',')), sticker.description};
}

bool is_valid(const StickerForm& form) {
  // No custom emoji are passed, so a sticker's emoji has to be a standard one.
  return trimmed_length_within(form.name, SHORTEST_NAME, LONGEST_STICKER_NAME) && parse_emoji_input(form.emoji) &&
         (text::trim(form.description).empty() ||
          trimmed_length_within(form.description, 2, LONGEST_STICKER_DESCRIPTION));
}

discord::routes::StickerFields fields_of(const StickerForm& form) {
  // Expects a valid form; otherwise the tag comes out blank. ":fire:" is first read as 🔥 and then
  // sent as "fire".
  const std::string sign = parse_emoji_input(form.emoji).value_or(ReactionEmoji{}).name;
  return {.name = std::string(text::trim(form.name)),
          .tags = std::string(emoji::shortcode_for(sign).value_or(sign)),
          .description = std::string(text::trim(form.description))};
}

SoundForm form_of(const SoundboardSound& sound, CustomEmoji custom) {
  // Whole percents, as the slider also gives them, so an untouched form compares equal to the
  // saved one.
  SoundForm form{.name = sound.name, .volume_percent = std::round(sound.volume * 100)};
  if (!sound.emoji_id)
    form.emoji = sound.emoji_name;
  else if (const auto own = std::ranges::find(custom, sound.emoji_id, &GuildEmoji::id); own != custom.end())
    form.emoji = ":" + own->name + ":";
  return form;
}

bool is_valid(const SoundForm& form, CustomEmoji custom) {
  return trimmed_length_within(form.name, SHORTEST_NAME, LONGEST_SOUND_NAME) &&
         (text::trim(form.emoji).empty() || parse_emoji_input(form.emoji, custom));
}

SoundboardSound with_form(SoundboardSound sound, const SoundForm& form, CustomEmoji custom) {
  // The field can't show another guild's emoji, so the emoji is only replaced if the field was edited.
  if (form.emoji != form_of(sound, custom).emoji) {
    // A field that was emptied parses to nothing, which clears both id and name.
    const ReactionEmoji emoji = parse_emoji_input(form.emoji, custom).value_or(ReactionEmoji{});
    sound.emoji_id = emoji.id;
    sound.emoji_name = emoji.id ? "" : emoji.name;
  }
  sound.name = text::trim(form.name);
  // Back from percent to the range 0 to 1: 75 becomes 0.75.
  sound.volume = std::clamp(form.volume_percent / 100, 0.f, 1.f);
  return sound;
}

}
