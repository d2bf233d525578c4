#pragma once

#include <cstdint>
#include <memory>
#include <optional>
#include <utility>
#include <vector>

#include "drawcore/shape.h"
#include "toolkit/memory.h"

namespace toolkit {

// Where the window's panels are drawn: below every area.
inline constexpr LayerId PANEL_LAYER{Order::Background, Id::of("panels")};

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
  std::vector<drawcore::ClipShape> shapes;
};

// Which layers there are, in what order they are painted, and which one the pointer meets.
class Layers {
 public:
  Layer& at(LayerId);  // made when there is none
  const Layer* find(LayerId) const;
  std::optional<Rect> area_rect(Id) const;
  const std::vector<Layer*>& in_paint_order();

  LayerId touched_at(Vec2) const;  // by where the areas lay in the last pass; no area there: the panels
  std::vector<std::pair<LayerId, Rect>> in_reach();  // of the pointer in this pass, from the front on

  Layer& begin_area(LayerId, bool interactable);
  void raise(LayerId);
  void put_above(LayerId parent, LayerId child);

  void begin_pass(uint64_t pass);
  std::vector<drawcore::ClipShape> take_shapes();
  const std::vector<std::pair<LayerId, size_t>>& painted() const { return painted_; }  // where each one's shapes end

 private:
  std::vector<std::unique_ptr<Layer>> layers_;  // areas back to front within their order
  std::vector<Layer*> order_;                   // as painted
  std::vector<std::pair<LayerId, size_t>> painted_;
  uint64_t pass_ = 0;
  bool order_is_old_ = true;
};

}
