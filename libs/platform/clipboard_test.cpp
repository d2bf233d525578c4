#include <algorithm>
#include <chrono>
#include <cstdlib>
#include <map>
#include <optional>
#include <string>
#include <thread>
#include <vector>

#include <doctest/doctest.h>
#include <unistd.h>

#include "base/files.h"
#include "platform/capture/testing/x_server.h"
#include "platform/clipboard.h"
#include "platform/file_address.h"

// clang-format off: X11's macros take common words, so it comes last
#include <X11/Xatom.h>
#include <X11/Xlib.h>
// clang-format on

namespace {

const files::Path folder = std::filesystem::temp_directory_path() / ("talverno-clipboard-" + std::to_string(getpid()));

// An invisible screen with a clipboard of its own.
class Desktop {
 public:
  ~Desktop() { files::remove_tree(folder); }

  static void copy(const std::string& format, std::string_view bytes) {
    REQUIRE(files::replace(folder / "copied", bytes));
    const std::string command = "xclip -selection clipboard -t " + format + " -i " + (folder / "copied").string();
    REQUIRE(std::system(command.c_str()) == 0);
  }

 private:
  const capture::testing::XServer server_;
};

// A program that offers several formats. It sends large contents as KWin does: the next piece follows as soon as the
// last one is taken, even if it isn't filled yet.
class Owner {
 public:
  explicit Owner(std::map<std::string, std::string> formats) : formats_(std::move(formats)) {
    XSetSelectionOwner(x_, atom("CLIPBOARD"), XCreateSimpleWindow(x_, DefaultRootWindow(x_), 0, 0, 1, 1, 0, 0, 0), 0);
    XSync(x_, False);
    thread_ = std::jthread([this](const std::stop_token& is_over) { serve(is_over); });
  }
  ~Owner() {
    thread_ = {};
    XCloseDisplay(x_);
  }

 private:
  using Clock = std::chrono::steady_clock;
  static constexpr size_t PIECE = 64 << 10;
  static constexpr std::chrono::milliseconds TIME_TO_FILL{2};

  Atom atom(const std::string& name) { return XInternAtom(x_, name.c_str(), False); }
  void set(Window to, Atom property, Atom type, int bits, const void* values, size_t count) {
    handed_on_ = Clock::now();  // before the other program can take it
    XChangeProperty(x_, to, property, type, bits, PropModeReplace, static_cast<const uint8_t*>(values), int(count));
  }

  void serve(const std::stop_token& is_over) {
    for (; !is_over.stop_requested(); std::this_thread::sleep_for(std::chrono::microseconds(100)))
      while (XPending(x_)) {
        XEvent event;
        XNextEvent(x_, &event);
        if (event.type == SelectionRequest) answer(event.xselectionrequest);
        if (event.type == PropertyNotify && event.xproperty.state == PropertyDelete) hand_on(event.xproperty);
        XFlush(x_);
      }
  }

  void answer(const XSelectionRequestEvent& asked) {
    std::vector<Atom> offered;
    for (const auto& [format, bytes] : formats_) {
      offered.push_back(atom(format));
      if (asked.target != offered.back()) continue;
      const long size = long(bytes.size());
      XSelectInput(x_, asked.requestor, bytes.size() > PIECE ? PropertyChangeMask : NoEventMask);
      if (bytes.size() > PIECE)
        set(asked.requestor, asked.property, atom("INCR"), 32, &size, 1);
      else
        set(asked.requestor, asked.property, asked.target, 8, bytes.data(), bytes.size());
      left_ = bytes;
    }
    if (asked.target == atom("TARGETS"))
      set(asked.requestor, asked.property, XA_ATOM, 32, offered.data(), offered.size());
    XEvent notice{};
    notice.xselection = {.type = SelectionNotify,
                         .requestor = asked.requestor,
                         .selection = asked.selection,
                         .target = asked.target,
                         .property = asked.property};
    XSendEvent(x_, asked.requestor, False, NoEventMask, &notice);
  }

  void hand_on(const XPropertyEvent& taken) {
    if (!left_) return;
    std::string piece(left_->substr(0, PIECE));
    left_->remove_prefix(piece.size());
    if (piece.empty()) left_.reset();
    if (Clock::now() - handed_on_ < TIME_TO_FILL) std::ranges::fill(piece, '?');
    set(taken.window, taken.atom, atom("image/png"), 8, piece.data(), piece.size());
  }

