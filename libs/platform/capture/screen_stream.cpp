#include <algorithm>

#include <poll.h>
#include <sys/mman.h>
#include <unistd.h>
#include <xcb/composite.h>
#include <xcb/damage.h>
#include <xcb/shape.h>
#include <xcb/shm.h>
#include <xcb/xfixes.h>

#include "platform/capture/screens.h"
#include "platform/capture/x11.h"

namespace capture {
namespace {

using namespace std::chrono_literals;
using x11::Area;
using x11::Connection;

// A moving pointer causes no damage event, so its place is checked regularly, less often while it rests.
constexpr std::chrono::milliseconds LOOKS_AT_MOVING_POINTER = 16ms, LOOKS_AT_RESTING_POINTER = 50ms, RESTS_AFTER = 5s;
constexpr auto TIME_TO_REPAINT = 50ms;
constexpr auto TIME_TO_PAINT_ANEW = 300ms;  // if a window has a new size, or is shown again
constexpr uint32_t LARGEST_POINTER = 512;

// Reads pixels through memory shared with the server, or through the socket if the server is on another machine.
class PixelReader {
 public:
  explicit PixelReader(const Connection& x) : x_(x), can_share_(x.has(xcb_shm_id)) {}
  PixelReader(const PixelReader&) = delete;
  ~PixelReader() { release(); }

  // Valid until the next call. Empty: the window or screen has just changed or gone.
  std::span<const uint8_t> read(xcb_drawable_t drawable, const Area& area) {
    const auto [width, height] = area.size;
    const size_t size = size_t{width} * height * 4;
    if (can_share_ && size > shared_.size()) can_share_ = share(size);
    if (can_share_) {
      const auto reply = x_.ask(xcb_shm_get_image, xcb_shm_get_image_reply, drawable, area.x, area.y, width, height,
                                ~0u, XCB_IMAGE_FORMAT_Z_PIXMAP, segment_, 0);
      return shared_.first(reply ? reply->size : 0);
    }
    sent_ = x_.ask(xcb_get_image, xcb_get_image_reply, XCB_IMAGE_FORMAT_Z_PIXMAP, drawable, area.x, area.y, width,
                   height, ~0u);
    if (!sent_) return {};
    return {xcb_get_image_data(sent_.get()), size_t(xcb_get_image_data_length(sent_.get()))};
  }

 private:
  bool share(size_t size) {
    release();
    const xcb_shm_seg_t segment = xcb_generate_id(x_);
    const auto reply = x_.ask(xcb_shm_create_segment, xcb_shm_create_segment_reply, segment, size, false);
    if (!reply || reply->nfd != 1) return false;
    const int file = *xcb_shm_create_segment_reply_fds(x_, reply.get());
    void* memory = mmap(nullptr, size, PROT_READ, MAP_SHARED, file, 0);
    close(file);
    if (memory == MAP_FAILED) return false;
    segment_ = segment;
    shared_ = {static_cast<uint8_t*>(memory), size};
    return true;
  }

  void release() {
    if (shared_.empty()) return;
    xcb_shm_detach(x_, segment_);
    munmap(shared_.data(), shared_.size());
    shared_ = {};
  }

  const Connection& x_;
  bool can_share_;
  xcb_shm_seg_t segment_ = 0;
  std::span<uint8_t> shared_;
  x11::Owned<xcb_get_image_reply_t> sent_;
};

// The server removes everything that this has created there when the connection ends.
class ScreenStream final : public Stream {
 public:
  ScreenStream(Connection x, const Screen& screen, bool with_pointer)
      : x_(std::move(x)),
        screen_(screen),
        window_(screen.is_window ? screen.id : x_.root()),
        with_pointer_(with_pointer) {}

  Result<void> start() {
    if (!locate()) return std::unexpected(gone());
    if (!x11::is_within_capture_limit(area_.size))
      return std::unexpected(base::Error{"Selected source exceeds the capture limit"});
    const auto geometry = x_.ask(xcb_get_geometry, xcb_get_geometry_reply, window_);
    if (!geometry || (geometry->depth != 24 && geometry->depth != 32))
      return std::unexpected(base::Error{"The selected screen or window cannot be captured"});
    if (!x_.has(xcb_xfixes_id) || !x_.has(xcb_damage_id) || (screen_.is_window && !x_.has(xcb_composite_id)))
      return std::unexpected(base::Error{"Screen capture could not be started"});

    // The extensions refuse all requests until the client has named a version.
    x_.ask(xcb_xfixes_query_version, xcb_xfixes_query_version_reply, 4, 0);
    x_.ask(xcb_damage_query_version, xcb_damage_query_version_reply, 1, 1);
    if (screen_.is_window) x_.ask(xcb_composite_query_version, xcb_composite_query_version_reply, 0, 4);

    xcb_grab_server(x_);  // so that nothing paints or reads in between
    xcb_damage_create(x_, damage_, window_, XCB_DAMAGE_REPORT_LEVEL_BOUNDING_BOX);
    if (screen_.is_window) uncover();
    xcb_ungrab_server(x_);
    xcb_flush(x_);

    const uint32_t events = XCB_EVENT_MASK_STRUCTURE_NOTIFY | XCB_EVENT_MASK_VISIBILITY_CHANGE;
    xcb_change_window_attributes(x_, window_, XCB_CW_EVENT_MASK, &events);
    if (with_pointer_) xcb_xfixes_select_cursor_input(x_, x_.root(), XCB_XFIXES_CURSOR_NOTIFY_MASK_DISPLAY_CURSOR);
    return {};
  }

