#include <algorithm>
#include <charconv>
#include <cstdio>
#include <memory>
#include <string_view>
#include <vector>

#include "appshell/shell.h"
#include "media/emoji_images.h"
#include "pages.h"
#include "style/fonts.h"
#include "style/palette.h"
#include "style/toolkit_style.h"
#include "toolkit/containers.h"
#include "toolkit/testing.h"
#include "toolkit/ui.h"
#include "ui/widgets/check_boxes.h"
#include "ui/widgets/choices.h"
#include "ui/widgets/tabs.h"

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

// In a window: the pages as tabs, and a switch for the theme.
class Gallery : public appshell::Application {
 public:
  Gallery(const toolkit::Context& ctx, const gallery::Page& page, bool light) : page_(&page), light_(light) {
    toolkit::Context context = ctx;
    prepare(context, light);
  }

  void update(toolkit::Context& ctx, const appshell::FrameInfo&) override {
    const toolkit::Frame bar{.inner = toolkit::Margin::xy(32, 8), .fill = palette::current().bg_secondary};
    toolkit::Panel{.side = toolkit::Panel::Top, .id = toolkit::Id::of("pages"), .min = 0, .fit = true, .frame = bar}
        .show(ctx, [&](toolkit::Ui& ui) {
          ui.row([&](toolkit::Ui& ui) {
            std::vector<ui::Choice<const gallery::Page*>> pages;
            for (const gallery::Page& page : gallery::PAGES) pages.push_back({&page, std::string_view(page.name)});
            ui::tabs(ui, page_, pages);
            ui.space(24);
            if (ui::check_box(ui, light_, std::string_view("Light")).changed())
              palette::apply(palette::for_theme(light_ ? "light" : "dark"), ctx);
          });
        });
    draw_page(ctx, *page_);
  }
  std::array<float, 4> clear_colour() const override { return {0, 0, 0, 1}; }
  bool keep_memory() const override { return false; }

 private:
  const gallery::Page* page_;
  bool light_;
};

int open_window(const gallery::Page& page, bool light) {
  const auto error = appshell::run_application(
      {.title = "Gallery", .app_id = "gallery", .size = {1280, 1000}},
      [&](const appshell::CreationInfo& info) { return std::make_unique<Gallery>(info.ctx, page, light); });
  if (error) std::fprintf(stderr, "%s\n", error->c_str());
  return error ? 1 : 0;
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
  if (!page) return std::fputs(USAGE, stderr), 2;
  if (options.picture.empty()) return open_window(*page, options.light);

  toolkit::testing::Harness screen({1280, 1000}, options.scale);
  prepare(screen.ctx(), options.light);
  const auto draw = [&](toolkit::Context& ctx) { draw_page(ctx, *page); };
  screen.frames(10, draw);
  for (const std::string_view label : options.clicks) screen.click(label, draw);
  // Labels ask for their emoji while they are painted, and show them in the next frame.
  for (int i = 0; i < 30; ++i) screen.ctx().tessellate(screen.frame(draw));
  screen.save_picture(options.picture);
}
