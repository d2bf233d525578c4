#include "discord/model/component.h"

#include "base/json/record.h"

namespace discord::model {

constexpr json::Fields select_option_fields{
    json::field<&SelectOption::label>("label"),
    json::field<&SelectOption::value>("value"),
    json::nullable<&SelectOption::description>("description"),
    json::field<&SelectOption::emoji>("emoji"),
    json::field<&SelectOption::is_default>("default"),
};

constexpr json::Fields unfurled_media_fields{
    json::field<&UnfurledMedia::url>("url"),
    json::nullable<&UnfurledMedia::proxy_url>("proxy_url"),
    json::field<&UnfurledMedia::width>("width"),
    json::field<&UnfurledMedia::height>("height"),
    json::nullable<&UnfurledMedia::content_type>("content_type"),
};

constexpr json::Fields media_item_fields{
    json::field<&MediaItem::media>("media"),
    json::nullable<&MediaItem::description>("description"),
    json::field<&MediaItem::spoiler>("spoiler"),
};

// An empty placeholder shows nothing. Without a placeholder, the client shows its own words.
constexpr json::Field<Component> placeholder_field = [] {
  auto field = json::nullable<&Component::placeholder>("placeholder");
  field.read = [](json::Reader& reader, Component& component) {
    if (reader.null()) return true;
    if (!json::read(reader, component.placeholder)) return false;
    if (component.placeholder.empty()) component.placeholder = " ";
    return true;
  };
  return field;
}();

constexpr json::Fields component_fields{
    json::field<&Component::type>("type"),
    json::nullable<&Component::custom_id>("custom_id"),
    json::field<&Component::style>("style"),
    json::nullable<&Component::label>("label"),
    json::field<&Component::emoji>("emoji"),
    json::nullable<&Component::url>("url"),
    json::field<&Component::disabled>("disabled"),
    placeholder_field,
    json::field<&Component::options>("options"),
    json::field<&Component::components>("components"),
    json::nullable<&Component::content>("content"),
    json::field<&Component::accessory>("accessory"),
    json::field<&Component::media>("media"),
    json::field<&Component::file>("file"),
    json::field<&Component::items>("items"),
    json::nullable<&Component::description>("description"),
    json::field<&Component::divider>("divider"),
    json::field<&Component::spacing>("spacing"),
    json::field<&Component::accent_color>("accent_color"),
    json::field<&Component::spoiler>("spoiler"),
    json::nullable<&Component::value>("value"),
    json::field<&Component::required>("required"),
    json::field<&Component::min_length>("min_length"),
    json::field<&Component::max_length>("max_length"),
    json::field<&Component::min_values>("min_values"),
    json::field<&Component::max_values>("max_values"),
    json::field<&Component::component>("component"),
    json::nullable<&Component::name>("name"),
};

const json::Table SelectOption::table = json::table<select_option_fields>;
const json::Table UnfurledMedia::table = json::table<unfurled_media_fields>;
const json::Table MediaItem::table = json::table<media_item_fields>;
const json::Table Component::table = json::table<component_fields>;

}
