#include "platform/clipboard.h"

#include <algorithm>
#include <chrono>
#include <cstdlib>
#include <cstring>
#include <memory>
#include <optional>
#include <thread>

#include <X11/Xatom.h>
#include <X11/Xlib.h>
#include <poll.h>
#include <xcb/xcb.h>

#include "base/log.h"
#include "base/text/characters.h"
#include "base/text/strings.h"
#include "base/text/url.h"
#include "base/text/utf8.h"
#include "platform/file_address.h"

namespace clipboard {
namespace {

using std::chrono::steady_clock;
using namespace std::chrono_literals;

constexpr auto PATIENCE = 10s;         // for a program that holds the clipboard and doesn't answer
constexpr auto BETWEEN_LOOKS = 500ms;  // checks whether that program still runs
constexpr auto LONGEST = 60s;          // for everything that it sends, piece by piece
constexpr auto TIME_TO_FILL = 3ms;     // for the other program to fill a piece
constexpr size_t MOST = 100 << 20;     // bytes

constexpr char NO_CLIPBOARD[] = "The selected clipboard is not supported with the current system configuration.";
constexpr char HELD_BY_ANOTHER[] = "The native clipboard is not accessible due to being held by another party.";
constexpr char UNKNOWN_ERROR[] = "Unknown error while interacting with the clipboard: ";

// Old file managers only offer the second format. Its first line says whether the files are copied or cut.
constexpr const char* FILE_LISTS[] = {"text/uri-list", "x-special/gnome-copied-files"};

// Best first. Not every program offers its pictures as PNG.
struct PictureFormat {
  const char *format, *file_name;
};
constexpr PictureFormat PICTURES[] = {{"image/png", "image.png"},
                                      {"image/webp", "image.webp"},
                                      {"image/jpeg", "image.jpg"},
                                      {"image/gif", "image.gif"},
                                      {"image/bmp", "image.bmp"}};

struct Property {
  Atom type = None;
  std::string bytes;
};

// Has a connection of its own, since the window's belongs to the event loop.
class Reader {
 public:
  Reader() : display_(XOpenDisplay(nullptr), XCloseDisplay) {
    if (!display_) return;
    window_ = XCreateSimpleWindow(display(), DefaultRootWindow(display()), 0, 0, 1, 1, 0, 0, 0);
    XSelectInput(display(), window_, PropertyChangeMask);
  }

  bool has_given_up() const { return has_given_up_; }
  bool has_owner() { return display_ && XGetSelectionOwner(display(), atom("CLIPBOARD")) != None; }

  std::optional<std::string> get(const char* format) {
    if (has_given_up_) return {};
    const Atom target = atom(format), answer = atom("TALVERNO_CLIPBOARD");
    XDeleteProperty(display(), window_, answer);
    XConvertSelection(display(), atom("CLIPBOARD"), target, answer, window_, CurrentTime);
    const auto notice = wait([](const XEvent& event) { return event.type == SelectionNotify; });
    if (!notice || notice->xselection.property == None) return {};
    Property whole = take(answer);
    return whole.type == atom("INCR") ? take_pieces(answer) : std::move(whole.bytes);
  }

  bool offers(std::string_view targets, const char* format) {
    const Atom wanted = atom(format);
    for (size_t at = 0; at + sizeof(Atom) <= targets.size(); at += sizeof(Atom)) {
      Atom offered;
      std::memcpy(&offered, targets.data() + at, sizeof offered);
      if (offered == wanted) return true;
    }
    return false;
  }

 private:
  Display* display() const { return display_.get(); }
  Atom atom(const char* name) const { return XInternAtom(display(), name, False); }

  template <class Wanted> std::optional<XEvent> wait(Wanted wanted) {
    const auto end = std::min(steady_clock::now() + PATIENCE, last_moment_);
    while (true) {
      while (XPending(display()) > 0) {
        XEvent event;
        XNextEvent(display(), &event);
        if (wanted(event)) return event;
      }
      const auto left = std::chrono::duration_cast<std::chrono::milliseconds>(end - steady_clock::now());
      pollfd answers{ConnectionNumber(display()), POLLIN, 0};
      const int heard = left > 0ms ? poll(&answers, 1, int(std::min(left, BETWEEN_LOOKS).count())) : -1;
      if (heard > 0 || (heard == 0 && (has_owner() || XPending(display()) > 0))) continue;
      log::warn("platform", "clipboard: no answer from the program that holds it");
      has_given_up_ = true;
      return {};
    }
  }

