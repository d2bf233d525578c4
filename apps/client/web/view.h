#pragma once

#include <functional>
#include <memory>
#include <optional>
#include <span>
#include <string>
#include <vector>

#include "app/app.h"
#include "platform/web_view.h"
#include "toolkit/memory.h"
#include "toolkit/types.h"

// A web page over the interface, for the captcha, the login page and the embedded player.
namespace web {

using app::App;
using platform::WebEvent;

struct Host {
  uint64_t window = 0;  // 0 until it has opened
  std::function<decltype(platform::open_web_view)> open = platform::open_web_view;
  static constexpr auto lives = app::Lives::Program;
};

// The place that the interface leaves for a page. A page is always above everything that we draw, so holes are cut into
// it for whatever should cover it.
struct Slot {
  toolkit::Rect rect, clip = toolkit::Rect::everything();
  toolkit::LayerId layer{};
};
Slot slot_at(toolkit::Ui&, const toolkit::Rect&);

// None: too little of the page would show.
std::optional<platform::WebPlace> compute_placement(const Slot&, float pixels_per_point,
                                                    std::span<const toolkit::Rect> covers = {});

class View {
 public:
  static Result<View> open(App&, platform::WebSettings);

  void place(toolkit::Context&, const std::optional<Slot>&);  // called in each frame, after drawing; none: hidden
  bool is_shown() const { return place_.has_value(); }
  void load(const platform::WebPage& page) { view_->load(page); }
  std::vector<WebEvent> take_events() { return view_->take_events(); }  // each event requests a frame by itself

 private:
  std::unique_ptr<platform::WebView> view_;
  std::optional<platform::WebPlace> place_;
  bool takes_keyboard_ = false;
};

// A secret that the page doesn't know. Our own script begins each message with it. Every view has a new one.
std::string new_capability();

}
