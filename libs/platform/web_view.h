#pragma once

#include <cstdint>
#include <functional>
#include <memory>
#include <optional>
#include <span>
#include <string>
#include <string_view>
#include <vector>

#include "base/result.h"

// A web page inside our window. Each page runs in a helper process of its own (apps/web_view), so the client needn't
// load a browser engine, and survives its crashes.
namespace platform {

struct WebPage {
  std::string address;
  std::string html{};              // if not empty: shown as if it came from the address, without fetching it
  uint32_t background = 0xFFFFFF;  // until the page paints its own
  std::string frame{};             // address of a frame in the page whose failure is also reported as NotLoaded
};

struct WebSettings {
  uint64_t parent = 0;  // the X11 window
  WebPage page;
  std::vector<std::string> origins;  // where the top frame may go, see has_origin; "about:blank" is always allowed
  std::string script{};              // runs in the top frame before the page's own, and may call window.ipc.postMessage
  std::string user_agent{};          // empty: the engine's
  std::string data_folder{};         // empty: private, nothing is kept
  bool takes_keyboard = false;       // true: whenever it appears; false: on a click
};

struct PixelBox {
  int x = 0, y = 0, width = 0, height = 0;
  bool operator==(const PixelBox&) const = default;
};

struct WebPlace {
  PixelBox box;                    // in the parent window
  PixelBox visible;                // in the box
  float scale = 1;                 // pixels a CSS pixel
  std::vector<PixelBox> covers{};  // in the box: parts of `visible` that are covered
  bool operator==(const WebPlace&) const = default;
};

struct WebEvent {
  enum Kind : uint8_t {
    Message,    // the top frame at `address` posted `text`
    Refused,    // the top frame wanted to go to `address`
    NewWindow,  // the page wanted to open `address` in a new window, which isn't done
    NotLoaded,  // `address` couldn't be fetched, for the reason `text`
    Ended,      // the helper has gone, for the reason `text`; the last event
  } kind{};
  std::string address{}, text{};
  bool by_click = false;  // Refused and NewWindow: the user's own click led there, not the page
};

// Hidden at first. Destroying it closes the page. No call waits for the helper.
class WebView {
 public:
  virtual ~WebView() = default;
  virtual void place(const std::optional<WebPlace>&) = 0;  // none: hidden, and the page runs on
  virtual void load(const WebPage&) = 0;
  virtual void release_keyboard() = 0;  // to the parent
  virtual std::vector<WebEvent> take_events() = 0;
};

// `wake` is called on another thread when an event waits.
Result<std::unique_ptr<WebView>> open_web_view(const WebSettings&, std::function<void()> wake);

// Whether the address belongs to one of the origins, such as "https://example.com", or "https://*.example.com" for all
// hosts below it. False for every address with a user name.
bool has_origin(std::string_view address, std::span<const std::string> origins);

}
