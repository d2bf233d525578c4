#include "discord/model/sticker.h"

#include "base/json/record.h"

namespace discord::model {

constexpr json::Fields sticker_item_fields{
    json::field<&StickerItem::id>("id"),
    json::field<&StickerItem::name>("name"),
    json::field<&StickerItem::format_type>("format_type"),
};

constexpr json::Fields sticker_fields{
    json::field<&Sticker::id>("id"),
    json::field<&Sticker::name>("name"),
    json::nullable<&Sticker::description>("description"),
    json::field<&Sticker::tags>("tags"),
    json::field<&Sticker::format_type>("format_type"),
    json::field<&Sticker::available>("available"),
    json::field<&Sticker::guild_id>("guild_id"),
};

bool read(json::Reader& reader, StickerItem& item) {
  return sticker_item_fields.read(reader, item, "StickerItem");
}

void write(json::Writer& writer, const StickerItem& item) {
  sticker_item_fields.write(writer, item);
}

bool read(json::Reader& reader, Sticker& sticker) {
  return sticker_fields.read(reader, sticker, "Sticker");
}

}
