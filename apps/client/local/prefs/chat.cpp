/*
 * Names the JSON keys under which the chat, typing and forum settings are kept. Each constexpr
 * list pairs members with keys, and the definitions at the end turn the lists into the tables that
 * the header declares. A new member needs a line in its list to be stored.
 */
#include "local/prefs/chat.h"

#include "base/json/record.h"

namespace prefs {
namespace {

using json::field;

// A key may differ from its member: compact is stored as compact_chat. Changing a key cuts values
// in existing files off from their member.
constexpr json::Fields chat_fields{
    field<&Chat::chat_font_size>("chat_font_size"),
    field<&Chat::group_spacing>("group_spacing"),
    field<&Chat::compact>("compact_chat"),
    field<&Chat::compact_avatars>("compact_avatars"),
    field<&Chat::underline_links>("underline_links"),
    field<&Chat::image_descriptions>("image_descriptions"),
    field<&Chat::animate_stickers>("animate_stickers"),
    field<&Chat::skin_tone>("skin_tone"),
    field<&Chat::tts_rate>("tts_rate"),
    field<&Chat::send_button>("send_button"),
    field<&Chat::spellcheck>("spellcheck"),
    field<&Chat::legacy_chat_input>("legacy_chat_input"),
};

constexpr json::Fields typing_fields{
    field<&Typing::typing_animation>("typing_animation"),   field<&Typing::typing_color_mode>("typing_color_mode"),
    field<&Typing::typing_color_anim>("typing_color_anim"), field<&Typing::typing_color_a>("typing_color_a"),
    field<&Typing::typing_color_b>("typing_color_b"),
};

constexpr json::Fields view_fields{
    field<&ForumView::by_creation>("by_creation"),
    field<&ForumView::gallery>("gallery"),
    field<&ForumView::match_all>("match_all"),
};

// forum_views nests records: a channel's id leads to an object with the keys of view_fields.
constexpr json::Fields forum_fields{
    field<&Forums::forum_views>("forum_views"),
    field<&Forums::forum_setup_hidden>("forum_setup_hidden"),
};

}

const json::Table Chat::table = json::table<chat_fields>;
const json::Table Typing::table = json::table<typing_fields>;
const json::Table ForumView::table = json::table<view_fields>;
const json::Table Forums::table = json::table<forum_fields>;

}
