#include "toolkit/layers.h"

#include <algorithm>

namespace toolkit {

namespace {

constexpr size_t MANY_LAYERS = 256;
constexpr uint64_t FORGOTTEN_AFTER_PASSES = 1000;

bool can_be_touched(const Layer& layer) {
  return layer.has_area && layer.interactable && layer.measured;
}

bool has_parent(const Layer& layer) {
  return layer.parent && layer.parent_pass >= layer.shown_pass;
}

// Adds the layer to `order`, and then its children, which are directly above it.
void place(Layer* layer, std::vector<Layer*>& children, std::vector<Layer*>& order) {
  order.push_back(layer);
  for (size_t i = 0; i < children.size(); ++i) {
    Layer* child = children[i];
    if (!child || *child->parent != layer->id) continue;
    children[i] = nullptr;
    place(child, children, order);
  }
}

}

const Layer* Layers::find(LayerId id) const {
  const auto found = std::ranges::find(layers_, id, [](const auto& layer) { return layer->id; });
  return found == layers_.end() ? nullptr : found->get();
}

Layer& Layers::at(LayerId id) {
  if (const Layer* known = find(id)) return const_cast<Layer&>(*known);
  layers_.push_back(std::make_unique<Layer>(Layer{.id = id}));
  order_is_old_ = true;
  return *layers_.back();
}

std::optional<Rect> Layers::area_rect(Id id) const {
  for (const auto& layer : layers_)
    if (layer->id.id == id && layer->has_area && layer->measured) return layer->rect;
  return {};
}

const std::vector<Layer*>& Layers::in_paint_order() {
  if (!order_is_old_) return order_;
  order_is_old_ = false;
  const auto rank = [](const Layer* layer) { return std::pair(layer->id.order, layer->has_area); };
  std::vector<Layer*> roots, children;
  for (const auto& each : layers_) {
    Layer* layer = each.get();
    if (has_parent(*layer))
      children.push_back(layer);
    else
      roots.insert(std::ranges::upper_bound(roots, rank(layer), {}, rank), layer);
  }

  order_.clear();
  for (Layer* root : roots) place(root, children, order_);
  // Children whose parent has gone, or which are each other's parents.
  for (Layer* child : children)
    if (child) order_.push_back(child);
  return order_;
}

LayerId Layers::touched_at(Vec2 pos) const {
  for (auto it = order_.rbegin(); it != order_.rend(); ++it) {
    const Layer& layer = **it;
    if (layer.shown_before && can_be_touched(layer) && layer.rect.contains(pos)) return layer.id;
  }
  return PANEL_LAYER;
}

std::vector<std::pair<LayerId, Rect>> Layers::in_reach() {
  std::vector<std::pair<LayerId, Rect>> areas;
  const auto& order = in_paint_order();
  for (auto it = order.rbegin(); it != order.rend(); ++it)
    if ((*it)->shown && !(*it)->sizing && can_be_touched(**it)) areas.emplace_back((*it)->id, (*it)->rect);
  return areas;
}

Layer& Layers::begin_area(LayerId id, bool interactable) {
  Layer& area = at(id);
  if (!area.shown) {
    area.sizing = !area.shown_before;
    if (area.sizing) raise(id);
  }
  area.has_area = area.shown = true;
  area.interactable = interactable;
  area.shown_pass = pass_;
  order_is_old_ = true;
  return area;
}

void Layers::raise(LayerId id) {
  const Layer* layer = &at(id);
  const auto found = std::ranges::find(layers_, layer, [](const auto& each) { return each.get(); });
  if (found + 1 == layers_.end()) return;
  std::rotate(found, found + 1, layers_.end());
  order_is_old_ = true;
}

void Layers::put_above(LayerId parent, LayerId child) {
  Layer& layer = at(child);
  layer.parent = parent;
  layer.parent_pass = pass_;
  order_is_old_ = true;
}

void Layers::begin_pass(uint64_t pass) {
  pass_ = pass;
  for (auto& layer : layers_) {
    layer->shown_before = std::exchange(layer->shown, false);
    layer->shapes.clear();
  }
  if (layers_.size() > MANY_LAYERS) {
    const auto forgotten = [pass](const auto& layer) {
      return layer->has_area && layer->shown_pass + FORGOTTEN_AFTER_PASSES < pass;
    };
    if (std::erase_if(layers_, forgotten) > 0) order_is_old_ = true;
  }
  in_paint_order();
}

std::vector<drawcore::ClipShape> Layers::take_shapes() {
  size_t count = 0;
  for (const Layer* layer : in_paint_order()) count += layer->shapes.size();
  std::vector<drawcore::ClipShape> shapes;
  shapes.reserve(count);
  painted_.clear();
  for (Layer* layer : order_) {
    std::ranges::move(layer->shapes, std::back_inserter(shapes));
    layer->shapes.clear();
    painted_.emplace_back(layer->id, shapes.size());
  }
  return shapes;
}

}
