#include <algorithm>
#include <cmath>

#include "platform/screen_reader/objects.h"

namespace screen_reader {
namespace {

// What has to be added to a place in the window to get the coordinates asked for.
Box origin(const Call& call, uint32_t type) {
  const Tree& tree = call.program.picture.tree();
  if (type == ON_SCREEN) return {.x = tree.left, .y = tree.top};
  if (type != IN_PARENT) return {};
  const Box& parent = tree.nodes[call.node()->parent].box;
  return {.x = -parent.x, .y = -parent.y};
}

Box place_of(const Call& call, uint32_t type) {
  const Box from = origin(call, type);
  Box box = call.node()->box;
  box.x += from.x;
  box.y += from.y;
  return box;
}

// Reads a point from the message, and converts it to a place in the window.
bool read_point(const Call& call, int& x, int& y) {
  int32_t sent_x = 0, sent_y = 0;
  uint32_t type = 0;
  if (sd_bus_message_read(call.message, "iiu", &sent_x, &sent_y, &type) < 0) return false;
  const Box from = origin(call, type);
  x = int(int64_t(sent_x) - from.x);
  y = int(int64_t(sent_y) - from.y);
  return true;
}

int contains(const Call& call) {
  int x = 0, y = 0;
  if (!read_point(call, x, y)) return -EINVAL;
  const Box& box = call.node()->box;
  const bool is_inside = x >= box.x && y >= box.y && x < box.x + box.width && y < box.y + box.height;
  return sd_bus_reply_method_return(call.message, "b", int(is_inside));
}

int get_object_at(const Call& call) {
  int x = 0, y = 0;
  if (!read_point(call, x, y)) return -EINVAL;
  const Message reply = reply_to(call.message);
  append_reference(reply.get(), call.program, call.program.picture.at(x, y, *call.place));
  return send(reply);
}

int get_extents(const Call& call) {
  uint32_t type = 0;
  if (sd_bus_message_read(call.message, "u", &type) < 0) return -EINVAL;
  const Box box = place_of(call, type);
  return sd_bus_reply_method_return(call.message, "(iiii)", box.x, box.y, box.width, box.height);
}

int get_position(const Call& call) {
  uint32_t type = 0;
  if (sd_bus_message_read(call.message, "u", &type) < 0) return -EINVAL;
  const Box box = place_of(call, type);
  return sd_bus_reply_method_return(call.message, "ii", box.x, box.y);
}

int get_size(const Call& call) {
  return sd_bus_reply_method_return(call.message, "ii", call.node()->box.width, call.node()->box.height);
}

int get_layer(const Call& call) {
  constexpr uint32_t WIDGETS = 3, WINDOWS = 7;
  return sd_bus_reply_method_return(call.message, "u", *call.place == 0 ? WINDOWS : WIDGETS);
}

int get_depth(const Call& call) {
  return sd_bus_reply_method_return(call.message, "n", 0);
}

int get_alpha(const Call& call) {
  return sd_bus_reply_method_return(call.message, "d", 1.);
}

int grab_focus(const Call& call) {
  if (!call.node()->is_focusable) return sd_bus_reply_method_return(call.message, "b", 0);
  return call.ask({.kind = Request::Focus});
}

// --- org.a11y.atspi.Action ---

struct Action {
  const char *name, *description;
  Request::Kind request;
};
constexpr Action ACTIONS[] = {{"click", "", Request::Click}, {"menu", "", Request::OpenMenu}};

const Action* read_action(const Call& call) {
  int32_t index = -1;
  if (sd_bus_message_read(call.message, "i", &index) < 0 || index < 0 || size_t(index) >= std::size(ACTIONS))
    return nullptr;
  return &ACTIONS[index];
}

int get_action_name(const Call& call) {
  const Action* action = read_action(call);
  return action ? sd_bus_reply_method_return(call.message, "s", action->name) : -EINVAL;
}

int get_action_text(const Call& call) {
  return read_action(call) ? sd_bus_reply_method_return(call.message, "s", "") : -EINVAL;
}

int get_actions(const Call& call) {
  return sd_bus_reply_method_return(call.message, "a(sss)", 2, ACTIONS[0].name, "", "", ACTIONS[1].name, "", "");
}

int act(const Call& call) {
  const Action* action = read_action(call);
  if (!action) return -EINVAL;
  if (!call.node()->is_enabled) return sd_bus_reply_method_return(call.message, "b", 0);
  return call.ask({.kind = action->request});
}

constexpr Method METHODS[] = {
    {COMPONENT, "Contains", contains},
    {COMPONENT, "GetAccessibleAtPoint", get_object_at},
    {COMPONENT, "GetExtents", get_extents},
    {COMPONENT, "GetPosition", get_position},
    {COMPONENT, "GetSize", get_size},
    {COMPONENT, "GetLayer", get_layer},
    {COMPONENT, "GetMDIZOrder", get_depth},
    {COMPONENT, "GetAlpha", get_alpha},
    {COMPONENT, "GrabFocus", grab_focus},
    {ACTION, "GetName", get_action_name},
    {ACTION, "GetLocalizedName", get_action_name},
    {ACTION, "GetDescription", get_action_text},
    {ACTION, "GetKeyBinding", get_action_text},
    {ACTION, "GetActions", get_actions},
    {ACTION, "DoAction", act},
};

// --- org.a11y.atspi.Value ---

template <double Range::* member> int append_bound(const Call& call, sd_bus_message* reply) {
  return sd_bus_message_append(reply, "d", call.node()->range.value_or(Range{}).*member);
}

int append_value_text(const Call& call, sd_bus_message* reply) {
  return sd_bus_message_append(reply, "s", sendable(call.node()->description).c_str());
}

// Moves a slider by the keys that the user would press.
int set_value(const Call& call) {
  constexpr double MOST_STEPS = 1000;
  double value = 0;
  if (sd_bus_message_read(call.message, "v", "d", &value) < 0 || !std::isfinite(value)) return -EINVAL;
  const Range range = call.node()->range.value_or(Range{});
  if (!call.node()->is_enabled || range.step <= 0 || value < range.least || value > range.most) return -ERANGE;
  const double steps = std::clamp(std::round((value - range.value) / range.step), -MOST_STEPS, MOST_STEPS);
  return call.program.ask({.kind = Request::Slide, .node = call.node()->id, .steps = int(steps)}) ? 1 : -EBUSY;
}

int append_action_count(const Call&, sd_bus_message* reply) {
  return sd_bus_message_append(reply, "i", int(std::size(ACTIONS)));
}

constexpr Property PROPERTIES_OF_WIDGETS[] = {
    {ACTION, "NActions", "i", append_action_count},
    {VALUE, "CurrentValue", "d", append_bound<&Range::value>, set_value},
    {VALUE, "MinimumValue", "d", append_bound<&Range::least>},
    {VALUE, "MaximumValue", "d", append_bound<&Range::most>},
    {VALUE, "MinimumIncrement", "d", append_bound<&Range::step>},
    {VALUE, "Text", "s", append_value_text},
};

}

std::span<const Method> widget_methods() {
  return METHODS;
}

std::span<const Property> widget_properties() {
  return PROPERTIES_OF_WIDGETS;
}

}