  // KWin sends the next piece as soon as this one is taken, even if it isn't filled yet. So this waits first.
  Property take(Atom name) {
    std::this_thread::sleep_for(TIME_TO_FILL);
    Property property;
    int format = 0;
    unsigned long count = 0, rest = 0;
    unsigned char* value = nullptr;
    XGetWindowProperty(display(), window_, name, 0, long(MOST / 4), True, AnyPropertyType, &property.type, &format,
                       &count, &rest, &value);
    // 32-bit numbers arrive as longs.
    const size_t unit = format == 32 ? sizeof(long) : size_t(format) / 8;
    if (value) property.bytes.assign(reinterpret_cast<const char*>(value), count * unit);
    if (value) XFree(value);
    return property;
  }

  // Large contents arrive in pieces; an empty one is the end.
  std::optional<std::string> take_pieces(Atom name) {
    std::string whole;
    while (whole.size() < MOST) {
      const bool came = wait([&](const XEvent& event) {
                          return event.type == PropertyNotify && event.xproperty.atom == name &&
                                 event.xproperty.state == PropertyNewValue;
                        }).has_value();
      if (!came) return {};
      const Property piece = take(name);
      if (piece.bytes.empty()) return whole;
      whole += piece.bytes;
    }
    return {};
  }

  std::unique_ptr<Display, int (*)(Display*)> display_;
  Window window_ = None;
  bool has_given_up_ = false;
  const steady_clock::time_point last_moment_ = steady_clock::now() + LONGEST;
};

// Sends the picture to every program that asks. Uses XCB, since Xlib would end this program if the other one's window
// disappears meanwhile.
class Offer {
 public:
  explicit Offer(std::string png) : png_(std::move(png)), connection_(xcb_connect(nullptr, nullptr), xcb_disconnect) {}

  Result<void> take_clipboard() {
    if (xcb_connection_has_error(x())) return std::unexpected(base::Error{NO_CLIPBOARD});
    const xcb_screen_t& screen = *xcb_setup_roots_iterator(xcb_get_setup(x())).data;
    window_ = xcb_generate_id(x());
    xcb_create_window(x(), XCB_COPY_FROM_PARENT, window_, screen.root, 0, 0, 1, 1, 0, XCB_WINDOW_CLASS_INPUT_OUTPUT,
                      screen.root_visual, 0, nullptr);
    const xcb_atom_t clipboard = atom("CLIPBOARD");
    xcb_set_selection_owner(x(), window_, clipboard, XCB_CURRENT_TIME);
    const auto owner = held(xcb_get_selection_owner_reply(x(), xcb_get_selection_owner(x(), clipboard), nullptr));
    if (!owner) return std::unexpected(base::Error{UNKNOWN_ERROR + std::string("the X server didn't answer")});
    if (owner->owner != window_) return std::unexpected(base::Error{HELD_BY_ANOTHER});
    return {};
  }

  void serve() {
    while (const auto event = held(xcb_wait_for_event(x()))) {
      switch (event->response_type & 0x7f) {
      case XCB_SELECTION_REQUEST:
        answer(reinterpret_cast<const xcb_selection_request_event_t&>(*event));
        break;
      case XCB_PROPERTY_NOTIFY:
        send_next_piece(reinterpret_cast<const xcb_property_notify_event_t&>(*event));
        break;
      case XCB_SELECTION_CLEAR:
        return;
      }
      xcb_flush(x());
    }
  }

 private:
  static constexpr size_t PIECE = 128 << 10;  // every X server accepts that much at once
  struct Transfer {
    xcb_window_t to;
    xcb_atom_t property;
    size_t sent = 0;
  };

  template <class Reply> static std::unique_ptr<Reply, void (*)(void*)> held(Reply* reply) {
    return {reply, std::free};
  }
  xcb_connection_t* x() const { return connection_.get(); }

  xcb_atom_t atom(std::string_view name) const {
    const auto cookie = xcb_intern_atom(x(), false, uint16_t(name.size()), name.data());
    const auto reply = held(xcb_intern_atom_reply(x(), cookie, nullptr));
    return reply ? reply->atom : xcb_atom_t(XCB_ATOM_NONE);
  }

  void set(const Transfer& to, xcb_atom_t type, uint8_t bits, size_t count, const void* values) const {
    xcb_change_property(x(), XCB_PROP_MODE_REPLACE, to.to, to.property, type, bits, uint32_t(count), values);
  }