  const std::map<std::string, std::string> formats_;
  Display* const x_ = XOpenDisplay(nullptr);
  std::optional<std::string_view> left_;  // none: the end has been sent
  Clock::time_point handed_on_;
  std::jthread thread_;
};

// xclip takes over the clipboard only a moment after it has returned.
bool soon(auto holds) {
  for (int i = 0; i < 200; ++i) {
    if (holds(clipboard::read().value())) return true;
    std::this_thread::sleep_for(std::chrono::milliseconds(10));
  }
  return false;
}

}

TEST_CASE("clipboard: files and pictures of other programs, also very large ones") {
  CHECK(clipboard::read().value().picture.empty());  // no screen at all
  const Desktop screen;
  CHECK(clipboard::read().value().files.empty());

  Desktop::copy("text/uri-list", "file:///tmp/a%20b.txt\r\nhttps://example.com/\r\nfile://localhost/c\r\n");
  CHECK(soon([](const auto& read) { return read.files == std::vector<files::Path>{"/tmp/a b.txt", "/c"}; }));

  for (const size_t size : {size_t{1000}, size_t{20} << 20}) {
    std::string picture(size, 'x');
    for (size_t i = 0; i < size; i += 997) picture[i] = char(i);
    Desktop::copy("image/png", picture);
    CHECK(soon([&](const auto& read) { return read.picture == picture && read.text.empty(); }));
  }

  Desktop::copy("x-special/gnome-copied-files", "cut\nfile:///tmp/d");
  CHECK(soon([](const auto& read) { return read.files == std::vector<files::Path>{"/tmp/d"}; }));
  Desktop::copy("image/jpeg", "a photo");
  CHECK(soon([](const auto& read) { return read.picture == "a photo" && read.picture_name == "image.jpg"; }));

  Desktop::copy("UTF8_STRING", "w\xC3\xB6rds \xFF");
  CHECK(soon([](const auto& read) { return read.text == "wörds \uFFFD" && read.picture.empty(); }));

  // Our own picture, to another program and back.
  const std::string ours(size_t{3} << 20, 'o');
  REQUIRE(clipboard::copy_picture(ours));
  CHECK(clipboard::read().value().picture == ours);
  const files::Path pasted = folder / "pasted";
  CHECK(std::system(("xclip -selection clipboard -t image/png -o >" + pasted.string()).c_str()) == 0);
  CHECK(files::read(pasted) == ours);
}

TEST_CASE("clipboard: words come as words, though an office program also offers a picture of them") {
  const Desktop screen;
  for (const auto& [text, picture] : {std::pair("0151 23456", ""), std::pair("https://a.example/b.png", "a picture")}) {
    const Owner owner({{"UTF8_STRING", text}, {"image/png", "a picture"}});
    const auto read = clipboard::read().value();
    CHECK(read.picture == picture);
    CHECK(read.text == (read.picture.empty() ? text : ""));
  }
}

TEST_CASE("clipboard: a large picture is whole, though its pieces are handed on before they are filled") {
  const Desktop screen;
  const std::string picture(size_t{1} << 20, 'x');
  const Owner owner({{"image/png", picture}});
  const bool is_whole = clipboard::read().value().picture == picture;
  CHECK(is_whole);
}

TEST_CASE("files on a phone or in the network are found where the desktop shows them") {
  setenv("XDG_RUNTIME_DIR", "/run/user/1", 1);
  constexpr std::pair<const char*, const char*> FILES[]{
      {"file://localhost/tmp/a%20b", "/tmp/a b"},
      {"mtp://Some_Phone_1/Internal%20storage/a.jpg", "/run/user/1/gvfs/mtp:host=Some_Phone_1/Internal storage/a.jpg"},
      {"smb://nas/photos/2026/a.jpg", "/run/user/1/gvfs/smb-share:server=nas,share=photos/2026/a.jpg"},
      {"smb://ana@nas/photos/a.jpg", "/run/user/1/gvfs/smb-share:server=nas,share=photos,user=ana/a.jpg"},
      {"mtp://phone//etc/passwd", "/run/user/1/gvfs/mtp:host=phone/etc/passwd"},  // not this computer's own
      {"smb://nas/photos/%2Fetc/passwd", "/run/user/1/gvfs/smb-share:server=nas,share=photos/etc/passwd"},
      {"mtp://phone/..%2F..%2F..%2Fetc/passwd", ""},
      {"https://example.com/a.jpg", ""},
  };
  for (const auto& [address, path] : FILES) CHECK(platform::path_of(address).value_or("") == path);
}
