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

// A web page inside our window. Each runs in a helper process of its own (apps/web_view): the client loads no browser
// engine, and outlives its crash.
namespace platform {

struct WebPage {
  std::string address;
  std::string html{};              // not empty: shown as if it came from the address, which isn't asked
  uint32_t background = 0xFFFFFF;  // until the page paints its own
  std::string frame{};             // the address of a frame in it that is told as NotLoaded, too
};

struct WebSettings {
  uint64_t parent = 0;  // the X11 window
  WebPage page;
  std::vector<std::string> origins;  // where the top frame may go, as for has_origin; "about:blank" always
  std::string script{};              // runs in the top frame before the page's own, and may call window.ipc.postMessage
  std::string user_agent{};          // empty: the engine's
  std::string data_folder{};         // empty: private, nothing is kept
  bool takes_keyboard = false;       // whenever it appears; else on a click
};

struct PixelBox {
  int x = 0, y = 0, width = 0, height = 0;
  bool operator==(const PixelBox&) const = default;
};

struct WebPlace {
  PixelBox box;                    // in the parent
  PixelBox visible;                // in the box
  float scale = 1;                 // pixels a CSS pixel
  std::vector<PixelBox> covers{};  // in the box: cut out of what is visible
  bool operator==(const WebPlace&) const = default;
};

struct WebEvent {
  enum Kind : uint8_t {
    Message,    // the top frame at `address` posted `text`
    Refused,    // the top frame wanted to go to `address`
    NewWindow,  // for `address`; none opens
    NotLoaded,  // `address` couldn't be fetched, for the reason `text`
    Ended,      // the helper has gone, for the reason `text`; the last event
  } kind{};
  std::string address{}, text{};
  bool by_click = false;  // Refused and NewWindow: the user's own click led there, not the page
};

// Hidden at first; it goes when it is dropped. No call waits for the helper.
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

// An origin is "https://example.com", or "https://*.example.com" for all below it. No address with a user name has one.
bool has_origin(std::string_view address, std::span<const std::string> origins);

}
