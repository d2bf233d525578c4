#pragma once

#include <array>
#include <cstdint>
#include <optional>
#include <vector>

#include "toolkit/input.h"
#include "toolkit/memory.h"
#include "toolkit/sight.h"

namespace toolkit {

struct ContextState;
struct PassRecord;
struct WidgetRecord;

// The target of a press. Names distinguish controls whose ids are only running numbers, but a name may also contain a
// changing time.
struct OnTop {
  Id control, named;
};

// What the pointer does to the widgets. It turns events into clicks and drags of widgets, and answers their questions.
class Pointer {
 public:
  explicit Pointer(ContextState& state) : state_(state) {}

  void take_events();
  void repeat_without_events();  // for a second pass: positions and held buttons stay, clicks don't
  void end_pass();
  void end_frame(const HeldKeys::Place&);
  void forget_presses();  // for buttons whose release will never be reported
  void note_popout() { ++popouts_; }
  void picture_is_shown(double time) { sight_.picture_is_shown(time); }
  bool has_missed() const { return has_missed_; }  // the target of the last press had disappeared
  Id last_clicked() const { return last_click_.widget; }

  uint32_t answer(WidgetRecord&) const;  // returns what happened to it, and sets where
  bool drags(Id) const;                  // also in the pass in which the button was released
  bool is_used() const;                  // a button went down on a widget
  bool meets_anything() const;           // an area, or a widget that reacts to clicks or drags
  Id seen_at(Vec2, double time) const;
  const Sight& sight() const { return sight_; }
  Vec2 carried_by() const { return carried_by_; }

 private:
  // What the pointer acts on at one point.
  struct Hit {
    std::optional<LayerId> layer;  // none: outside the window
    Id click, drag;
    Id name;  // of the upper one of the two
  };

  // What was under the pointer, and its top left corner.
  struct Thing {
    Id id;
    Vec2 at;
  };

  // A button that is held, and what it went down on.
  struct Press {
    bool held = false, is_ignored = false;
    Hit on;
    Vec2 at;
    Vec2 handed_out;  // the dragged widget knows the movement up to here
    double since = 0;
    Thing under;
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

  // All clicks of a double or triple click have the same target.
  struct Meant {
    PointerButton button{};
    double last = -1e9;  // press
    int presses = 0;
    Picture picture;
  };

  struct Happening {
    Id id;
    uint32_t bits;
    Vec2 delta;
  };

  struct Touched {
    uint64_t finger = 0;
    Vec2 at;
    double since = 0;
    bool waiting = false, scrolling = false;  // waiting: it isn't clear yet what the finger does
  };

  Press& primary() { return presses_[size_t(PointerButton::Primary)]; }
  Hit hit(const PassRecord&, Vec2) const;
  OnTop on_top(const PassRecord&, Vec2) const;
  static Thing under(const PassRecord&, Vec2, Vec2 carried_by = {});
  void look_under_pointer();
  void follow(Vec2 hand);
  void go_along();

  double time_of(const event::PointerPress&) const;
  bool ignores(const event::PointerPress&);
  bool means(const OnTop& there, const event::PointerPress&, double time);
  bool was_seen(const WidgetRecord&, Vec2 hand, double time) const;
  void read(const event::PointerMoved&);
  void read(const event::PointerGone&);
  void read(const event::PointerPress&);
  void read(const event::Wheel&);
  void read(const event::Touch&);
  void read(const event::Activate&);
  void read(const auto&) {}

  // `place` and the result of move_to: where the pointer is for the widgets.
  Vec2 move_to(Vec2);
  void button_down(const event::PointerPress&, Vec2 place);
  void button_up(const event::PointerPress&, Vec2 place);
  int count_click(const Press&, const event::PointerPress& release, Vec2 place);
  void start_drag();
  void watch_touch();
  bool scrolls(Vec2 way) const;
  void hand_out_wheel();

  ContextState& state_;
  std::array<Press, 5> presses_;
  Sight sight_;
  Meant meant_;
  std::optional<Vec2> mouse_;  // where it really is
  Vec2 rests_at_;
  Vec2 carried_by_;  // a control that moves by itself takes a resting pointer along until the hand can react
  uint32_t popouts_ = 0;
  bool has_missed_ = false;
  Click last_click_;
  Touched touch_;
  Vec2 wheel_left_;  // still to be handed out

  // Of this pass.
  std::vector<Click> clicks_;
  std::vector<Happening> happenings_;
  Hit under_;
  std::vector<Id> hover_only_;  // under the pointer, sensing neither clicks nor drags
  std::optional<Vec2> inside_;  // the pointer, while a layer is under it
};

}
