#pragma once

#include <cstdint>
#include <optional>
#include <span>
#include <string>

#include "ui/widgets/names.h"

// The first page of the GIF picker: large tiles that lead on.
namespace ui::expression {

struct GifTopic {
  enum Kind : uint8_t { Favourites, Trending, Search } kind = Search;
  std::string name;
  std::string source{}, still{};  // what shows behind the name; empty: nothing yet
};

std::optional<size_t> draw_gif_topics(Ui&, const Rect&, std::span<const GifTopic>, bool moving);  // the clicked one

}
