#pragma once

#include <optional>
#include <span>
#include <string>
#include <string_view>

#include "discord/routes/guild_expressions.h"
#include "ui/widgets/names.h"

// What is typed into the dialogs of stickers and sounds, and what it means.
namespace ui::server_settings {

using CustomEmoji = std::span<const GuildEmoji>;

inline constexpr size_t LONGEST_EMOJI_NAME = 32, LONGEST_STICKER_NAME = 30, LONGEST_STICKER_DESCRIPTION = 100,
                        LONGEST_SOUND_NAME = 32;

struct StickerForm {
  std::string name{}, emoji{}, description{};
  bool operator==(const StickerForm&) const = default;
};

struct SoundForm {
  std::string name{}, emoji{};
  float volume_percent = 100;
  bool operator==(const SoundForm&) const = default;
};

// One emoji, or its name with or without colons. A custom emoji wins over a standard one of its name.
std::optional<ReactionEmoji> parse_emoji_input(std::string_view typed, CustomEmoji = {});

std::string emoji_name_from(std::string_view file_stem);
std::string suggested_name(std::string_view file_stem, size_t longest);  // empty: too short to be one

StickerForm form_of(const Sticker&);
bool is_valid(const StickerForm&);
discord::routes::StickerFields fields_of(const StickerForm&);

SoundForm form_of(const SoundboardSound&, CustomEmoji);
bool is_valid(const SoundForm&, CustomEmoji);
SoundboardSound with_form(SoundboardSound, const SoundForm&, CustomEmoji);

}
