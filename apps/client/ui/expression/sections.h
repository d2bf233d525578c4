#pragma once

#include <cstddef>
#include <cstdint>
#include <optional>
#include <span>
#include <string>

#include "discord/model/guild.h"
#include "ui/widgets/names.h"

// What the pickers of emoji and stickers share: sections that fold, with a rail of their icons beside them.
namespace ui::expression {

struct SectionIcon {
  enum Kind : uint8_t { Recent, Star, Rounded, Square, Initials } kind = Recent;
  std::string text{};  // the picture's address or the letters
};
SectionIcon icon_of(const Guild&);
void paint_section_icon(Ui&, const Rect&, const SectionIcon&, Colour letters, Colour glyph);

struct Section {
  uint64_t key = 0;  // the same for as long as the program runs
  std::string name;
  SectionIcon icon{};
  std::optional<Snowflake> guild{};
  size_t begin = 0, end = 0;  // its entries, numbered through all sections
  bool locked = false;        // the user may use none of its entries
};

struct SectionGrid {
  Id id;
  std::span<const Section> sections;
  size_t columns = 1;
};

struct GridCell {
  size_t entry = 0;
  const Section& section;
  Rect rect;
  Id id;
};

// Calls `draw_cell` for the cells in view.
void draw_sections(Ui&, const Rect& body, const SectionGrid&, FunctionRef<void(Ui&, const GridCell&)> draw_cell);
float grid_width(const Rect& body);                                    // what the rail and the margins leave
void scroll_to_section(Context&, const SectionGrid&, size_t section);  // in the next frame

Frame picker_frame();
Colour recessed_fill();  // the ground of the rail, of search fields and footers

}
