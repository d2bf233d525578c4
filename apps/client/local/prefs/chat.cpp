#include "local/prefs/chat.h"

#include "base/json/record.h"

namespace prefs {
namespace {

using json::field;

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

constexpr json::Fields forum_fields{
    field<&Forums::forum_views>("forum_views"),
    field<&Forums::forum_setup_hidden>("forum_setup_hidden"),
};

}

bool read(json::Reader& reader, Chat& chat) {
  return chat_fields.read(reader, chat, "Chat");
}

void write(json::Writer& writer, const Chat& chat) {
  chat_fields.write(writer, chat);
}

bool read(json::Reader& reader, Typing& typing) {
  return typing_fields.read(reader, typing, "Typing");
}

void write(json::Writer& writer, const Typing& typing) {
  typing_fields.write(writer, typing);
}

bool read(json::Reader& reader, ForumView& view) {
  return view_fields.read(reader, view, "ForumView");
}

void write(json::Writer& writer, const ForumView& view) {
  view_fields.write(writer, view);
}

bool read(json::Reader& reader, Forums& forums) {
  return forum_fields.read(reader, forums, "Forums");
}

void write(json::Writer& writer, const Forums& forums) {
  forum_fields.write(writer, forums);
}

}