  Size size() override { return area_.size; }

  Result<void> next(std::chrono::milliseconds patience, const Take& take) override {
    const auto deadline = std::chrono::steady_clock::now() + patience;
    for (;;) {
      if (with_pointer_) follow_pointer();
      xcb_flush(x_);
      hear_all();
      if (xcb_connection_has_error(x_)) return std::unexpected(base::Error{"the X server is gone"});
      if (has_changed_ && is_painted()) return grab(take);

      const auto left = std::chrono::ceil<std::chrono::milliseconds>(deadline - std::chrono::steady_clock::now());
      if (left <= 0ms) return {};
      pollfd socket{.fd = xcb_get_file_descriptor(x_), .events = POLLIN};
      poll(&socket, 1, std::min(left, until_next_look()).count());
    }
  }

 private:
  struct Place {
    int x, y;
    bool operator==(const Place&) const = default;
  };

  base::Error gone() const {
    return {screen_.is_window ? "Selected window is no longer available" : "Selected display is no longer available"};
  }

  // Gives the window pixels of its own. Where the window is covered, the server would copy the pixels of the cover. So
  // a black child window erases them before anybody can see them. When it disappears, the server asks the window's
  // program to paint there.
  void uncover() {
    const auto [width, height] = area_.size;
    const xcb_rectangle_t whole{.width = uint16_t(width), .height = uint16_t(height)};
    const xcb_xfixes_region_t covered = xcb_generate_id(x_);
    xcb_xfixes_create_region(x_, covered, 0, nullptr);
    xcb_damage_subtract(x_, damage_, XCB_NONE, covered);  // everything visible, since the damage object is new
    xcb_xfixes_invert_region(x_, covered, whole, covered);
    xcb_composite_redirect_window(x_, window_, XCB_COMPOSITE_REDIRECT_AUTOMATIC);

    const xcb_window_t wipe = xcb_generate_id(x_);
    const uint32_t black_without_manager[]{0, true};
    xcb_create_window(x_, XCB_COPY_FROM_PARENT, wipe, window_, 0, 0, width, height, 0, XCB_WINDOW_CLASS_INPUT_OUTPUT,
                      XCB_COPY_FROM_PARENT, XCB_CW_BACK_PIXEL | XCB_CW_OVERRIDE_REDIRECT, black_without_manager);
    xcb_xfixes_set_window_shape_region(x_, wipe, XCB_SHAPE_SK_BOUNDING, 0, 0, covered);
    xcb_map_window(x_, wipe);
    xcb_destroy_window(x_, wipe);
    xcb_xfixes_destroy_region(x_, covered);
    painted_at_ = std::chrono::steady_clock::now() + TIME_TO_REPAINT;
  }

  bool locate() {
    if (screen_.is_window) {
      const auto geometry = x_.ask(xcb_get_geometry, xcb_get_geometry_reply, window_);
      if (geometry) area_ = {geometry->border_width, geometry->border_width, {geometry->width, geometry->height}};
      return geometry != nullptr;
    }
    const auto monitors = x_.monitors().value_or(std::vector<x11::Monitor>());
    const auto monitor = std::ranges::find(monitors, screen_.id, &x11::Monitor::id);
    if (monitor != monitors.end()) area_ = monitor->area;
    return monitor != monitors.end();
  }

  bool is_painted() const { return std::chrono::steady_clock::now() >= painted_at_; }

  // A window that is resized or shown again gets new pixels, which the server first copies from the screen.
  bool brings_new_pixels(const xcb_generic_event_t& event) const {
    if (!screen_.is_window) return false;
    const int type = event.response_type & 0x7F;
    const auto& now = reinterpret_cast<const xcb_configure_notify_event_t&>(event);
    return type == XCB_VISIBILITY_NOTIFY || (type == XCB_CONFIGURE_NOTIFY && Size{now.width, now.height} != area_.size);
  }

  void hear_all() {
    while (const x11::Owned<xcb_generic_event_t> event{xcb_poll_for_event(x_)}) hear(*event);
  }