  void answer(const xcb_selection_request_event_t& request) {
    const xcb_atom_t formats = atom("TARGETS"), png = atom("image/png");
    const Transfer to{request.requestor, request.property ? request.property : request.target};
    xcb_selection_notify_event_t notice{};
    notice.response_type = XCB_SELECTION_NOTIFY;
    notice.time = request.time;
    notice.requestor = request.requestor;
    notice.selection = request.selection;
    notice.target = request.target;
    notice.property = to.property;
    if (request.target == formats) {
      const xcb_atom_t offered[]{formats, png};
      set(to, XCB_ATOM_ATOM, 32, std::size(offered), offered);
    } else if (request.target == png) {
      begin(to, png);
    } else {
      notice.property = XCB_ATOM_NONE;
    }
    xcb_send_event(x(), false, request.requestor, 0, reinterpret_cast<const char*>(&notice));
  }

  void begin(const Transfer& to, xcb_atom_t png) {
    if (png_.size() <= PIECE) return set(to, png, 8, png_.size(), png_.data());
    const uint32_t events = XCB_EVENT_MASK_PROPERTY_CHANGE, size = uint32_t(png_.size());
    xcb_change_window_attributes(x(), to.to, XCB_CW_EVENT_MASK, &events);
    set(to, atom("INCR"), 32, 1, &size);
    transfers_.push_back(to);
  }

  // The other program deletes each piece once it has read it. An empty piece is the end.
  void send_next_piece(const xcb_property_notify_event_t& event) {
    if (event.state != XCB_PROPERTY_DELETE) return;
    const auto transfer = std::ranges::find_if(
        transfers_, [&](const Transfer& one) { return one.to == event.window && one.property == event.atom; });
    if (transfer == transfers_.end()) return;
    const size_t size = std::min(PIECE, png_.size() - transfer->sent);
    set(*transfer, atom("image/png"), 8, size, png_.data() + transfer->sent);
    transfer->sent += size;
    if (size == 0) transfers_.erase(transfer);
  }

  std::string png_;
  std::unique_ptr<xcb_connection_t, void (*)(xcb_connection_t*)> connection_;
  xcb_window_t window_ = XCB_NONE;
  std::vector<Transfer> transfers_;
};

std::vector<std::filesystem::path> files_of(std::string_view list) {
  std::vector<std::filesystem::path> files;
  while (!list.empty()) {
    const size_t end = std::min(list.find_first_of("\r\n"), list.size());
    if (auto path = platform::path_of(list.substr(0, end))) files.push_back(std::move(*path));
    list.remove_prefix(std::min(end + 1, list.size()));
  }
  return files;
}

bool is_address(std::string_view text) {
  const auto url = text::parse_url(text);
  return url && (url->host || url->scheme == "data") && text::words(text).size() == 1;
}

}

std::optional<Copied> read() {
  Copied copied;
  Reader reader;
  if (!reader.has_owner()) return copied;
  const std::string formats = reader.get("TARGETS").value_or("");
  for (const char* list : FILE_LISTS) {
    if (reader.offers(formats, list)) copied.files = files_of(reader.get(list).value_or(""));
    if (!copied.files.empty()) return copied;
  }
  // Asks only for offered formats, since some programs would send a picture as text.
  for (const char* format : {"UTF8_STRING", "text/plain;charset=utf-8", "STRING"})
    if (copied.text.empty() && reader.offers(formats, format)) copied.text = reader.get(format).value_or("");
  copied.text = text::make_utf8(copied.text);  // other programs may send anything
  // Office programs also offer a picture of copied text, and browsers also offer the address of a copied picture.
  const bool is_words = !text::trim(copied.text).empty() && !is_address(copied.text);
  for (const auto& [format, file_name] : PICTURES) {
    if (!is_words && reader.offers(formats, format)) copied.picture = reader.get(format).value_or("");
    if (!copied.picture.empty()) return Copied{.picture = std::move(copied.picture), .picture_name = file_name};
  }
  if (reader.has_given_up()) return {};
  return copied;
}

Result<void> copy_picture(std::string png) {
  auto offer = std::make_unique<Offer>(std::move(png));
  if (auto taken = offer->take_clipboard(); !taken) return taken;
  std::thread([offer = std::move(offer)] { offer->serve(); }).detach();
  return {};
}

}
