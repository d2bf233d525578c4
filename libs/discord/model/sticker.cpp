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

const json::Table StickerItem::table = json::table<sticker_item_fields>;
const json::Table Sticker::table = json::table<sticker_fields>;

}