  void hear(const xcb_generic_event_t& event) {
    const int type = event.response_type & 0x7F;
    if (type == 0) return;  // an error: the window had just gone, which grab() will find out
    if (type == xcb_get_extension_data(x_, &xcb_damage_id)->first_event + XCB_DAMAGE_NOTIFY) {
      const xcb_rectangle_t& box = reinterpret_cast<const xcb_damage_notify_event_t&>(event).area;
      has_changed_ |= screen_.is_window || area_.overlaps({box.x, box.y, {box.width, box.height}});
    } else if (type == xcb_get_extension_data(x_, &xcb_xfixes_id)->first_event + XCB_XFIXES_CURSOR_NOTIFY) {
      hot_spot_.reset();
      has_changed_ |= pointer_at_.has_value();
    } else {
      has_changed_ = true;  // resized, mapped or destroyed
      if (brings_new_pixels(event)) painted_at_ = std::chrono::steady_clock::now() + TIME_TO_PAINT_ANEW;
    }
  }

  bool is_pointer_over_window() const {
    for (xcb_window_t under = x_.root(); under != XCB_NONE;) {
      if (under == window_) return true;
      const auto reply = x_.ask(xcb_query_pointer, xcb_query_pointer_reply, under);
      under = reply ? reply->child : XCB_NONE;
    }
    return false;
  }

  void follow_pointer() {
    std::optional<Place> at;
    if (const auto reply = x_.ask(xcb_query_pointer, xcb_query_pointer_reply, window_); reply && reply->same_screen) {
      if (screen_.is_window && is_pointer_over_window()) at = {reply->win_x, reply->win_y};
      if (!screen_.is_window && area_.overlaps({reply->root_x, reply->root_y, {1, 1}}))
        at = {reply->root_x - area_.x, reply->root_y - area_.y};
    }
    if (std::exchange(pointer_at_, at) == at) return;
    has_changed_ = true;
    pointer_moved_at_ = std::chrono::steady_clock::now();
  }

  // No event reports that a program has had its time to paint, or that the pointer has moved.
  std::chrono::milliseconds until_next_look() const {
    const auto now = std::chrono::steady_clock::now();
    if (has_changed_) return std::chrono::ceil<std::chrono::milliseconds>(std::max(painted_at_ - now, 0ns));
    if (!with_pointer_) return std::chrono::milliseconds::max();
    return now - pointer_moved_at_ >= RESTS_AFTER ? LOOKS_AT_RESTING_POINTER : LOOKS_AT_MOVING_POINTER;
  }

  const Pointer* placed_pointer() {
    if (!pointer_at_) return nullptr;
    if (!hot_spot_) {
      const auto shape = x_.ask(xcb_xfixes_get_cursor_image, xcb_xfixes_get_cursor_image_reply);
      if (!shape || std::max(shape->width, shape->height) > LARGEST_POINTER) return nullptr;
      const uint32_t* argb = xcb_xfixes_get_cursor_image_cursor_image(shape.get());
      pointer_ = {.size = {shape->width, shape->height}, .argb = {argb, argb + shape->width * shape->height}};
      hot_spot_ = {shape->xhot, shape->yhot};
    }
    pointer_.x = pointer_at_->x - hot_spot_->x;
    pointer_.y = pointer_at_->y - hot_spot_->y;
    return &pointer_;
  }

  std::span<const uint8_t> read_window() {
    xcb_composite_name_window_pixmap(x_, window_, pixmap_);  // each time, since resizing and mapping replace it
    const auto pixels = reader_.read(pixmap_, area_);
    xcb_free_pixmap(x_, pixmap_);
    return pixels;
  }

  // If reading fails, an event with the reason is on its way, and causes another try.
  Result<void> grab(const Take& take) {
    has_changed_ = false;
    xcb_damage_subtract(x_, damage_, XCB_NONE, XCB_NONE);
    if (!locate()) return std::unexpected(gone());
    if (!x11::is_within_capture_limit(area_.size)) return std::unexpected(base::Error{"it has grown too large"});
    const auto pixels = screen_.is_window ? read_window() : reader_.read(window_, area_);
    hear_all();  // the window may have got new pixels just before
    if (!pixels.empty() && is_painted()) take({.size = area_.size, .bytes = pixels, .pointer = placed_pointer()});
    return {};
  }

  const Connection x_;
  const Screen screen_;
  const xcb_window_t window_;  // for a display, the root window
  const bool with_pointer_;
  const xcb_damage_damage_t damage_ = xcb_generate_id(x_);
  const xcb_pixmap_t pixmap_ = xcb_generate_id(x_);
  PixelReader reader_{x_};

  Area area_;  // on the root window, or in the window's pixmap
  bool has_changed_ = true;
  std::chrono::steady_clock::time_point painted_at_;  // until then, its pixels may be those of other windows
  std::optional<Place> pointer_at_;                   // none: outside
  std::chrono::steady_clock::time_point pointer_moved_at_;
  std::optional<Place> hot_spot_;  // none: `pointer_` has an old shape
  Pointer pointer_;
};

}

Result<std::unique_ptr<Stream>> open_screen(const Screen& screen, bool with_pointer) {
  auto x = Connection::open();
  if (!x) return std::unexpected(base::Error{"Screen capture could not be started"});
  auto stream = std::make_unique<ScreenStream>(std::move(*x), screen, with_pointer);
  if (const auto started = stream->start(); !started) return std::unexpected(started.error());
  return stream;
}

}
