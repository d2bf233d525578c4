#pragma once

#include <array>
#include <cstdint>
#include <functional>
#include <limits>
#include <map>
#include <memory>
#include <mutex>
#include <optional>
#include <set>
#include <source_location>
#include <string>
#include <thread>
#include <unordered_map>
#include <vector>

#include "toolkit/context.h"
#include "toolkit/response.h"

// The state behind Context, shared by the files of this library and by nobody else.
namespace toolkit {

// Where the window's panels are drawn: below every area.
inline constexpr LayerId PANEL_LAYER{Order::Background, Id::of("panels")};

// What a response knows. For the last two, shift by the button's number.
enum Happened : uint32_t {
  HOVERED = 1 << 0,
  CONTAINS_POINTER = 1 << 1,
  DOWN = 1 << 2,
  DRAG_STARTED = 1 << 3,
  DRAGGED = 1 << 4,
  DRAG_STOPPED = 1 << 5,
  LONG_TOUCHED = 1 << 6,
  DOUBLE_CLICKED = 1 << 7,
  CLICKED_ELSEWHERE = 1 << 8,
  CHANGED = 1 << 9,
  CLICKED = 1 << 16,
  CLICKED_WITHIN = 1 << 24,
};

// A widget as the next pass will look for it under the pointer. Later ones lie above earlier ones.
struct WidgetRecord {
  Id id;
  LayerId layer;
  Rect rect, clip;
  Sense sense;
  bool enabled = true;      // a disabled one answers nothing, but still covers what lies behind it
  bool takes_text = false;  // Space and Enter are for the text, not clicks

  // Filled in by the context.
  bool placed = false;  // false: only its place in the order is kept
  uint32_t happened = 0;
  Vec2 drag_delta{};
  std::optional<Vec2> pointer_pos{};
};

// From an id to a place in a list. Emptied every pass without giving its memory back.
class IdIndex {
 public:
  static constexpr uint32_t NONE = std::numeric_limits<uint32_t>::max();

  void clear();
  uint32_t find(Id) const;  // NONE: not there
  uint32_t& insert(Id);     // NONE when new; good until the next call

 private:
  struct Slot {
    Id id;
    uint32_t place = NONE, round = 0;
  };
  Slot& slot_of(Id);

  std::vector<Slot> slots_;
  uint32_t round_ = 1;
  size_t used_ = 0;
};

struct PassRecord {
  std::vector<WidgetRecord> widgets;
  IdIndex places;

  WidgetRecord* find(Id);
  void clear();
};

struct Layer {
  LayerId id;
  bool has_area = false;  // without one (panels, painters by layer id) it comes first in its order
  bool measured = false;  // `rect` is known
  Rect rect{};            // of the area when it was last shown
  bool interactable = true;
  bool sizing = false;  // laid out for its size alone: nothing is painted
  bool shown = false, shown_before = false;
  uint64_t shown_pass = 0;
  std::optional<LayerId> parent;  // painted directly above it; holds for the pass it was said in
  uint64_t parent_pass = 0;
  std::optional<LayerTransform> transform, transform_before;
  std::vector<drawcore::ClipShape> shapes;
};

// Along one axis. Taken by the innermost scroll area that can scroll that way, at its end.
struct ScrollTarget {
  float min = 0, max = 0;
  std::optional<Align> align;
};

// What the pointer acts on at one point, by the rectangles of the last pass.
struct Hit {
  std::optional<LayerId> layer;
  Id click, drag;
};

// A button that is held, and what it went down on.
struct Press {
  bool held = false;
  Hit on;
  Vec2 at;
  Vec2 handed_out;  // up to here the movement was told to the dragged widget
  double since = 0;
  bool may_click = true, dragging = false;
};

struct Click {
  PointerButton button{};
  Vec2 pos;
  std::optional<LayerId> layer;
  Id widget;
  double time = -1e9;
  int count = 0;
};

struct LongTouch {
  uint64_t finger = 0;
  Vec2 at;
  double since = 0;
  bool waiting = false;
};

struct Focus {
  Id id;
  Id arrived;            // has not heard of it yet
  std::vector<Id> left;  // likewise
  Id gained;             // heard of it in this pass
  std::vector<Id> lost;  // likewise
  int frames_missing = 0;
};

struct Animation {
  float from = 0;
  bool target = false;
  double since = 0;
  uint64_t asked = 0;
};

struct LoaderLists {
  std::mutex mutex;  // never held while a loader runs
  std::vector<std::shared_ptr<BytesLoader>> bytes;
  std::vector<std::shared_ptr<ImageLoader>> images;
  std::vector<std::shared_ptr<TextureLoader>> textures;
};

// Any thread may ask. The same line of code asking again keeps its earlier time.
class RedrawRequests {
 public:
  void ask(double delay, const std::source_location&);
  void on_outside_request(std::function<void(double delay)>);

