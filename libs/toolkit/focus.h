#pragma once

#include <cstdint>
#include <optional>
#include <vector>

#include "toolkit/input.h"
#include "toolkit/memory.h"
#include "toolkit/types.h"

namespace toolkit {

struct ContextState;
struct WidgetRecord;

// Keyboard focus: which widget gets the keys.
class Focus {
 public:
  explicit Focus(ContextState& state) : state_(state) {}

  Id id() const { return id_; }
  void set(Id);                               // a widget below a focus trap gets the focus only when the trap ends
  void end();                                 // nothing has the focus; Tab goes on from where it was
  void move(bool backwards, Id within = {});  // `within`: a layer or a group of radio buttons
  void move_to(Id);                           // and scrolls it into view
  void forget_earlier_owners();
  void keep_from_returning();  // also not when the layers in front close
  void set_writing(bool writes) { is_written_in_ = writes; }
  bool waits() const;     // see keys_wait
  bool has_gone() const;  // the focused widget has; it may be missing for a frame
  void leave(LayerId);    // nothing in the layer has the focus or gets it back
  void trap(LayerId);
  bool is_trapped_in(LayerId) const;
  bool is_in_front(LayerId) const;  // the trap that was set last
  bool is_in_window() const;        // the focus is in a Window, beside which the panels stay in use
  bool may_trap(LayerId window) const { return traps_.empty() || is_trapped_in(window); }
  std::optional<LayerId> layer_of(Id) const;
  Id list() const { return place_in_list_.list; }
  Id row() const { return place_in_list_.row; }            // that has the focus, see toolkit/rows.h
  bool looks_for_rows() const { return looks_for_rows_; }  // this pass needs all rows, also those out of sight
  bool is_below_trap(Id) const;
  bool comes_back_to(Id) const;  // once the layers above have closed

  // True during the first pass in which the widget asks, even if the focus changed earlier.
  bool hears_gain(Id);
  bool hears_loss(Id);

  bool takes_activation(const WidgetRecord&);  // Space or Enter; consumes the press
  bool takes_menu_key(const WidgetRecord&);    // Shift+F10; consumes the press
  bool takes_scroll_into_view(Id);             // once, after the keyboard moved to it
  void press_at(Vec2);                         // a press outside the widget ends the focus

  // Call these before anything else handles the input.
  void follow_user();
  void take_row_keys();
  void end_lost_words();

  void count_lost_letters();             // of this pass; call it before something keeps them
  void end_pass(bool is_last_of_frame);  // handles Tab and Escape, unless they were consumed

  // Call these before the fields of the layer or the page get the words.
  void return_words(LayerId);
  void take_words(Id field, const Rect& part);
  void pass_on_words(LayerId, Id clicked);  // `clicked` counts if nothing has the focus

 private:
  struct Trap {
    LayerId layer;
    Id returns_to;
    uint64_t pass = 0;  // the last one that set it
  };

  struct PlaceInList {
    Id list, row;
    Vec2 at;
    bool writes = false;  // in a text field
  };

  struct Gap {
    Id after;  // the control before it
    LayerId layer;
    uint32_t place = 0;
    Id row{};  // the row that was pressed, if it was one
  };

  void hold(Id);
  bool has_stray_words() const;
  void pass_on_unheard_words(Id had);
  void write_in(Id field);
  void note_earlier_owner(Id);
  Id take_earlier_owner();  // none: no earlier owner is left
  bool may_move_to(const WidgetRecord&) const;
  Id stop_of_tab(const WidgetRecord&) const;
  const WidgetRecord* find(Id) const;
  void walk_rows();
  void note_place_in_list();
  void lose();
  Gap find_gap() const;
  Gap find_gap_at(Vec2) const;
  size_t turn_of_gap(const std::vector<size_t>& order) const;
  void release_traps();
  void paint_ring() const;

  ContextState& state_;
  Id id_;
  Id arrived_;                      // has the focus, but hasn't been told yet
  std::vector<Id> left_;            // have lost the focus, but haven't been told yet
  Id told_gain_;                    // was told of its gain in this pass
  std::vector<Id> told_loss_;       // were told of their loss in this pass
  Id moved_to_;                     // not yet scrolled into view
  std::vector<Trap> traps_;         // in the order of opening; the last one holds
  std::vector<Id> earlier_owners_;  // earlier owners of the focus; the latest that still exists gets it back
  Id left_by_press_;                // lost the focus to a press elsewhere; gets it back when what that opened closes
  int frames_missing_ = 0;
  bool is_written_in_ = false;  // true: the user was typing in it last
  bool ends_writing_ = false;   // in this frame, by Enter or Escape: what follows may be for whatever opens next
  bool took_focus_ = false;     // in the last pass, the widget could have the focus
  uint32_t place_ = 0;          // of the focused widget, in the last pass in which it existed
  std::optional<Gap> new_gap_;  // where the focused widget was, once it is missing
  std::optional<Gap> gap_;      // where it was, or where the user ended the focus: Tab goes on from there
  PlaceInList place_in_list_;
  std::vector<Key> row_keys_;
  bool looks_for_rows_ = false;
  size_t lost_letters_ = 0;  // typed in a row without any field to take them
};

}
