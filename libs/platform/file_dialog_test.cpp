#include <atomic>
#include <cstdint>
#include <cstdlib>
#include <mutex>
#include <thread>

#include <doctest/doctest.h>

#include "platform/capture/testing/daemon.h"
#include "platform/file_dialog.h"
#include "platform/portal.h"

namespace {

using portal::Options;
using Files = std::vector<std::filesystem::path>;

constexpr char CHOOSER[] = "org.freedesktop.portal.FileChooser", REQUEST[] = "org.freedesktop.portal.Request";

bool eventually(const auto& is_so) {
  for (int i = 0; i < 1000 && !is_so(); ++i) std::this_thread::sleep_for(std::chrono::milliseconds(10));
  return is_so();
}

// A desktop whose user answers the dialogs when the test says so.
class Portal {
 public:
  Portal() {
    bus::Interface chooser(*object_, CHOOSER);
    chooser.method("OpenFile", [this](const std::string& parent, const std::string&, const Options& options) {
      std::string sender = bus::caller(*object_).substr(1);
      std::ranges::replace(sender, '.', '_');
      const std::lock_guard lock(mutex_);
      parents_.push_back(parent);
      const sdbus::ObjectPath path(std::string(portal::PATH) + "/request/" + sender + "/" +
                                   options.at("handle_token").get<std::string>());
      bus::Interface request(*requests_.emplace_back(sdbus::createObject(*bus_, path)), REQUEST);
      request.method("Close", [this, dialog = requests_.size() - 1] { closed_ = dialog; });
      request.publish();
      return path;
    });
    chooser.publish();
    bus_->enterEventLoopAsync();
  }
  ~Portal() { bus_->leaveEventLoop(); }

  std::vector<std::string> parents() {
    const std::lock_guard lock(mutex_);
    return parents_;
  }

  size_t closed() const { return closed_; }

  void answer(size_t dialog, const std::string& address) {
    const std::lock_guard lock(mutex_);
    requests_.at(dialog)
        ->emitSignal("Response")
        .onInterface(REQUEST)
        .withArguments(uint32_t(0), Options{{"uris", sdbus::Variant(std::vector{address})}});
  }

 private:
  const std::unique_ptr<sdbus::IConnection> bus_ = sdbus::createSessionBusConnection(bus::Name(portal::NAME));
  const std::unique_ptr<sdbus::IObject> object_ = sdbus::createObject(*bus_, sdbus::ObjectPath(portal::PATH));
  std::mutex mutex_;
  std::vector<std::string> parents_;
  std::vector<std::unique_ptr<sdbus::IObject>> requests_;
  std::atomic<size_t> closed_ = SIZE_MAX;
};

}

TEST_CASE("portal: two file dialogs keep their answers apart, and without one it is told what to install") {
  setenv("DBUS_SESSION_BUS_ADDRESS", "disabled:", 1);
  std::string refusal;
  file_dialog::open("Upload", [&](const auto& files) { refusal = files ? "" : files.error().text; });
  CHECK(refusal == file_dialog::NO_PORTAL);

  capture::testing::Daemon daemon("dbus-daemon --session --nofork --print-address");
  setenv("DBUS_SESSION_BUS_ADDRESS", daemon.read_line().c_str(), 1);
  Portal desktop;
  std::mutex mutex;
  Files chosen[2];
  file_dialog::stay_above(reinterpret_cast<void*>(0x2a));
  const auto open = [&](const char* title, Files& files) {
    file_dialog::open(title, [&](const auto& answer) {
      const std::lock_guard lock(mutex);
      files = answer.value();
    });
  };
  open("Upload", chosen[0]);
  open("Change Avatar", chosen[1]);
  REQUIRE(eventually([&] { return desktop.parents().size() == 2; }));
  CHECK(desktop.parents()[0] == "x11:2a");
  desktop.answer(1, "file:///second");
  desktop.answer(0, "file:///first");
  CHECK(eventually([&] {
    const std::lock_guard lock(mutex);
    return chosen[0] == Files{"/first"} && chosen[1] == Files{"/second"};
  }));

  // A double click leaves one dialog.
  for (int i = 0; i < 2; ++i) open("Upload", chosen[0]);
  CHECK(eventually([&] { return desktop.closed() == 2; }));
  REQUIRE(eventually([&] { return desktop.parents().size() == 4; }));
  desktop.answer(3, "file:///third");
  CHECK(eventually([&] {
    const std::lock_guard lock(mutex);
    return chosen[0] == Files{"/third"};
  }));

  setenv("DBUS_SESSION_BUS_ADDRESS", "disabled:", 1);
}
