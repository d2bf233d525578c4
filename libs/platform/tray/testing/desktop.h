#pragma once

#include <chrono>
#include <cstdint>
#include <memory>
#include <string>
#include <vector>

#include "platform/tray/tray.h"

namespace tray::testing {

// A session bus of its own, which this process uses from now on, with stand-ins for a panel and for the service that
// shows notifications.
class Desktop {
 public:
  Desktop();
  ~Desktop();

  void start_panel(bool shows_icons = true);
  void stop_panel();

  // About the icon that has announced itself to the panel.
  bool has_icon();
  Look look();  // its count is the last one sent to a dock
  Menu menu();
  void click_icon();
  void choose(const std::string& label);

  std::vector<Notification> notifications();  // titles and texts; one that was closed has none
  size_t heard_notifications();               // including those that were replaced
  // The program hears of the click only after this time, as if the notification had been there that long.
  void click_notification(size_t place, std::chrono::milliseconds after = std::chrono::seconds(1));

 private:
  std::unique_ptr<struct Services> services_;
};

}
