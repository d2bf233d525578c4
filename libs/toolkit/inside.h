#pragma once

#include <array>
#include <map>
#include <memory>
#include <mutex>
#include <optional>
#include <set>
#include <thread>
#include <unordered_map>
#include <vector>

#include "toolkit/context.h"
#include "toolkit/focus.h"
#include "toolkit/held_keys.h"
#include "toolkit/layers.h"
#include "toolkit/movement.h"
#include "toolkit/pointer.h"
#include "toolkit/redraws.h"
#include "toolkit/widget_details.h"
#include "toolkit/widget_records.h"

// The state behind Context, only for the files of this library.
namespace toolkit {

// A place to scroll to, along one axis. The innermost scroll area that can scroll that way takes it, after its
// contents.
struct ScrollTarget {
  float min = 0, max = 0;
  std::optional<Align> align;
};

struct LoaderLists {
  std::mutex mutex;  // never held while a loader runs
  std::vector<std::shared_ptr<BytesLoader>> bytes;
  std::vector<std::shared_ptr<ImageLoader>> images;
  std::vector<std::shared_ptr<TextureLoader>> textures;
};

struct Animation {
  float from = 0;
  bool target = false;
  double since = 0;
  uint64_t asked = 0;  // the last pass that asked for it
};

struct MovingShape {
  PoseAt at;
  Pace pace;
  LayerId layer;
  size_t slot = 0;         // in its layer
  size_t in_frame = 0;     // among the shapes of all layers, once the frame has ended
  uint32_t primitive = 0;  // once the frame was tessellated
};

// What moves between the last pass and the next.
struct Moving {
  std::vector<Mover> movers;
  std::vector<MovingShape> shapes;  // in paint order, once the frame has ended
  std::optional<double> due;
};

// At most one popup is open.
struct OpenPopup {
  Id id;
  bool has_owner = false;  // its owner asks for it in every frame; once it doesn't, the popup is closed
  int frames_missing = 0;
};

struct ShownTooltip {
  Id widget;
  uint64_t pass = 0;
  bool dismissed = false;
};

// Typed words that no field could take, or that wait (see hold_words). Whatever has the keyboard in the next frame gets
// them.
struct HeldWords {
  std::vector<Event> events;
  bool wait = false;  // for another frame

  void take(InputState&, bool is_writing);  // false: a space at the beginning isn't taken, since it presses a button
};

struct Spoken {
  std::string text;
  double until = 0;
  uint64_t number = 0;
};

class Rows;

struct ContextState {
  ContextState();
  ContextState(const ContextState&) = delete;

  // Registers a widget where it is drawn in this pass, and returns what happened to it. If the id is already registered
  // (a region that kept its place, a response that senses more), it keeps its place in the order, gets the new
  // rectangle and has both senses.
  Response respond(const WidgetRecord&);

  // A region calls this before its contents, so that it lies behind them, and respond() after them.
  void keep_place(Id, LayerId);

  // Begins a floating area. `sizing`, `measured` and `rect` of the result are valid from now on. end_area() sets where
  // the area was drawn.
  Layer& begin_area(LayerId, bool interactable);
  void end_area(LayerId, Rect);

  PassPlace place() const { return {now.widgets.size(), output.widgets.size()}; }
  Response answer(const WidgetRecord&);
  drawcore::text::fonts::Fonts& font_system();
  bool on_interface_thread() const;  // known from the first frame on

  // Lists a painted text for screen readers. Icons are skipped.
  void list_text(const drawcore::Shape&, const Rect& clip, LayerId);

  void list_spoken();
  void tell_place_in_list(WidgetNode&) const;

  // The steps of Context::run_frame.
  void begin_frame(RawInput&);
  void begin_pass();
  void end_pass();
  FrameOutput end_frame();
  void place_moving_shapes();

  bool is_left_alone(double time) const;
  bool is_watched(double time) const;
  double looks_closely_until() const;

  Context* context = nullptr;  // the handle this frame runs on
  InputState input;
  PlatformOutput output;
  std::vector<WindowCommand> commands;
  Store store;
  PassRecord now, before;     // this pass and the last one, which may be of the same frame
  PassRecord picture_before;  // if a frame has two passes: the last pass of the frame before
  Layers layers;
  Pointer pointer{*this};
  Focus focus{*this};
  HeldKeys held_keys;
  HeldWords held_words;
  RedrawRequests redraws;
  Moving moving;
  double touched_at = 0;  // when the last input came

  uint64_t pass = 0;
  bool in_pass = false, second_pass = false;
  const char* discard_reason = nullptr;  // why this pass is discarded; null: it will be shown
  std::thread::id interface_thread;

  Rect panel_room{};                                         // the room that the window's panels have left in this pass
  std::optional<PassPlace> last_panels;                      // of the window; see Region::last_panels
  std::array<std::optional<ScrollTarget>, 2> scroll_target;  // x, y; a scroll area sets them aside during its contents
  Vec2 scroll_by;                                            // a scroll area sets it aside during its contents, too
  float line_speed = 100;

  OpenPopup popup;
  ShownTooltip tooltip;
  std::unordered_map<uint64_t, Animation> animations;
  std::map<Id, Rect> windows;          // kept between runs
  std::set<uint64_t> ids_seen_double;  // each is logged once
  bool lists_widgets = false;          // something reads PlatformOutput::widgets
  bool lists_texts = false;            // also texts that don't belong to a widget
  Id group;                            // what is described now belongs to it
  LayerId group_layer;                 // in this layer
  Rows* rows = nullptr;                // of the list that is being drawn
  Id called_radios;                    // the last group of radio buttons that has a caption
  WidgetDetails::Words next_words;     // by name_next()
  std::vector<Spoken> spoken;          // recent texts of speak()
  uint64_t spoken_count = 0;

  std::shared_ptr<const Style> style;  // regions share it until they change their own
  std::optional<Style> next_style;
  float native_pixels_per_point = 1, zoom = 1, next_zoom = 1;
  drawcore::text::FontCatalog catalog;
  std::optional<drawcore::text::fonts::Fonts> fonts;  // created again after a change of the catalog
  bool has_new_catalog = false;
  size_t max_texture_side = 8192;
  drawcore::SharedTextures textures;
  drawcore::TextureKey atlas;
  LoaderLists loaders;
};

ContextState& state_of(const Context&);

}
