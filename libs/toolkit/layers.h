#pragma once

#include <cstdint>
#include <memory>
#include <optional>
#include <utility>
#include <vector>

#include "drawcore/shape.h"
#include "toolkit/memory.h"

namespace toolkit {

// The layer of the window's panels, below every area.
inline constexpr LayerId PANEL_LAYER{Order::Background, Id::of("panels")};

struct Layer {
  LayerId id;
  bool has_area = false;  // without one (panels, painters by layer id), it is at the back of its order
  bool measured = false;  // `rect` is known
  Rect rect{};            // where the area was last shown
  bool interactable = true;
  bool sizing = false;  // only laid out to measure it: nothing is painted
  bool shown = false, shown_before = false;
  uint64_t shown_pass = 0;
  std::optional<LayerId> parent;  // painted directly above it; valid for one pass
  uint64_t parent_pass = 0;
  std::vector<drawcore::ClipShape> shapes;
};

// The layers, their paint order, and which one is under the pointer.
class Layers {
 public:
  Layer& at(LayerId);  // created if there is none
  const Layer* find(LayerId) const;
  std::optional<Rect> area_rect(Id) const;
  const std::vector<Layer*>& in_paint_order();

  LayerId touched_at(Vec2) const;                    // the areas are those of the last pass; no area there: the panels
  std::vector<std::pair<LayerId, Rect>> in_reach();  // areas that the pointer can reach in this pass, front to back

  Layer& begin_area(LayerId, bool interactable);
  void raise(LayerId);
  void put_above(LayerId parent, LayerId child);

  void begin_pass(uint64_t pass);
  std::vector<drawcore::ClipShape> take_shapes();
  const std::vector<std::pair<LayerId, size_t>>& painted() const { return painted_; }  // and where its shapes end

 private:
  std::vector<std::unique_ptr<Layer>> layers_;  // areas back to front within their order
  std::vector<Layer*> order_;                   // as painted
  std::vector<std::pair<LayerId, size_t>> painted_;
  uint64_t pass_ = 0;
  bool order_is_old_ = true;
};

}
