#include "platform/global_keys.h"

#include <algorithm>
#include <array>
#include <vector>

#include <X11/XF86keysym.h>
#include <X11/Xlib.h>
#include <X11/extensions/XInput2.h>
#include <X11/keysym.h>
#include <fmt/format.h>
#include <poll.h>
#include <sys/eventfd.h>
#include <unistd.h>

namespace global_keys {
namespace {

struct Key {
  uint32_t number;
  KeySym symbol;
  std::string name;
};

struct Button {
  uint32_t number;
  int button;
  const char* name;
};
constexpr Button BUTTONS[] = {
    {MIDDLE_BUTTON, 2, "Middle Mouse"}, {BACK_BUTTON, 8, "Mouse 4"}, {FORWARD_BUTTON, 9, "Mouse 5"}};

// A number may stand for several keys.
std::vector<Key> make_keys() {
  // clang-format off
  std::vector<Key> keys{
      {8, XK_BackSpace, "Backspace"},     {9, XK_Tab, "Tab"},                  {13, XK_Return, "Enter"},
      {19, XK_Pause, "Pause"},            {20, XK_Caps_Lock, "Caps Lock"},     {27, XK_Escape, "Esc"},
      {32, XK_space, "Space"},            {33, XK_Prior, "Page Up"},           {34, XK_Next, "Page Down"},
      {35, XK_End, "End"},                {36, XK_Home, "Home"},               {37, XK_Left, "Left"},
      {38, XK_Up, "Up"},                  {39, XK_Right, "Right"},             {40, XK_Down, "Down"},
      {44, XK_Print, "Print Screen"},     {45, XK_Insert, "Insert"},           {46, XK_Delete, "Delete"},
      {91, XK_Super_L, "Left Super"},     {92, XK_Super_R, "Right Super"},     {93, XK_Menu, "Menu"},
      {106, XK_KP_Multiply, "Num *"},     {107, XK_KP_Add, "Num +"},           {109, XK_KP_Subtract, "Num -"},
      {110, XK_KP_Decimal, "Num ."},      {111, XK_KP_Divide, "Num /"},        {13, XK_KP_Enter, "Enter"},
      {144, XK_Num_Lock, "Num Lock"},     {145, XK_Scroll_Lock, "Scroll Lock"},
      {160, XK_Shift_L, "Left Shift"},    {161, XK_Shift_R, "Right Shift"},    {162, XK_Control_L, "Left Ctrl"},
      {163, XK_Control_R, "Right Ctrl"},  {164, XK_Alt_L, "Left Alt"},         {165, XK_Alt_R, "Right Alt"},
      {165, XK_ISO_Level3_Shift, "Right Alt"},
      {16, XK_Shift_L, "Shift"},          {16, XK_Shift_R, "Shift"},           {17, XK_Control_L, "Ctrl"},
      {17, XK_Control_R, "Ctrl"},         {18, XK_Alt_L, "Alt"},               {18, XK_Alt_R, "Alt"},
      {173, XF86XK_AudioMute, "Mute"},    {179, XF86XK_AudioPlay, "Play"},
      {186, XK_semicolon, ";"},           {187, XK_equal, "="},                {188, XK_comma, ","},
      {189, XK_minus, "-"},               {190, XK_period, "."},               {191, XK_slash, "/"},
      {192, XK_grave, "`"},               {219, XK_bracketleft, "["},          {220, XK_backslash, "\\"},
      {221, XK_bracketright, "]"},        {222, XK_apostrophe, "'"},           {226, XK_less, "<"},
  };
  // clang-format on
  for (uint32_t n = 0; n < 26; ++n) keys.push_back({'A' + n, XK_a + n, std::string(1, char('A' + n))});
  for (uint32_t n = 0; n < 10; ++n) keys.push_back({'0' + n, XK_0 + n, std::to_string(n)});
  for (uint32_t n = 0; n < 10; ++n) keys.push_back({96 + n, XK_KP_0 + n, fmt::format("Num {}", n)});
  for (uint32_t n = 0; n < 24; ++n) keys.push_back({112 + n, XK_F1 + n, fmt::format("F{}", n + 1)});
  return keys;
}

const std::vector<Key>& keys() {
  static const auto& all = *new std::vector<Key>(make_keys());  // a polling thread may outlive static objects
  return all;
}

using Keymap = std::array<char, 32>;

// 0: the display has no XInput 2.
int master_pointer(Display* display) {
  int major = 2, minor = 1, count = 0, pointer = 0;  // 2.1: raw events arrive even while a program grabs the device
  if (XIQueryVersion(display, &major, &minor) != Success) return 0;
  XIDeviceInfo* const devices = XIQueryDevice(display, XIAllMasterDevices, &count);
  for (int n = 0; n < count && !pointer; ++n)
    if (devices[n].use == XIMasterPointer) pointer = devices[n].deviceid;
  XIFreeDeviceInfo(devices);
  return pointer;
}

}

struct Connection {
  std::unique_ptr<Display, int (*)(Display*)> display{XOpenDisplay(nullptr), XCloseDisplay};
  int pointer = 0;
  bool hears_events = false;

