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

// The state behind Context, shared by the files of this library and by nobody else.
namespace toolkit {

// Along one axis. Taken by the innermost scroll area that can scroll that way, at its end.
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
  uint64_t asked = 0;  // in which pass
};

struct MovingShape {
  PoseAt at;
  Pace pace;
  LayerId layer;
  size_t slot = 0;         // in its layer
  size_t in_frame = 0;     // among the shapes of all layers, once the frame has ended
  uint32_t primitive = 0;  // once that was tessellated
};

// What goes on between the last pass and the next.
struct Moving {
  std::vector<Mover> movers;
  std::vector<MovingShape> shapes;  // in paint order, once the frame has ended
  std::optional<double> due;
};

// There is one at most.
struct OpenPopup {
  Id id;
  bool has_owner = false;  // somebody asks for it in every frame; when that ends, it is closed
  int frames_missing = 0;
};

struct ShownTooltip {
  Id widget;
  uint64_t pass = 0;
  bool dismissed = false;
};

// Words that nobody could hear, or that wait (see hold_words): for whatever has the keyboard in the next frame.
struct HeldWords {
  std::vector<Event> events;
  bool wait = false;  // also in the next one

  void take(InputState&, bool is_writing);  // else a blank that comes first is no word: it presses a button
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

  // Registers a widget where it is drawn in this pass and tells what happened to it. The same id again (a region that
  // kept its place, a response that senses more): first place, latest rectangle, all senses.
  Response respond(const WidgetRecord&);

  // A region calls this before its contents, so that it lies behind them, and respond() after them.
  void keep_place(Id, LayerId);

  // A floating area: `sizing`, `measured` and `rect` of the answer are good from here on; end_area() says where it lay.
  Layer& begin_area(LayerId, bool interactable);
  void end_area(LayerId, Rect);

  PassPlace place() const { return {now.widgets.size(), output.widgets.size()}; }
  Response answer(const WidgetRecord&);
  drawcore::text::fonts::Fonts& font_system();
  bool on_interface_thread() const;  // known from the first frame on

  // A text that is painted, for who can't see it. Icons are none.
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
  PassRecord picture_before;  // in a frame of two passes: the last one of the frame before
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
  const char* discard_reason = nullptr;  // of this pass; none: it will be shown
  std::thread::id interface_thread;

  Rect panel_room{};                                         // what the window's panels have left in this pass
  std::optional<PassPlace> last_panels;                      // of the window, as Region has them for its own
  std::array<std::optional<ScrollTarget>, 2> scroll_target;  // x, y; a scroll area sets them aside during its contents
  Vec2 scroll_by;                                            // a scroll area sets it aside during its contents, too
  float line_speed = 100;

  OpenPopup popup;
  ShownTooltip tooltip;
  std::unordered_map<uint64_t, Animation> animations;
  std::map<Id, Rect> windows;          // kept between runs
  std::set<uint64_t> ids_seen_double;  // each is logged once
  bool lists_widgets = false;          // somebody reads PlatformOutput::widgets
  bool lists_texts = false;            // also those that no widget stands for
  Id group;                            // what is described now stands in it
  LayerId group_layer;                 // in this layer
  Rows* rows = nullptr;                // the list that is drawn now
  Id called_radios;                    // the last group of radio buttons that has a caption
  WidgetDetails::Words next_words;     // by name_next()
  std::vector<Spoken> spoken;          // lately, by speak()
  uint64_t spoken_count = 0;

  std::shared_ptr<const Style> style;  // regions share it until they change their own
  std::optional<Style> next_style;
  float native_pixels_per_point = 1, zoom = 1, next_zoom = 1;
  drawcore::text::FontCatalog catalog;
  std::optional<drawcore::text::fonts::Fonts> fonts;  // made anew after a change of the catalog
  bool has_new_catalog = false;
  size_t max_texture_side = 8192;
  drawcore::SharedTextures textures;
  drawcore::TextureKey atlas;
  LoaderLists loaders;
};

ContextState& state_of(const Context&);

}
