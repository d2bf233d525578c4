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

// A web page over the interface: what the captcha, the login page and the embedded player share.
namespace web {

using app::App;
using platform::WebEvent;

struct Host {
  uint64_t window = 0;  // none until it has opened
  std::function<decltype(platform::open_web_view)> open = platform::open_web_view;
  static constexpr auto lives = app::Lives::Program;
};

// Where the interface leaves room for a page. A page lies above all that we draw, so what covers it is cut out of it.
struct Slot {
  toolkit::Rect rect, clip = toolkit::Rect::everything();
  toolkit::LayerId layer{};
};
Slot slot_at(toolkit::Ui&, const toolkit::Rect&);

// None: too little shows.
std::optional<platform::WebPlace> compute_placement(const Slot&, float pixels_per_point,
                                                    std::span<const toolkit::Rect> covers = {});

class View {
 public:
  static Result<View> open(App&, platform::WebSettings);

  void place(toolkit::Context&, const std::optional<Slot>&);  // each frame, after drawing; none: hidden
  bool is_shown() const { return place_.has_value(); }
  void load(const platform::WebPage& page) { view_->load(page); }
  std::vector<WebEvent> take_events() { return view_->take_events(); }  // a frame follows each by itself

 private:
  std::unique_ptr<platform::WebView> view_;
  std::optional<platform::WebPlace> place_;
};

// A secret with which our own script begins each message, and which the page doesn't know. Every view has a new one.
std::string new_capability();

}
