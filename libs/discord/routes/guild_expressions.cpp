#include "discord/routes/guild_expressions.h"

#include "discord/api/form.h"
#include "discord/routes/building.h"

namespace discord::routes {
namespace {

Value fields_of(const StickerFields& sticker) {
  return object({{"name", sticker.name}, {"tags", sticker.tags}, {"description", sticker.description}});
}

Value fields_of(const SoundboardSound& sound) {
  return object({{"name", sound.name},
                 {"volume", sound.volume},
                 {"emoji_id", sound.emoji_id},
                 {"emoji_name", null_if_empty(sound.emoji_name)}});
}

}

Route<std::vector<UploadedEmoji>> guild_emojis(Snowflake guild) {
  return {Get, path("/guilds/{}/emojis", guild)};
}

Route<UploadedEmoji> upload_emoji(Snowflake guild, std::string_view name, std::string_view data_address) {
  return {Post, path("/guilds/{}/emojis", guild), object({{"name", name}, {"image", data_address}, {"roles", list()}})};
}

Route<UploadedEmoji> rename_emoji(Snowflake guild, Snowflake emoji, std::string_view name) {
  return {Patch, path("/guilds/{}/emojis/{}", guild, emoji), one_field("name", name)};
}

Route<> delete_emoji(Snowflake guild, Snowflake emoji) {
  return {Delete, path("/guilds/{}/emojis/{}", guild, emoji)};
}

Route<std::vector<UploadedSticker>> guild_stickers(Snowflake guild) {
  return {Get, path("/guilds/{}/stickers", guild)};
}

Route<UploadedSticker> upload_sticker(Snowflake guild, const StickerFields& sticker, const StickerFile& file) {
  return {Post, path("/guilds/{}/stickers", guild),
          http::Form{.fields = {{"name", sticker.name}, {"tags", sticker.tags}, {"description", sticker.description}},
                     .file_name = file.name,
                     .content_type = file.media_type,
                     .file = file.bytes}};
}

Route<UploadedSticker> change_sticker(Snowflake guild, Snowflake sticker, const StickerFields& before,
                                      const StickerFields& after) {
  return {Patch, path("/guilds/{}/stickers/{}", guild, sticker), changed_fields(fields_of(before), fields_of(after))};
}

Route<> delete_sticker(Snowflake guild, Snowflake sticker) {
  return {Delete, path("/guilds/{}/stickers/{}", guild, sticker)};
}

Route<UploadedSounds> guild_sounds(Snowflake guild) {
  return {Get, path("/guilds/{}/soundboard-sounds", guild)};
}

Route<SoundboardSound> upload_sound(Snowflake guild, const SoundboardSound& sound, std::string_view data_address) {
  Value body = fields_of(sound);
  body.set("sound", data_address);
  return {Post, path("/guilds/{}/soundboard-sounds", guild), std::move(body)};
}

Route<SoundboardSound> change_sound(Snowflake guild, const SoundboardSound& before, const SoundboardSound& after) {
  return {Patch, path("/guilds/{}/soundboard-sounds/{}", guild, after.id),
          changed_fields(fields_of(before), fields_of(after))};
}

Route<> delete_sound(Snowflake guild, Snowflake sound) {
  return {Delete, path("/guilds/{}/soundboard-sounds/{}", guild, sound)};
}

}