  void hear_events() {
    if (std::exchange(hears_events, true)) return;
    std::array<unsigned char, XIMaskLen(XI_LASTEVENT)> bits{};
    for (const int event : {XI_RawKeyPress, XI_RawKeyRelease, XI_RawButtonPress, XI_RawButtonRelease})
      XISetMask(bits.data(), event);
    XIEventMask mask{XIAllMasterDevices, int(bits.size()), bits.data()};
    XISelectEvents(display.get(), DefaultRootWindow(display.get()), &mask, 1);
  }

  bool take_events() {
    const int count = XPending(display.get());
    XEvent event;
    for (int i = 0; i < count; ++i) XNextEvent(display.get(), &event);
    return count > 0;
  }

  Keymap keymap() {
    Keymap held{};
    XQueryKeymap(display.get(), held.data());
    return held;
  }

  bool is_in(const Keymap& held, const Key& key) {
    const KeyCode code = XKeysymToKeycode(display.get(), key.symbol);
    return code && held[code / 8] >> code % 8 & 1;
  }

  // The core protocol doesn't know the buttons beyond the wheel.
  bool is_down(const Button& wanted) {
    if (!pointer) return false;
    Window root, child;
    double x, y;
    XIButtonState buttons{};
    XIModifierState modifiers;
    XIGroupState group;
    XIQueryPointer(display.get(), pointer, DefaultRootWindow(display.get()), &root, &child, &x, &y, &x, &y, &buttons,
                   &modifiers, &group);
    const bool is_down = wanted.button / 8 < buttons.mask_len && XIMaskIsSet(buttons.mask, wanted.button);
    XFree(buttons.mask);
    return is_down;
  }
};

std::string key_name(uint32_t key) {
  if (const auto* button = std::ranges::find(BUTTONS, key, &Button::number); button != std::end(BUTTONS))
    return button->name;
  const auto known = std::ranges::find(keys(), key, &Key::number);
  return known == keys().end() ? fmt::format("Key {}", key) : known->name;
}

Keyboard::Keyboard() : connection_(std::make_unique<Connection>()), interrupted_(eventfd(0, EFD_CLOEXEC)) {
  Display* const display = connection_->display.get();
  if (!display)
    connection_.reset();
  else
    connection_->pointer = master_pointer(display);
}

Keyboard::~Keyboard() {
  close(interrupted_);
}

bool Keyboard::is_down(uint32_t number) {
  if (!connection_) return false;
  if (const auto* button = std::ranges::find(BUTTONS, number, &Button::number); button != std::end(BUTTONS))
    return connection_->is_down(*button);
  const Keymap held = connection_->keymap();
  return std::ranges::any_of(keys(),
                             [&](const Key& key) { return key.number == number && connection_->is_in(held, key); });
}

void Keyboard::wait(std::chrono::milliseconds time) {
  constexpr std::chrono::milliseconds WITHOUT_EVENTS{8};
  pollfd sources[]{{interrupted_, POLLIN, 0}, {-1, POLLIN, 0}};
  if (connection_ && connection_->pointer) {
    connection_->hear_events();
    if (connection_->take_events()) return;
    sources[1].fd = ConnectionNumber(connection_->display.get());
  } else {
    time = std::min(time, WITHOUT_EVENTS);
  }
  if (poll(sources, std::size(sources), int(time.count())) > 0 && sources[1].revents) connection_->take_events();
}

void Keyboard::interrupt() {
  eventfd_write(interrupted_, 1);
}

std::optional<uint32_t> Keyboard::held_key() {
  if (!connection_) return {};
  for (const Button& button : BUTTONS)
    if (connection_->is_down(button)) return button.number;
  const Keymap held = connection_->keymap();
  for (const Key& key : keys())
    if (connection_->is_in(held, key)) return key.number;
  return {};
}

}
