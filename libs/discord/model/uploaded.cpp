#include "discord/model/uploaded.h"

#include "base/json/reader.h"
#include "discord/model/lenient.h"

namespace discord::model {
namespace {

bool read_with_uploader(json::Reader& reader, auto& expression, std::optional<User>& uploader) {
  const json::Value record = reader.value();
  json::Reader fields = json::lenient(record);
  if (!id_from(record["id"]) || !read(fields, expression)) return reader.fail("expected a record with an id");
  uploader = taken<User>(record["user"]);
  return true;
}

}

bool read(json::Reader& reader, UploadedEmoji& emoji) {
  return read_with_uploader(reader, static_cast<GuildEmoji&>(emoji), emoji.user);
}

bool read(json::Reader& reader, UploadedSticker& sticker) {
  return read_with_uploader(reader, static_cast<Sticker&>(sticker), sticker.user);
}

bool read(json::Reader& reader, UploadedSounds& sounds) {
  sounds = {read_sound_list(reader.value()["items"])};
  return !reader.failed();
}

}
