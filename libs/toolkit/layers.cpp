#include <algorithm>

#include "toolkit/inside.h"

// Which layers there are, in what order they are painted, and which one the pointer meets.
namespace toolkit {

namespace {

constexpr size_t MANY_LAYERS = 256;
constexpr uint64_t FORGOTTEN_AFTER_PASSES = 1000;

bool has_parent(const Layer& layer) {
  return layer.parent && layer.parent_pass >= layer.shown_pass;
}

// Moves `layer` to the end of `order`, then what is to lie directly above it.
void place(Layer* layer, std::vector<Layer*>& children, std::vector<Layer*>& order) {
  order.push_back(layer);
  for (size_t i = 0; i < children.size(); ++i) {
    Layer* child = children[i];
    if (!child || *child->parent != layer->id) continue;
    children[i] = nullptr;
    place(child, children, order);
  }
}

Rect transformed(const Rect& rect, const LayerTransform& transform) {
  return {rect.min * transform.scale + transform.translation, rect.max * transform.scale + transform.translation};
}

}

const Layer* ContextState::find_layer(LayerId id) const {
  const auto found = std::ranges::find(layers, id, [](const auto& layer) { return layer->id; });
  return found == layers.end() ? nullptr : found->get();
}

Layer& ContextState::layer(LayerId id) {
  if (const Layer* known = find_layer(id)) return const_cast<Layer&>(*known);
  layers.push_back(std::make_unique<Layer>(Layer{.id = id}));
  order_is_old = true;
  return *layers.back();
}

const std::vector<Layer*>& ContextState::paint_order() {
  if (!order_is_old) return order;
  order_is_old = false;
  const auto rank = [](const Layer* layer) { return std::pair(layer->id.order, layer->has_area); };
  std::vector<Layer*> roots, children;
  for (const auto& each : layers) {
    Layer* layer = each.get();
    if (has_parent(*layer))
      children.push_back(layer);
    else
      roots.insert(std::ranges::upper_bound(roots, rank(layer), {}, rank), layer);
  }

  order.clear();
  for (Layer* root : roots) place(root, children, order);
  // Parents that are gone or lie above each other in a ring.
  for (Layer* child : children)
    if (child) order.push_back(child);
  return order;
}

const Layer* ContextState::layer_at(Vec2 pos) const {
  for (auto it = order.rbegin(); it != order.rend(); ++it) {
    const Layer& layer = **it;
    if (!layer.has_area || !layer.shown_before || !layer.interactable || !layer.measured) continue;
    if (layer.rect.contains(inside_layer(layer.id, pos))) return &layer;
  }
  return nullptr;
}

Vec2 ContextState::inside_layer(const std::optional<LayerId>& id, Vec2 pos) const {
  if (!any_transform) return pos;
  for (const auto& layer : layers)
    if (layer->id == id && layer->transform_before)
      return (pos - layer->transform_before->translation) / layer->transform_before->scale;
  return pos;
}

void ContextState::begin_layers() {
  any_transform = false;
  for (auto& layer : layers) {
    layer->shown_before = std::exchange(layer->shown, false);
    layer->transform_before = std::exchange(layer->transform, {});
    any_transform |= layer->transform_before.has_value();
    layer->shapes.clear();
  }
  if (layers.size() > MANY_LAYERS) {
    const auto forgotten = [this](const auto& layer) {
      return layer->has_area && layer->shown_pass + FORGOTTEN_AFTER_PASSES < pass;
    };
    if (std::erase_if(layers, forgotten) > 0) order_is_old = true;
  }
  paint_order();
}

Layer& ContextState::begin_area(LayerId id, bool interactable) {
  Layer& area = layer(id);
  if (!area.shown) {
    area.sizing = !area.shown_before;
    if (area.sizing) move_to_top(area);
  }
  area.has_area = area.shown = true;
  area.interactable = interactable;
  area.shown_pass = pass;
  order_is_old = true;
  return area;
}

void ContextState::end_area(LayerId id, Rect rect) {
  Layer& area = layer(id);
  area.rect = rect;
  area.measured = true;
  if (area.sizing) context->request_discard("an area was measured");
}

void ContextState::move_to_top(Layer& layer) {
  const auto found = std::ranges::find(layers, &layer, [](const auto& each) { return each.get(); });
  if (found + 1 == layers.end()) return;
  std::rotate(found, found + 1, layers.end());
  order_is_old = true;
}

std::vector<drawcore::ClipShape> ContextState::take_shapes() {
  size_t count = 0;
  for (const Layer* layer : paint_order()) count += layer->shapes.size();
  std::vector<drawcore::ClipShape> shapes;
  shapes.reserve(count);
  painted_layers.clear();
  for (Layer* layer : order) {
    if (layer->transform)
      for (auto& [clip, shape] : layer->shapes) {
        clip = transformed(clip, *layer->transform);
        shape.scale_translate(layer->transform->scale, layer->transform->translation);
      }
    std::ranges::move(layer->shapes, std::back_inserter(shapes));
    layer->shapes.clear();
    painted_layers.emplace_back(layer->id, shapes.size());
  }
  return shapes;
}

}
