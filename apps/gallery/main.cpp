#include <algorithm>
#include <charconv>
#include <cstdio>
#include <string_view>
#include <vector>

#include "media/emoji_images.h"
#include "pages.h"
#include "style/fonts.h"
#include "style/palette.h"
#include "style/toolkit_style.h"
#include "toolkit/containers.h"
#include "toolkit/testing.h"
#include "toolkit/ui.h"

namespace {

struct Options {
  std::string_view picture, page = gallery::PAGES[0].name;
  std::vector<std::string_view> clicks;  // on what is called so, before the picture is taken
  float scale = 1;
  bool light = false;
};

constexpr char USAGE[] = "gallery --picture FILE [--page NAME] [--scale 2] [--light] [--click LABEL]...\n"
                         "Pages: controls, choices, people, overlays, texts\n";

const gallery::Page* find_page(std::string_view name) {
  const auto found = std::ranges::find(gallery::PAGES, name, &gallery::Page::name);
  return found == std::end(gallery::PAGES) ? nullptr : found;
}

void prepare(toolkit::Context& ctx, bool light) {
  fonts::install_fonts(ctx, "en-US");
  palette::apply(palette::for_theme(light ? "light" : "dark"), ctx);
  emoji::install_images(ctx);
  gallery::install_pictures(ctx);
}

void draw_page(toolkit::Context& ctx, const gallery::Page& page) {
  const toolkit::Frame frame{.inner = toolkit::Margin::same(32), .fill = palette::current().bg_primary};
  toolkit::CentralPanel{.frame = frame}.show(ctx, page.draw);
}

}

int main(int count, char** arguments) {
  Options options;
  for (int i = 1; i < count; ++i) {
    const std::string_view name = arguments[i];
    const std::string_view value = i + 1 < count ? arguments[i + 1] : "";
    if (name == "--light") {
      options.light = true;
      continue;
    }
    if (name == "--picture")
      options.picture = value;
    else if (name == "--page")
      options.page = value;
    else if (name == "--click")
      options.clicks.push_back(value);
    else if (name == "--scale")
      std::from_chars(value.data(), value.data() + value.size(), options.scale);
    else
      return std::fputs(USAGE, stderr), 2;
    ++i;
  }
  const gallery::Page* page = find_page(options.page);
  if (!page || options.picture.empty()) return std::fputs(USAGE, stderr), 2;

  toolkit::testing::Harness screen({1280, 1000}, options.scale);
  prepare(screen.ctx(), options.light);
  const auto draw = [&](toolkit::Context& ctx) { draw_page(ctx, *page); };
  screen.frames(10, draw);
  for (const std::string_view label : options.clicks) screen.click(label, draw);
  // Labels ask for their emoji while they are painted, and show them in the next frame.
  for (int i = 0; i < 30; ++i) screen.ctx().tessellate(screen.frame(draw));
  screen.save_picture(options.picture);
}
