#include <chrono>
#include <cstdint>
#include <cstdlib>
#include <mutex>
#include <thread>

#include <doctest/doctest.h>

#include "platform/file_dialog.h"
#include "platform/testing/file_portal.h"

namespace {

using Files = std::vector<std::filesystem::path>;

bool eventually(const auto& is_so) {
  for (int i = 0; i < 1000 && !is_so(); ++i) std::this_thread::sleep_for(std::chrono::milliseconds(10));
  return is_so();
}

}

TEST_CASE("portal: file dialogs keep their answers apart and close with who asked, and without a portal it is told") {
  std::string refusal;
  CHECK_FALSE(file_dialog::open("Upload", [&](const auto& files) { refusal = files ? "" : files.error().text; }));
  CHECK(refusal == file_dialog::NO_PORTAL);

  file_dialog::testing::Portal desktop;
  std::mutex mutex;
  Files chosen[3];
  file_dialog::stay_above(reinterpret_cast<void*>(0x2a));
  const auto open = [&](Files& files) {
    return file_dialog::open("Upload", [&](const auto& answer) {
      const std::lock_guard lock(mutex);
      files = answer.value();
    });
  };
  const auto has_chosen = [&](size_t dialog, const Files& files) {
    return eventually([&] {
      const std::lock_guard lock(mutex);
      return chosen[dialog] == files;
    });
  };
  const auto first = open(chosen[0]), second = open(chosen[1]);
  auto third = open(chosen[2]);
  REQUIRE(eventually([&] { return desktop.dialogs().size() == 3; }));
  CHECK(desktop.dialogs()[0].parent == "x11:2a");
  third.reset();
  CHECK(eventually([&] { return desktop.dialogs()[2].is_closed; }));
  for (const size_t dialog : {2, 1, 0}) desktop.answer(dialog, "/" + std::to_string(dialog));
  CHECK(has_chosen(0, {"/0"}));
  CHECK(has_chosen(1, {"/1"}));
  CHECK(has_chosen(2, {}));
}
