#pragma once

#include <cstdint>
#include <optional>
#include <string>
#include <string_view>
#include <vector>

#include "app/app.h"
#include "ui/expression/sections.h"

namespace ui::expression {

struct StickerEntry {
  Snowflake id, guild;
  std::string name;
  uint8_t format = 0;  // sticker_format
};

struct StickerSections {
  std::vector<Section> sections;
  std::vector<StickerEntry> items;
};

// The stickers of all servers, those of `guild` first. Rebuilt when something in it has changed.
const StickerSections& sticker_sections(App&, std::optional<Snowflake> guild, std::string_view search);
void forget_sticker_sections(App&);       // else a sticker that was renamed or replaced would stay as it was
void note_sticker_used(App&, Snowflake);  // and saves

}
