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

const json::Table EmbedMedia::table = json::table<embed_media_fields>;
const json::Table EmbedNamed::table = json::table<embed_named_fields>;
const json::Table EmbedFooter::table = json::table<embed_footer_fields>;
const json::Table EmbedField::table = json::table<embed_field_fields>;
const json::Table Embed::table = json::table<embed_fields>;

}
