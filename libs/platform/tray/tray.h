#pragma once

#include <cstdint>
#include <functional>
#include <memory>
#include <string>
#include <vector>

// The program's icon in the desktop's panel, and its notifications. A thread of its own talks to the session bus, so no
// call here waits for the desktop.
namespace tray {

struct Icon {
  uint32_t side = 0;
  std::vector<uint8_t> rgba;  // colours not multiplied by alpha
};

struct Look {
  Icon icon;
  std::string description;  // under the name in the tooltip
  uint32_t count = 0;       // on the program's button in a dock or taskbar; 0: none
};

using Menu = std::vector<std::string>;  // an empty label is a separator

struct Notification {
  static constexpr size_t LONGEST_TITLE = 63, LONGEST_TEXT = 255;  // letters; the rest is not shown
  std::string title, text;                                         // plain text
  std::string button;  // shown by desktops on which a click on the text does nothing
  Icon icon;
  uint64_t tag = 0;  // comes back with a click
};

struct Event {
  enum Kind : uint8_t { IconClicked, MenuItemChosen, NotificationClicked } kind;
  uint64_t which = 0;  // the place in the menu, or the notification's tag
};

class Tray {
 public:
  Tray(Look, Menu, std::function<void()> wake);  // `wake` is called on another thread when an event waits
  ~Tray();
  Tray(const Tray&) = delete;

  bool is_shown() const;  // whether a panel shows the icon now: some desktops have none
  void set_look(Look);
  void set_menu(Menu);
  void notify(Notification);  // replaces the last one; also works without a panel
  void end_notification();    // because the message was read or deleted
  std::vector<Event> take_events();

 private:
  std::shared_ptr<struct Exchange> exchange_;
};

}
