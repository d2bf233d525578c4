#include "toolkit/inside.h"

#include "base/log.h"
#include "toolkit/rows.h"

namespace toolkit {

void ContextState::keep_place(Id id, LayerId layer) {
  now.find_or_add(id, layer);
}

Response ContextState::respond(const WidgetRecord& widget) {
  WidgetRecord& record = now.find_or_add(widget.id, widget.layer);
  if (record.placed && record.rect != widget.rect && ids_seen_double.insert(widget.id.value).second)
    log::warn("toolkit", "two widgets have the id {:x}: at {}, {} and elsewhere", widget.id.value, widget.rect.min.x,
              widget.rect.min.y);
  record.layer = widget.layer;
  record.rect = widget.rect;
  record.clip = widget.clip;
  record.enabled = widget.enabled;
  record.takes_text |= widget.takes_text;
  record.hides_text = widget.hides_text;
  record.sense.click |= widget.sense.click;
  record.sense.drag |= widget.sense.drag;
  record.sense.focusable |= widget.sense.focusable;
  record.placed = true;
  if (rows && record.sense.focusable) rows->take(record);

  record.drag_delta = {};
  constexpr uint32_t MENU_KEY = CLICKED << int(PointerButton::Secondary);
  const uint32_t stays = record.happened & (CHANGED | CLICKED | MENU_KEY);  // the click of a key is reported only once
  record.happened = record.enabled ? stays | pointer.answer(record) : 0;
  if (focus.takes_activation(record)) record.happened |= CLICKED;
  if (focus.takes_menu_key(record)) {
    record.happened |= MENU_KEY;
    record.pointer_pos = record.rect.intersect(record.clip).center();
  }
  if (focus.takes_scroll_into_view(record.id)) answer(record).scroll_to_me();
  return answer(record);
}

Response ContextState::answer(const WidgetRecord& record) {
  Response response;
  response.id = record.id;
  response.layer = record.layer;
  response.rect = record.rect;
  response.clip = record.clip;
  response.sense = record.sense;
  response.enabled = record.enabled;
  response.state_ = this;
  response.happened_ = record.happened;
  response.drag_delta_ = record.drag_delta;
  response.pointer_pos_ = record.pointer_pos;
  return response;
}

Layer& ContextState::begin_area(LayerId id, bool interactable) {
  return layers.begin_area(id, interactable);
}

void ContextState::end_area(LayerId id, Rect rect) {
  Layer& area = layers.at(id);
  area.rect = rect;
  area.measured = true;
  if (area.sizing) context->request_discard("an area was measured");
}

drawcore::text::fonts::Fonts& ContextState::font_system() {
  if (!fonts) fonts.emplace(native_pixels_per_point * zoom, uint32_t(max_texture_side), catalog);
  return *fonts;
}

bool ContextState::on_interface_thread() const {
  return interface_thread == std::thread::id() || interface_thread == std::this_thread::get_id();
}

}
