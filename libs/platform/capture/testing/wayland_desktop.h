#pragma once

#include <cstdint>
#include <memory>
#include <optional>
#include <string>

#include "platform/capture/stream.h"

namespace capture::testing {

// A node of PipeWire that shows one colour, 30 times a second. Destroy it to unplug it.
class VirtualSource {
 public:
  virtual ~VirtualSource() = default;
  virtual uint32_t node() const = 0;
  virtual void paint(uint32_t rgb) = 0;
  virtual int buffers() const = 0;
};

// A real PipeWire and session bus for this process, with a stand-in for the ScreenCast portal.
class WaylandDesktop {
 public:
  WaylandDesktop();
  ~WaylandDesktop();

  std::unique_ptr<VirtualSource> plug_in_camera(const std::string& name, Size, uint32_t rgb);
  std::unique_ptr<VirtualSource> cast_window(Size, uint32_t rgb);  // in the corner of larger buffers

  void answer_picker(std::optional<uint32_t> node);  // none: the user cancels
  void offer_displays_only();                        // and reports them as windows, as the portal of wlroots does
  bool is_sharing() const;                           // the portal's last client is still on the bus

 private:
  struct State;
  std::unique_ptr<State> state_;
};

}
