#pragma once

#include "discord/model/uploaded.h"
#include "discord/routes/route.h"

// Managing a guild's emoji, stickers and sounds.
namespace discord::routes {

Route<std::vector<UploadedEmoji>> guild_emojis(Snowflake guild);
Route<UploadedEmoji> upload_emoji(Snowflake guild, std::string_view name, std::string_view data_address);
Route<UploadedEmoji> rename_emoji(Snowflake guild, Snowflake emoji, std::string_view name);
Route<> delete_emoji(Snowflake guild, Snowflake emoji);

struct StickerFields {
  std::string name, tags, description;
  bool operator==(const StickerFields&) const = default;
};

struct StickerFile {
  std::string name, media_type;
  std::shared_ptr<const std::string> bytes;
};

Route<std::vector<UploadedSticker>> guild_stickers(Snowflake guild);
Route<UploadedSticker> upload_sticker(Snowflake guild, const StickerFields&, const StickerFile&);
Route<UploadedSticker> change_sticker(Snowflake guild, Snowflake sticker, const StickerFields& before,
                                      const StickerFields& after);
Route<> delete_sticker(Snowflake guild, Snowflake sticker);

// These send only the sound's name, volume and emoji.
Route<UploadedSounds> guild_sounds(Snowflake guild);
Route<SoundboardSound> upload_sound(Snowflake guild, const SoundboardSound&, std::string_view data_address);
Route<SoundboardSound> change_sound(Snowflake guild, const SoundboardSound& before, const SoundboardSound& after);
Route<> delete_sound(Snowflake guild, Snowflake sound);

}
