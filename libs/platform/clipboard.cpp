#include "platform/clipboard.h"

#include <chrono>
#include <cstring>
#include <memory>
#include <optional>

#include <X11/Xatom.h>
#include <X11/Xlib.h>
#include <X11/extensions/XRes.h>
#include <poll.h>
#include <unistd.h>

#include "base/log.h"
#include "platform/file_address.h"

namespace clipboard {
namespace {

using std::chrono::steady_clock;
using namespace std::chrono_literals;

constexpr auto PATIENCE = 1s;       // with a program that holds the clipboard and doesn't answer
constexpr size_t MOST = 256 << 20;  // bytes

struct Property {
  Atom type = None;
  std::string bytes;
};

// A connection of its own: the window's belongs to its event loop.
class Reader {
 public:
  Reader() : display_(XOpenDisplay(nullptr), XCloseDisplay) {
    if (!display_) return;
    window_ = XCreateSimpleWindow(display(), DefaultRootWindow(display()), 0, 0, 1, 1, 0, 0, 0);
    XSelectInput(display(), window_, PropertyChangeMask);
  }

  // Waiting for an answer of this very thread would take forever.
  bool may_ask() {
    if (!display_) return false;
    const Window owner = XGetSelectionOwner(display(), atom("CLIPBOARD"));
    return owner != None && process_of(owner) != getpid();
  }

  std::optional<std::string> get(const char* format) {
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

  pid_t process_of(Window window) const {
    XResClientIdSpec wanted{window, XRES_CLIENT_ID_PID_MASK};
    long count = 0;
    XResClientIdValue* ids = nullptr;
    if (XResQueryClientIds(display(), 1, &wanted, &count, &ids) != Success) return -1;
    pid_t process = -1;
    for (long i = 0; i < count; ++i) process = std::max(process, XResGetClientPid(&ids[i]));
    XResClientIdsDestroy(count, ids);
    return process;
  }

  template <class Wanted> std::optional<XEvent> wait(Wanted wanted) {
    const auto end = steady_clock::now() + PATIENCE;
    while (true) {
      while (XPending(display()) > 0) {
        XEvent event;
        XNextEvent(display(), &event);
        if (wanted(event)) return event;
      }
      const auto left = std::chrono::duration_cast<std::chrono::milliseconds>(end - steady_clock::now());
      pollfd answers{ConnectionNumber(display()), POLLIN, 0};
      if (left <= 0ms || poll(&answers, 1, int(left.count())) <= 0) {
        log::warn("platform", "clipboard: no answer from the program that holds it");
        return {};
      }
    }
  }

  Property take(Atom name) {
    Property property;
    int format = 0;
    unsigned long count = 0, rest = 0;
    unsigned char* value = nullptr;
    XGetWindowProperty(display(), window_, name, 0, long(MOST / 4), True, AnyPropertyType, &property.type, &format,
                       &count, &rest, &value);
    // Numbers of 32 bits come as longs.
    const size_t unit = format == 32 ? sizeof(long) : size_t(format) / 8;
    if (value) property.bytes.assign(reinterpret_cast<const char*>(value), count * unit);
    if (value) XFree(value);
    return property;
  }

  // Large contents come one after the other; an empty piece ends them.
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

}

Copied read() {
  Copied copied;
  Reader reader;
  if (!reader.may_ask()) return copied;
  const std::string formats = reader.get("TARGETS").value_or("");
  if (reader.offers(formats, "text/uri-list")) copied.files = files_of(reader.get("text/uri-list").value_or(""));
  if (copied.files.empty() && reader.offers(formats, "image/png")) copied.png = reader.get("image/png").value_or("");
  return copied;
}

}
