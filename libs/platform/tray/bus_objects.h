#pragma once

#include <atomic>
#include <chrono>
#include <map>
#include <optional>

#include "platform/bus.h"
#include "platform/tray/tray.h"

// The tray's objects on the session bus, for the tray's thread. None of them waits for an answer. Private to this
// folder.
namespace tray {

using Report = std::function<void(Event)>;
using Properties = std::map<std::string, sdbus::Variant>;

inline constexpr char WATCHER[] = "org.kde.StatusNotifierWatcher", WATCHER_PATH[] = "/StatusNotifierWatcher";
inline constexpr char ITEM[] = "org.kde.StatusNotifierItem", ITEM_PATH[] = "/StatusNotifierItem";
inline constexpr char MENU[] = "com.canonical.dbusmenu", MENU_PATH[] = "/MenuBar";
inline constexpr char LAUNCHER[] = "com.canonical.Unity.LauncherEntry";
inline constexpr char NOTIFIER[] = "org.freedesktop.Notifications", NOTIFIER_PATH[] = "/org/freedesktop/Notifications";

using Pixmaps = std::vector<sdbus::Struct<int32_t, int32_t, std::vector<uint8_t>>>;
using MenuLayout = sdbus::Struct<int32_t, Properties, std::vector<sdbus::Variant>>;

// The icon, as a StatusNotifierItem. It announces itself to each panel that starts.
class StatusItem {
 public:
  StatusItem(sdbus::IConnection&, Look, Report, std::atomic<bool>& is_shown);
  void set(Look);

 private:
  void publish();
  void announce();
  void ask_for_host();

  Look look_;
  Report report_;
  std::atomic<bool>& is_shown_;
  std::unique_ptr<sdbus::IObject> object_;
  std::unique_ptr<sdbus::IProxy> watcher_;
  sdbus::Slot owner_changes_;
};

// The icon's menu, which the panel draws. An item's id is its place, counted from 1; 0 is the root.
class MenuObject {
 public:
  MenuObject(sdbus::IConnection&, Menu, Report);
  void set(Menu);

 private:
  void offer_layout(bus::Interface&);
  void offer_events(bus::Interface&);
  Properties properties(int32_t id) const;
  MenuLayout layout(int32_t id) const;
  void take_event(int32_t id, const std::string& what) const;

  Menu items_;
  Report report_;
  uint32_t revision_ = 1;
  std::unique_ptr<sdbus::IObject> object_;
};

// One notification at a time, which the next one replaces. While the desktop is still accepting one, new ones wait, and
// only the latest of them is shown.
class Notifier {
 public:
  Notifier(sdbus::IConnection&, Report);
  void show(Notification);
  void end();

 private:
  void show_next();
  void send(const Notification&, bool reads_markup);
  void end_turn();
  void close();
  void note_shown(uint32_t id, uint64_t tag);
  std::optional<uint64_t> seen_tag() const;

  using Clock = std::chrono::steady_clock;
  Report report_;
  std::optional<Notification> next_;
  bool is_busy_ = false;     // the desktop hasn't answered yet
  bool ends_ = false;        // close the notification once the desktop has answered, unless another one waits
  uint32_t shown_ = 0;       // the desktop's id of the notification; 0: none
  uint64_t tag_ = 0;         // of the notification that is shown
  Clock::time_point since_;  // when it was shown
  std::optional<uint64_t> tag_before_;  // of the notification that was replaced, if it was there long enough to be read
  std::unique_ptr<sdbus::IProxy> service_;
};

}
