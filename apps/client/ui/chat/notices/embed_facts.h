#pragma once

#include <algorithm>
#include <cstdint>
#include <optional>
#include <string_view>

#include "discord/model/embed.h"
#include "media/address_forms.h"

// Reads the named fields of an embed, in which the service describes an event.
namespace ui::chat {

inline std::string_view fact(const discord::model::Embed& embed, std::string_view name) {
  const auto field = std::ranges::find(embed.fields, name, &discord::model::EmbedField::name);
  return field == embed.fields.end() ? std::string_view() : field->value;
}

inline std::optional<uint64_t> number_fact(const discord::model::Embed& embed, std::string_view name) {
  return video::parse_count(fact(embed, name));
}

}
