#pragma once

#include <optional>
#include <vector>

#include "discord/model/emoji.h"
#include "discord/model/soundboard_sound.h"
#include "discord/model/sticker.h"
#include "discord/model/user.h"

// A guild's emoji, stickers and sounds as its managers see them. Each has an id.
namespace discord::model {

struct UploadedEmoji : GuildEmoji {
  std::optional<User> user;  // who uploaded it
};

struct UploadedSticker : Sticker {
  std::optional<User> user;
};

struct UploadedSounds : std::vector<SoundboardSound> {};

bool read(json::Reader&, UploadedEmoji&);
bool read(json::Reader&, UploadedSticker&);
bool read(json::Reader&, UploadedSounds&);

}
