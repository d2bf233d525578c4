#include "discord/model/embed.h"

#include "base/json/record.h"

namespace discord::model {

constexpr json::Fields embed_media_fields{
    json::field<&EmbedMedia::url>("url"),
    json::nullable<&EmbedMedia::proxy_url>("proxy_url"),
    json::field<&EmbedMedia::width>("width"),
    json::field<&EmbedMedia::height>("height"),
    json::nullable<&EmbedMedia::placeholder>("placeholder"),
};

constexpr json::Fields embed_named_fields{
    json::field<&EmbedNamed::name>("name"),
    json::nullable<&EmbedNamed::url>("url"),
    json::nullable<&EmbedNamed::icon_url>("icon_url"),
    json::nullable<&EmbedNamed::proxy_icon_url>("proxy_icon_url"),
};

constexpr json::Fields embed_footer_fields{
    json::field<&EmbedFooter::text>("text"),
    json::nullable<&EmbedFooter::icon_url>("icon_url"),
    json::nullable<&EmbedFooter::proxy_icon_url>("proxy_icon_url"),
};

constexpr json::Fields embed_field_fields{
    json::field<&EmbedField::name>("name"),
    json::field<&EmbedField::value>("value"),
    json::field<&EmbedField::is_inline>("inline"),
};

constexpr json::Fields embed_fields{
    json::nullable<&Embed::type>("type"),
    json::nullable<&Embed::title>("title"),
    json::nullable<&Embed::description>("description"),
    json::nullable<&Embed::url>("url"),
    json::field<&Embed::color>("color"),
    json::field<&Embed::author>("author"),
    json::field<&Embed::provider>("provider"),
    json::field<&Embed::image>("image"),
    json::field<&Embed::thumbnail>("thumbnail"),
    json::field<&Embed::video>("video"),
    json::field<&Embed::fields>("fields"),
    json::field<&Embed::footer>("footer"),
    json::nullable<&Embed::timestamp>("timestamp"),
};

std::string gif_source(const Embed& embed) {
  if (!embed.image) return {};
  const std::string_view url = embed.image->url;
  if (!url.substr(0, url.find_first_of("?#")).ends_with(".gif")) return {};
  return embed.image->proxy_url.empty() ? embed.image->url : embed.image->proxy_url;
}

bool read(json::Reader& reader, EmbedMedia& media) {
  return embed_media_fields.read(reader, media, "EmbedMedia");
}

void write(json::Writer& writer, const EmbedMedia& media) {
  embed_media_fields.write(writer, media);
}

bool read(json::Reader& reader, EmbedNamed& named) {
  return embed_named_fields.read(reader, named, "EmbedNamed");
}

void write(json::Writer& writer, const EmbedNamed& named) {
  embed_named_fields.write(writer, named);
}

bool read(json::Reader& reader, EmbedFooter& footer) {
  return embed_footer_fields.read(reader, footer, "EmbedFooter");
}

void write(json::Writer& writer, const EmbedFooter& footer) {
  embed_footer_fields.write(writer, footer);
}

bool read(json::Reader& reader, EmbedField& field) {
  return embed_field_fields.read(reader, field, "EmbedField");
}

void write(json::Writer& writer, const EmbedField& field) {
  embed_field_fields.write(writer, field);
}

bool read(json::Reader& reader, Embed& embed) {
  return embed_fields.read(reader, embed, "Embed");
}

void write(json::Writer& writer, const Embed& embed) {
  embed_fields.write(writer, embed);
}

}
