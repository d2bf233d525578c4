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

// Keyboard focus. Which widget the keyboard talks to.
class Focus {
 public:
  explicit Focus(ContextState& state) : state_(state) {}

  Id id() const { return id_; }
  void set(Id);                               // a widget below a focus trap gets it only when the trap ends
  void end();                                 // Tab goes on from there
  void move(bool backwards, Id within = {});  // a layer or a group of radio buttons
  void move_to(Id);                           // and scrolls it into view
  void forget_lenders();
  void keep_from_returning();  // nor from what lies in front now, once that closes
  void set_writing(bool writes) { is_written_in_ = writes; }
  bool waits() const;     // see keys_wait
  bool has_gone() const;  // what has it: a widget may be missing for a frame
  void leave(LayerId);    // nothing there has it, nor gets it back
  void trap(LayerId);
  bool is_trapped_in(LayerId) const;
  bool is_in_front(LayerId) const;  // the trap that was set last
  bool is_in_window() const;        // beside which the panels stay in use
  bool may_trap(LayerId window) const { return traps_.empty() || is_trapped_in(window); }
  std::optional<LayerId> layer_of(Id) const;
  Id list() const { return place_in_list_.list; }
  Id row() const { return place_in_list_.row; }            // in which the focus is, see toolkit/rows.h
  bool looks_for_rows() const { return looks_for_rows_; }  // in this pass, also for those out of sight
  bool is_below_trap(Id) const;
  bool comes_back_to(Id) const;  // once what lies above has closed

  // True during the pass in which the widget first hears of it, whenever it was decided.
  bool hears_gain(Id);
  bool hears_loss(Id);

  bool takes_activation(const WidgetRecord&);  // Space or Enter; uses the press up
  bool takes_menu_key(const WidgetRecord&);    // Shift+F10; uses the press up
  bool takes_scroll_into_view(Id);             // once, after the keyboard moved to it
  void press_at(Vec2);                         // outside the widget it ends the focus

  // Before anybody else hears what the user does.
  void follow_user();
  void take_row_keys();
  void end_lost_words();

  void count_lost_letters();             // of this pass, before somebody keeps them
  void end_pass(bool is_last_of_frame);  // Tab and Escape, unless somebody consumed them

  // Before the fields of the layer or the page hear the words.
  void return_words(LayerId);
  void take_words(Id field, const Rect& part);
  void pass_on_words(LayerId, Id clicked);  // without a focus they come from what was clicked

 private:
  struct Trap {
    LayerId layer;
    Id returns_to;
    uint64_t pass = 0;  // in which it was set last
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
    Id row{};  // of a list, that was pressed
  };

  void hold(Id);
  bool has_stray_words() const;
  void pass_on_unheard_words(Id had);
  void write_in(Id field);
  void note_lender(Id);
  Id take_lender();  // none: nobody is left who could have it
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
  Id arrived_;                 // has the focus and hasn't heard of it yet
  std::vector<Id> left_;       // have lost the focus and haven't heard of it yet
  Id told_gain_;               // heard of its gain in this pass
  std::vector<Id> told_loss_;  // heard of their loss in this pass
  Id moved_to_;                // not yet scrolled into view
  std::vector<Trap> traps_;    // in the order of opening; the last one holds
  std::vector<Id> lenders_;    // who had it when others asked for it; the latest that is there gets it back
  Id left_by_press_;           // lost it to a press elsewhere, and gets it back from whatever that opens
  int frames_missing_ = 0;
  bool is_written_in_ = false;  // a text field, by its user's last step
  bool ends_writing_ = false;   // in this frame: what comes behind such a key may be for what opens next
  bool took_focus_ = false;     // in the last pass its widget was one that takes it
  uint32_t place_ = 0;          // of the focused widget, among those of the last pass that had it
  std::optional<Gap> new_gap_;  // where it stood, once it is missed
  std::optional<Gap> gap_;      // where it stood, or where its user ended the focus: Tab goes on from there
  PlaceInList place_in_list_;
  std::vector<Key> row_keys_;
  bool looks_for_rows_ = false;
  size_t lost_letters_ = 0;  // that nobody took, typed in one go until now
};

}