  void begin_frame(double time);             // of the interface; what is due led to this frame
  double end_frame();                        // seconds until the next frame is wanted
  std::vector<std::source_location> causes;  // of the current frame; for the interface thread

 private:
  struct Request {
    double due;
    std::source_location cause;
  };
  std::mutex mutex_;
  std::vector<Request> requests_;
  std::function<void(double delay)> wake_;
  std::thread::id frame_thread_;  // while a frame is drawn, its own requests need no waking
  double time_ = 0, clock_offset_ = 0;
};

struct ContextState {
  ContextState();

  // --- for regions, containers and widgets

  // Registers a widget where it is drawn in this pass and tells what happened to it. The same id again (a region that
  // kept its place, a response that senses more): first place, latest rectangle, all senses.
  Response respond(const WidgetRecord&);

  // A region calls this before its contents, so that it lies behind them, and respond() after them.
  void keep_place(Id, LayerId);

  // A floating area: `sizing`, `measured` and `rect` of the answer are good from here on; end_area() says where it lay.
  Layer& begin_area(LayerId, bool interactable);
  void end_area(LayerId, Rect);

  Context* context = nullptr;  // the handle this frame runs on
  InputState input;
  Store store;
  PlatformOutput output;
  std::vector<WindowCommand> commands;
  std::shared_ptr<const Style> style;  // regions share it until they change their own
  uint64_t pass = 0;

  Rect panel_room{};                                         // what the window's panels have left in this pass
  std::array<std::optional<ScrollTarget>, 2> scroll_target;  // x, y; a scroll area sets them aside during its contents
  Vec2 scroll_by;                                            // likewise

  std::map<Id, Rect> windows;  // kept between runs
  LoaderLists loaders;
  drawcore::SharedTextures textures;

  // --- layers.cpp
  Layer& layer(LayerId);  // made when there is none
  const Layer* find_layer(LayerId) const;
  const std::vector<Layer*>& paint_order();
  const Layer* layer_at(Vec2) const;                             // the topmost area there; none: the panels
  Vec2 inside_layer(const std::optional<LayerId>&, Vec2) const;  // undoes its transform
  void begin_layers();
  void move_to_top(Layer&);
  std::vector<drawcore::ClipShape> take_shapes();

  std::vector<std::unique_ptr<Layer>> layers;              // areas back to front within their order
  std::vector<Layer*> order;                               // as painted
  std::vector<std::pair<LayerId, size_t>> painted_layers;  // where each one's shapes end in the last frame
  bool order_is_old = true, any_transform = false;

  // --- pointer.cpp
  void take_events(RawInput&);
  void repeat_without_events();
  void find_under_pointer();
  Hit hit(Vec2) const;
  uint32_t pointer_answer(WidgetRecord&) const;
  void end_pointer();
  void forget_presses();

  Hit under_pointer;
  std::vector<Id> hover_only;          // under the pointer, sensing neither clicks nor drags
  std::optional<Vec2> pointer_inside;  // in the coordinates of the layer under it
  std::array<Press, 5> presses;
  std::vector<Click> clicks;  // of this pass
  Click last_click;
  struct Happening {
    Id id;
    uint32_t bits;
    Vec2 delta;
  };
  std::vector<Happening> happenings;  // of this pass
  LongTouch touch;
  Vec2 wheel_left;  // still to be handed out
  bool activation_keys = false;

  // --- focus.cpp
  void set_focus(Id);
  bool hears_gain(Id);
  bool hears_loss(Id);
  bool activated_by_key(const WidgetRecord&);
  void drop_focus_on_outside_press(Vec2);
  void end_focus(bool last_pass);

  Focus focus;

  // --- widget_records.cpp
  Response answer(const WidgetRecord&);
  void warn_of_double(const WidgetRecord&);
  std::set<uint64_t> warned_doubles;

  // --- context.cpp
  void begin_frame(RawInput&);
  void begin_pass();
  void end_pass();
  FrameOutput end_frame();
  drawcore::text::fonts::Fonts& font_system();

  PassRecord now, before;
  Id popup;
  bool popup_has_owner = false;  // somebody asks for it in every frame; when that ends, it is closed
  int popup_frames_missing = 0;
  Id tooltip_owner;
  uint64_t tooltip_pass = 0;
  std::unordered_map<uint64_t, Animation> animations;
  RedrawRequests redraws;
  std::optional<Style> next_style;
  std::optional<drawcore::text::fonts::Fonts> fonts;
  drawcore::text::FontCatalog catalog;
  bool has_new_catalog = false;
  drawcore::TextureKey atlas;
  size_t max_texture_side = 8192;
  const char* discard_reason = nullptr;
  bool in_pass = false, second_pass = false;
  bool lists_widgets = false;  // somebody reads PlatformOutput::widgets
  float native_pixels_per_point = 1, zoom = 1, next_zoom = 1, line_speed = 100;
};

ContextState& state_of(const Context&);

}
