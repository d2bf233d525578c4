#pragma once

#include <string>

#include "app/app.h"
#include "ui/widgets/names.h"

// One picture over the whole window. A click enlarges it, and then the wheel zooms.
namespace ui::media_viewer {

struct Shown {
  std::string address;
  std::string original{};  // for zooming and copying, if `address` is a smaller copy
  std::string preview{};   // the small picture that was clicked, until the large one is there
  std::string link;        // what "Copy Link" copies
  std::string description{};
  std::string video{};  // an animation, in place of the picture once it plays
  Vec2 size{};          // until the picture is there
};

void open(App&, Shown);
void draw(App&, Context&);

}
