#pragma once

#include <array>
#include <cstdint>
#include <functional>
#include <limits>
#include <map>
#include <memory>
#include <mutex>
#include <optional>
#include <source_location>
#include <string>
#include <unordered_map>
#include <vector>

#include "toolkit/context.h"
#include "toolkit/response.h"

// The state behind Context, shared by the files of this library and by nobody else.
namespace toolkit {

// Where the window's panels are drawn: below every area.
inline constexpr LayerId PANEL_LAYER{Order::Background, Id::of("panels")};

// A widget as the next pass will look for it under the pointer. Later ones lie above earlier ones.
struct WidgetRecord {
  Id id;
  LayerId layer;
  Rect rect, clip;
  Sense sense;
  bool enabled = true;
  bool takes_text = false;  // Space and Enter are for the text, not clicks

  // The rest is filled in by the context.
  bool placed = false;  // false: only its place in the order is kept
  uint32_t happened = 0;
  Vec2 drag_delta{};
  std::optional<Vec2> pointer_pos{};
};

// From an id to a place in a list. Emptied every pass without giving its memory back.
class IdIndex {
 public:
  void clear();
  uint32_t* find(Id);
  uint32_t& insert(Id);  // NONE when new
  static constexpr uint32_t NONE = std::numeric_limits<uint32_t>::max();

 private:
  struct Slot {
    Id id;
    uint32_t place = NONE, round = 0;
  };
  void grow();

  std::vector<Slot> slots_;
  uint32_t round_ = 1;
  size_t used_ = 0;
};

struct PassRecord {
  std::vector<WidgetRecord> widgets;
  IdIndex places;
  WidgetRecord* find(Id);
};

struct Layer {
  LayerId id;
  bool has_area = false;  // without one (panels, painters by layer id) it comes first in its order
  Rect rect{};            // of the area when it was last shown
  bool interactable = true;
  bool sizing = false;      // laid out for its size alone: nothing is painted
  uint64_t shown_pass = 0;  // the last pass that showed it
  std::optional<LayerId> above;
  std::optional<LayerTransform> transform;
  std::vector<drawcore::ClipShape> shapes;
};

// Along one axis. Taken by the innermost scroll area that can scroll that way, at its end.
struct ScrollTarget {
  float min = 0, max = 0;
  std::optional<Align> align;
};

// A button that is held, and what it went down on.
struct Press {
  bool held = false;
  Id click, drag;
  LayerId layer;
  Vec2 at;
  double since = 0;
  bool may_click = true, dragging = false;
};

// What the pointer acts on at one point.
struct Hit {
  std::optional<LayerId> layer;
  Id click, drag;
};

struct Focus {
  Id id;         // now
  Id last_pass;  // at the end of the last pass
  int missing = 0;
  bool takes_text = false;
};

struct Animation {
  float value = 0;
  uint64_t pass = 0;
};

struct LoaderLists {
  std::mutex mutex;  // never held while a loader runs
  std::vector<std::shared_ptr<BytesLoader>> bytes;
  std::vector<std::shared_ptr<ImageLoader>> images;
  std::vector<std::shared_ptr<TextureLoader>> textures;
};

// What any thread may touch.
struct RedrawRequests {
  std::mutex mutex;
  double deadline = std::numeric_limits<double>::infinity();  // seconds of the steady clock
  std::vector<std::source_location> causes;
  std::function<void(double delay)> wake;
};

struct ContextState {
  // --- for regions, containers and widgets ---------------------------------------------------------------------

  // Registers a widget where it is drawn in this pass and tells what happened to it. The same id again (a region that
  // kept its place, a response that senses more): first place, latest rectangle, all senses.
  Response respond(const WidgetRecord&);

  // A region calls this before its contents, so that it lies behind them, and respond() after them.
  void keep_place(Id, LayerId);

  // A floating area: `sizing` and `rect` of the answer are good from here on; end_area() stores where it lay.
  Layer& begin_area(LayerId, bool interactable);
  void end_area(LayerId, Rect);
  Layer& layer(LayerId);                    // made when there is none
  bool layer_covered(LayerId, Vec2) const;  // true: the pointer there would act on another layer

  Context* context = nullptr;  // the handle this frame runs on
  InputState input;
  Store store;
  PlatformOutput output;
  std::vector<WindowCommand> commands;
  std::shared_ptr<const Style> style;  // regions share it until they change their own
  std::optional<drawcore::text::fonts::Fonts> fonts;
  uint64_t pass = 0;

  Rect panel_room{};                                         // what the window's panels have left in this pass
  std::array<std::optional<ScrollTarget>, 2> scroll_target;  // x, y; a scroll area sets them aside during its contents
  Vec2 scroll_by;                                            // likewise

  std::map<Id, Rect> windows;  // kept between runs
  LoaderLists loaders;
  drawcore::SharedTextures textures;

  // --- for the context itself ----------------------------------------------------------------------------------
  PassRecord now, before;
  std::vector<std::unique_ptr<Layer>> layers;  // areas back to front within their order
  Hit hit;                                     // at the pointer, in the last pass's rectangles
  std::array<Press, 5> presses;
  Focus focus;
  Id popup;
  std::unordered_map<uint64_t, Animation> animations;
  RedrawRequests redraws;
  std::vector<std::source_location> redraw_causes;
  const char* discard_reason = nullptr;
  bool second_pass = false;
  float pixels_per_point = 1, native_pixels_per_point = 1, zoom = 1, next_zoom = 1, line_speed = 100;
};

ContextState& state_of(const Context&);

}
