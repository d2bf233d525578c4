#pragma once

#include <optional>
#include <span>

#include "app/app.h"
#include "discord/model/message.h"
#include "text/markdown/markdown.h"
#include "ui/widgets/names.h"

namespace ui::rich_text {

struct LineLook {
  float size = 16;
  Colour colour{};
  float emoji_size = 22;
  std::optional<float> line_height{};
  bool bold = false;            // the whole line, for headings
  bool one_colour = false;      // bold text isn't brighter than the rest
  bool bold_as_titles = false;  // bold text uses the heavier font of embeds
};

// One line of a message's text, wrapped where needed. True: it took more than one row.
bool draw_spans(App&, Ui&, const Message&, std::span<const markdown::Span>, const LineLook&, bool is_edited);
float spans_width(App&, Ui&, const Message&, std::span<const markdown::Span>, const LineLook&);  // without wrapping

void draw_edited_marker(Ui&, const Message&);
Colour mention_colour();  // of "@Ben", which has a background in a light accent colour

}
