#include <chrono>
#include <cstdlib>
#include <string>
#include <thread>

#include <doctest/doctest.h>
#include <unistd.h>

#include "base/files.h"
#include "platform/capture/testing/x_server.h"
#include "platform/clipboard.h"

namespace {

const files::Path folder = std::filesystem::temp_directory_path() / ("talverno-clipboard-" + std::to_string(getpid()));

// A screen that nobody sees, with a clipboard of its own.
class Screen {
 public:
  ~Screen() { files::remove_tree(folder); }

  static void copy(const std::string& format, std::string_view bytes) {
    REQUIRE(files::replace(folder / "copied", bytes));
    const std::string command = "xclip -selection clipboard -t " + format + " -i " + (folder / "copied").string();
    REQUIRE(std::system(command.c_str()) == 0);
  }

 private:
  const capture::testing::XServer server_;
};

// xclip takes the clipboard over a moment after it has returned.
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
  const Screen screen;
  CHECK(clipboard::read().value().files.empty());

  Screen::copy("text/uri-list", "file:///tmp/a%20b.txt\r\nhttps://example.com/\r\nfile://localhost/c\r\n");
  CHECK(soon([](const auto& read) { return read.files == std::vector<files::Path>{"/tmp/a b.txt", "/c"}; }));

  for (const size_t size : {size_t{1000}, size_t{20} << 20}) {
    std::string picture(size, 'x');
    for (size_t i = 0; i < size; i += 997) picture[i] = char(i);
    Screen::copy("image/png", picture);
    CHECK(soon([&](const auto& read) { return read.picture == picture && read.text.empty(); }));
  }

  Screen::copy("x-special/gnome-copied-files", "cut\nfile:///tmp/d");
  CHECK(soon([](const auto& read) { return read.files == std::vector<files::Path>{"/tmp/d"}; }));
  Screen::copy("image/jpeg", "a photo");
  CHECK(soon([](const auto& read) { return read.picture == "a photo" && read.picture_name == "image.jpg"; }));

  Screen::copy("UTF8_STRING", "w\xC3\xB6rds \xFF");
  CHECK(soon([](const auto& read) { return read.text == "wörds \uFFFD" && read.picture.empty(); }));

  // Ours, to another program and back.
  const std::string ours(size_t{3} << 20, 'o');
  REQUIRE(clipboard::copy_picture(ours));
  CHECK(clipboard::read().value().picture == ours);
  const files::Path pasted = folder / "pasted";
  CHECK(std::system(("xclip -selection clipboard -t image/png -o >" + pasted.string()).c_str()) == 0);
  CHECK(files::read(pasted) == ours);
}
