#include "shellglue/accessible_tree.h"

#include <algorithm>
#include <cmath>
#include <unordered_map>
#include <unordered_set>

#include <fmt/format.h>

#include "platform/screen_reader/names_in_text.h"
#include "shellglue/written_words.h"
#include "toolkit/groups.h"
#include "toolkit/keyboard.h"
#include "toolkit/translate.h"
#include "toolkit/widget_details.h"

namespace shellglue {
namespace {

using namespace toolkit;
using screen_reader::Box, screen_reader::Node, screen_reader::Role, screen_reader::Tree;

struct RoleOf {
  Role elsewhere, in_menu = elsewhere;
};
// In the order of WidgetNode::Kind.
constexpr RoleOf ROLES[] = {
    {Role::Label},
    {Role::Link},
    {Role::Button, Role::MenuItem},
    {Role::CheckBox, Role::CheckMenuItem},
    {Role::Radio, Role::RadioMenuItem},
    {Role::Select},
    {Role::Slider},
    {Role::Field},
    {Role::Image},
    {Role::Label},
    {Role::Heading},
    {Role::Toggle},
    {Role::Tab},
    {Role::MenuItem},
    {Role::ListItem},
    {Role::List},
    {Role::Panel},
    {Role::Notice},
};
static_assert(std::size(ROLES) == WidgetNode::Notice + 1);

constexpr Role ROLE_OF_LAYER[] = {Role::Panel, Role::Landmark, Role::Menu, Role::Dialog};  // by WidgetDetails::Place

const WidgetDetails& details_of(const WidgetNode& widget) {
  static const WidgetDetails none;
  return widget.details ? *widget.details : none;
}

bool is_container(const WidgetNode& widget) {
  return is_part(widget) || widget.kind == WidgetNode::ListItem;
}

void add_sentence(std::string& text, std::string_view next) {
  if (next.empty()) return;
  if (!text.empty()) text += std::string_view(".!?").contains(text.back()) ? " " : ". ";
  text += next;
}

// A picture without a text gets the name of its file.
std::string name_of(const WidgetNode& widget) {
  const std::string_view label = widget.label;
  if (const std::string& name = details_of(widget).words.name; !name.empty()) return name;
  const bool is_picture = widget.kind == WidgetNode::Image || widget.kind == WidgetNode::Button;
  if (!is_picture || !label.contains("://")) return widget.label;
  const std::string_view path = label.substr(0, label.find_first_of("?#"));
  std::string name(path.substr(path.rfind('/') + 1));
  std::ranges::replace_if(name, [](char letter) { return letter == '-' || letter == '_'; }, ' ');
  return name;
}

struct Titles {
  struct Title {
    std::string text;
    uint64_t focused;    // in that frame
    uint32_t steps = 0;  // how often the title has changed before
  };
  std::unordered_map<uint64_t, Title> of_dialogs;  // dialogs that were open in the last frame
};

struct LastControl {
  Id layer{};           // of the control that had the focus last
  double seen_at = -1;  // when a control last had the focus
  bool is_there = false;
};

// Makes a tree of the frame's widgets, in reading order.
class Reading {
 public:
  Reading(Context& ctx, const PlatformOutput& output, const WindowInfo& window)
      : ctx_(ctx), window_(window), widgets_(output.widgets), written_(ctx, output.widgets) {
    collect();
  }

  Tree tree() {
    Tree tree{.is_active = ctx_.input().focused};
    const float scale = ctx_.pixels_per_point();
    if (window_.inner_rect) {
      tree.left = int(std::lround(window_.inner_rect->min.x * scale));
      tree.top = int(std::lround(window_.inner_rect->min.y * scale));
    }
    tree.nodes.push_back({.id = screen_reader::WINDOW, .role = Role::Window, .name = window_.title});
    tree.nodes[0].box = box_of(ctx_.screen_rect());
    for (const LayerId layer : ctx_.layer_order()) add_layer(tree, layer);
    add_spoken(tree);
    place_focus(tree);
    tell_new_titles(tree);
    return tree;
  }

 private:
  using Children = std::vector<const WidgetNode*>;
  using Widgets = std::unordered_map<uint64_t, const WidgetNode*>;  // by id

  // Sorts the widgets by the group or layer that contains them. A widget that was described twice keeps its first place
  // and its later words.
  void collect() {
    Widgets last;
    for (const WidgetNode& widget : widgets_)
      if (!details_of(widget).is_painted) last.insert_or_assign(widget.id.value, &widget);
    std::unordered_set<uint64_t> placed;
    for (const size_t place : reading_order(ctx_, widgets_.size())) {
      const WidgetNode& widget = widgets_[place];
      if (written_.are_inside(widget)) continue;
      if (details_of(widget).is_painted) {
        children_[parent_of(widget)].push_back(&widget);
      } else if (placed.insert(widget.id.value).second) {
        const WidgetNode* latest = last[widget.id.value];
        if (latest->id == latest->layer)
          layers_.emplace(latest->layer.value, latest);
        else
          children_[parent_of(*latest)].push_back(latest);
      }
    }
  }

  static uint64_t parent_of(const WidgetNode& widget) {
    if (is_only_spoken(widget) || widget.id == choice_id(widget.layer)) return screen_reader::STATUS;
    return widget.group.value ? widget.group.value : widget.layer.value;
  }

  bool is_decoration(const WidgetNode& widget) const {
    return widget.kind == WidgetNode::Image && widget.label.contains("://") &&
           !sense_of(ctx_, widget.id).value_or(Sense{}).click;
  }

  // Popouts begin with their title, so this is it.
  static std::string first_text(const Children& children) {
    const auto text = std::ranges::find(children, WidgetNode::Label, &WidgetNode::kind);
    return text == children.end() ? std::string() : (*text)->label;
  }

  void add_layer(Tree& tree, LayerId layer) {
    const auto own = children_.find(layer.id.value);
    if (own == children_.end()) return;
    // Leaves out tooltips, which only repeat their control's name. But toasts and their buttons are in this layer, too.
    if (layer.order == Order::Tooltip)
      std::erase_if(own->second, [](const WidgetNode* widget) {
        return widget->kind != WidgetNode::Notice && !is_control(widget->kind);
      });
    if (layer.order == Order::Background || layer.order == Order::Tooltip) return add_children(tree, 0, own->second);
    const auto said = layers_.find(layer.id.value);
    const WidgetNode* named = said == layers_.end() ? nullptr : said->second;
    auto place = named ? details_of(*named).place : WidgetDetails::Plain;
    if (place == WidgetDetails::Plain && is_focus_trapped_in(ctx_, layer)) place = WidgetDetails::Dialog;
    is_menu_ = place == WidgetDetails::Menu;
    const auto at = uint32_t(tree.nodes.size());
    tree.nodes.push_back({
        .id = layer.id.value,
        .role = ROLE_OF_LAYER[place],
        .name = named && !named->label.empty() ? named->label
                : is_menu_                     ? ""
                                               : first_text(own->second),
        .box = box_of(ctx_.area_rect(layer.id).value_or(Rect{})),
    });
    add_children(tree, at, own->second);
    if (tree.nodes.size() == at + 1 && tree.nodes[at].name.empty()) tree.nodes.pop_back();  // an empty backdrop
    is_menu_ = false;
  }

  // Readers say a dialog's title when the focus enters it. If the title changes while the focus stays on the same
  // control, the new title is spoken as a notice. If the focus moves, the dialog has gone on to another step, and
  // readers get it as a new dialog.
  void tell_new_titles(Tree& tree) {
    const auto holder = std::ranges::find_if(tree.nodes, &Node::is_focused);
    const uint64_t focused = holder == tree.nodes.end() ? 0 : holder->id;
    auto& before = ctx_.data().get_or_insert<Titles>(Id::of("dialog_titles")).of_dialogs;
    std::unordered_map<uint64_t, Titles::Title> titles;
    for (Node& node : tree.nodes) {
      if (node.role != Role::Dialog || node.name.empty()) continue;
      const auto old = before.find(node.id);
      Titles::Title title = old == before.end() ? Titles::Title{node.name, focused} : old->second;
      const bool is_new = title.text != node.name;
      const bool waits = is_new && tree.is_active && !focused;
      if (waits)
        ctx_.request_redraw();
      else if (is_new && focused == title.focused && focused != node.id)
        speak(ctx_, node.name);
      else if (is_new)
        ++title.steps;
      if (!waits) title = {node.name, focused, title.steps};
      titles.emplace(node.id, title);
      if (title.steps) node.id = Id{node.id}.with(title.steps).value;
    }
    before = std::move(titles);
  }

  // Puts notices into a status bar, since readers would otherwise also say what kind of object each one is.
  void add_spoken(Tree& tree) {
    const auto own = children_.find(screen_reader::STATUS);
    if (own == children_.end()) return;
    const auto at = uint32_t(tree.nodes.size());
    tree.nodes.push_back({.id = screen_reader::STATUS, .role = Role::Status});
    add_children(tree, at, own->second);
    if (tree.nodes.size() == at + 1) tree.nodes.pop_back();
  }

  static void put_lines_in_order(Children& children) {
    const auto ends_line = [](const WidgetNode* widget, const WidgetNode* next) {
      return !is_placed_backwards(widget->rect, next->rect);
    };
    for (auto first = children.begin(); first != children.end();) {
      const auto last = std::adjacent_find(first, children.end(), ends_line);
      const auto end = last == children.end() ? last : last + 1;
      std::reverse(first, end);
      first = end;
    }
  }

  // Sorts parts of the window column by column, in whatever order they were drawn.
  static void put_parts_in_order(Children& children) {
    Children parts;
    std::ranges::copy_if(children, std::back_inserter(parts),
                         [](const WidgetNode* widget) { return is_part(*widget); });
    std::ranges::stable_sort(
        parts, {}, [](const WidgetNode* part) { return std::pair(std::lround(part->rect.min.x), part->rect.min.y); });
    auto next = parts.begin();
    for (const WidgetNode*& child : children)
      if (is_part(*child)) child = *next++;
  }

  // Whether a text only repeats the name, caption or hint of a control beside it.
  static bool belongs_to_neighbour(const Children& children, size_t place) {
    constexpr size_t FARTHEST = 3;
    const WidgetNode* text = children[place];
    if (text->kind != WidgetNode::Label) return false;
    const size_t first = place - std::min(place, FARTHEST);
    const auto neighbours = std::span(children).subspan(first, std::min(place + FARTHEST + 1, children.size()) - first);
    return std::ranges::any_of(neighbours, [&](const WidgetNode* control) {
      const auto& [name, caption, hint] = details_of(*control).words;
      return is_control(control->kind) &&
             (control->label == text->label || caption == text->label || hint == text->label);
    });
  }

  // When a dialog opens, readers say its texts, but skip those of one or two words. They would miss half a sentence, or
  // the name of an event. So neighbouring texts are joined.
  static bool joins_text_before(Tree& tree, const Node& node) {
    Node& before = tree.nodes.back();
    const Node& dialog = tree.nodes[node.parent];
    const auto is_text = [](const Node& each) { return each.role == Role::Label && !each.is_focusable; };
    if (dialog.role != Role::Dialog || &before == &dialog || before.parent != node.parent) return false;
    if (!is_text(before) || !is_text(node) || before.name == dialog.name) return false;
    const Box &old = before.box, &added = node.box;
    const bool goes_on = added.x >= old.x + old.width && added.y < old.y + old.height;
    if (!goes_on)
      add_sentence(before.name, node.name);
    else
      before.name += (before.name.ends_with(' ') ? "" : " ") + node.name;
    const int right = std::max(old.x + old.width, added.x + added.width);
    const int bottom = std::max(old.y + old.height, added.y + added.height);
    const int left = std::min(old.x, added.x), top = std::min(old.y, added.y);
    before.box = {left, top, right - left, bottom - top};
    return true;
  }

  void add_children(Tree& tree, uint32_t parent, Children& children) {
    put_lines_in_order(children);
    put_parts_in_order(children);
    std::unordered_map<uint64_t, uint64_t> repeated;
    for (size_t i = 0; i < children.size(); ++i) {
      const WidgetNode* widget = children[i];
      const auto place = uint32_t(tree.nodes.size());
      if (widget->kind == WidgetNode::Notice && widget->label.empty()) continue;
      if (is_decoration(*widget) || belongs_to_neighbour(children, i)) continue;
      Node node = node_of(*widget);
      node.parent = parent;
      if (details_of(*widget).is_painted) node.id = Id{node.id}.with(repeated[node.id]++).value;
      if (widget->kind == WidgetNode::Notice) node.id = Id{node.id}.with(widget->label).value;  // another text is news
      if (joins_text_before(tree, node)) continue;
      tree.nodes.push_back(std::move(node));
      const auto own = children_.find(widget->id.value);
      if (own == children_.end() || !is_container(*widget)) continue;
      Children inside = std::move(own->second);  // keeps groups that contain each other from going on forever
      own->second.clear();
      add_children(tree, place, inside);
      if (!tree.nodes[place].box.width) tree.nodes[place].box = around_children(tree, place);
    }
  }

  static Box around_children(const Tree& tree, uint32_t parent) {
    Rect all = Rect::nothing();
    for (size_t i = parent + 1; i < tree.nodes.size(); ++i) {
      const Box& box = tree.nodes[i].box;
      all = all.united(Rect::from_size({float(box.x), float(box.y)}, {float(box.width), float(box.height)}));
    }
    if (!all.positive()) return {};
    return {int(all.min.x), int(all.min.y), int(all.width()), int(all.height())};
  }

  Box box_of(const Rect& rect) const {
    const float scale = ctx_.pixels_per_point();
    const auto pixel = [scale](float at) { return int(std::lround(std::clamp(at * scale, -1e6f, 1e6f))); };
    return {pixel(rect.min.x), pixel(rect.min.y), pixel(rect.max.x) - pixel(rect.min.x),
            pixel(rect.max.y) - pixel(rect.min.y)};
  }

  Role role_of(const WidgetNode& widget) const {
    const WidgetDetails& details = details_of(widget);
    if (details.writing && details.writing->hidden) return Role::Password;
    if (details.place == WidgetDetails::Landmark) return Role::Landmark;
    // Readers count a list's rows in the tree, but a message history only has those in sight. So it isn't called a
    // list.
    if (widget.kind == WidgetNode::List && !details.length) return Role::Panel;
    const RoleOf& roles = ROLES[widget.kind];
    return is_menu_ ? roles.in_menu : roles.elsewhere;
  }

  Node node_of(const WidgetNode& widget) const {
    const WidgetDetails& details = details_of(widget);
    const Sense sense = sense_of(ctx_, widget.id).value_or(Sense{});
    Node node{
        .id = widget.id.value,
        .role = role_of(widget),
        .name = name_of(widget),
        .box = box_of(widget.rect),
        .is_enabled = widget.enabled,
        .is_focusable = (sense.focusable || widget.kind == WidgetNode::ListItem) && widget.enabled,
        .is_focused = ctx_.has_focus(widget.id) && ctx_.input().focused,
        .is_clickable = sense.click,
        .level = widget.kind == WidgetNode::Heading ? std::max(details.level, 1) : 0,
    };
    if (details.length && !node.name.empty()) node.name += fmt::format(", {}", details.length);
    if (details.place_in_list) {
      const auto list = std::ranges::find(widgets_, widget.group, &WidgetNode::id);
      node.place = details.place_in_list;
      if (list != widgets_.end()) node.of = details_of(*list).length;
    }
    if (widget.kind == WidgetNode::TextEdit)
      take_text(node, widget);
    else
      take_value(node, widget);
    take_caption(node, widget);
    add_sentence(widget.kind == WidgetNode::ListItem ? node.name : node.description, written_.of(widget.id));
    add_sentence(node.description, details.words.hint);
    if (node.is_selected && !tells_its_tick(node.role)) add_sentence(node.description, translate(ctx_, "Selected"));
    if (widget.id == choice_id(widget.layer)) add_sentence(node.name, description_of_chosen(widget));
    if (details.range) {
      const auto& range = *details.range;
      node.range = {range.value, range.from, range.to, range.step};
    }
    return node;
  }

  static bool tells_its_tick(Role role) {
    constexpr Role TICKED[] = {Role::Toggle, Role::CheckBox, Role::Radio, Role::CheckMenuItem, Role::RadioMenuItem};
    return std::ranges::find(TICKED, role) != std::end(TICKED);
  }

  // The user has chosen this row with a field's arrow keys. Returns the row's texts, to be said after its name.
  std::string description_of_chosen(const WidgetNode& choice) const {
    const auto row = std::ranges::find_if(widgets_, [&](const WidgetNode& widget) {
      return is_control(widget.kind) && widget.layer == choice.layer && widget.rect == choice.rect;
    });
    if (row == widgets_.end() || choice.label.empty()) return {};
    std::string said = row->value == "on" ? std::string() : row->value;
    add_sentence(said, written_.of(row->id));
    return said;
  }

  // Takes the caption before a control. It becomes the name of a select box, whose own label is the current choice.
  static void take_caption(Node& node, const WidgetNode& widget) {
    const auto& [name, caption, hint] = details_of(widget).words;
    if (caption.empty() || caption == node.name) return;
    if (widget.kind == WidgetNode::Select) {
      node.description = std::exchange(node.name, caption);
    } else if ((widget.kind == WidgetNode::Button || widget.kind == WidgetNode::Link) && caption != hint &&
               !node.name.contains(caption)) {
      add_sentence(node.description, caption);
    }
  }

  // Screens describe a widget's state by a word.
  static void take_value(Node& node, const WidgetNode& widget) {
    const std::string_view value = widget.value;
    node.is_selected = widget.selected;
    if (value == "on" || value == "off") {
      node.is_checked = value == "on";
      node.is_selected |= node.is_checked;
    } else if (value == "expanded" || value == "open") {
      node.is_expanded = true;
    } else if (value == "collapsed" || value == "folded") {
      node.is_expanded = false;
    } else {
      node.description = value;
    }
  }

  void take_text(Node& node, const WidgetNode& widget) const {
    node.text = field_text(widget);
    const auto& writing = details_of(widget).writing;
    if (writing && writing->example != widget.label) node.description = writing->example;
  }

  std::shared_ptr<const screen_reader::FieldText> field_text(const WidgetNode& widget) const {
    auto text = std::make_shared<screen_reader::FieldText>();
    const auto& writing = details_of(widget).writing;
    if (writing && writing->hidden)
      for (size_t i = 0; i < *writing->hidden; ++i) text->content += "•";
    else
      text->content = widget.value;
    if (!writing) return text;
    text->anchor = writing->selection.anchor;
    text->caret = writing->selection.cursor;
    text->is_multiline = writing->multiline;
    const float scale = ctx_.pixels_per_point();
    for (const auto& row : writing->rows) {
      auto& line = text->lines.emplace_back(screen_reader::Line{row.begin, row.end, box_of(row.rect)});
      for (const auto& [left, right] : row.letters)
        line.letters.push_back({int(std::lround(left * scale)), int(std::lround(right * scale))});
    }
    std::vector<screen_reader::ShownName> names;
    for (const auto& [begin, end, name] : writing->names) names.push_back({{begin, end}, name});
    screen_reader::put_names(*text, names);
    return text;
  }

  // Whether a dialog that was already open has gone on to another step.
  bool has_new_title(const Node& dialog) const {
    const auto& titles = ctx_.data().get_or_insert<Titles>(Id::of("dialog_titles")).of_dialogs;
    const auto known = titles.find(dialog.id);
    return known != titles.end() && known->second.text != dialog.name;
  }

  // If no control has the focus, the dialog or menu has it, or else the window. A control that has just got the focus
  // may show only in the next frame, so until then no change is reported. The same holds while a button waits for its
  // answer: its place may be closing, or get the focus back at once.
  void place_focus(Tree& tree) const {
    constexpr double ANSWERS_WITHIN = 1;  // seconds
    const double now = ctx_.input().time;
    auto& last = ctx_.data().get_or_insert<LastControl>(Id::of("last_focused_control"));
    if (const auto focused = ctx_.focused(); focused && !keys_wait(ctx_)) {
      const auto control = std::ranges::find(widgets_, *focused, &WidgetNode::id);
      last = {control == widgets_.end() ? last.layer : control->layer, now, true};
      return;
    }
    const bool had_control = std::exchange(last.is_there, false);
    if (!tree.is_active || had_control) return;
    const auto is_open = [](const Node& node) { return node.role == Role::Dialog || node.role == Role::Menu; };
    const auto top = std::find_if(tree.nodes.rbegin(), tree.nodes.rend(), is_open);
    Node& holder = top == tree.nodes.rend() ? tree.nodes[0] : *top;
    const bool is_same_place = holder.id == screen_reader::WINDOW || holder.id == last.layer.value;
    const double patience = last.seen_at + ANSWERS_WITHIN - now;
    if (is_same_place && last.seen_at >= 0 && patience > 0 && !has_new_title(holder))
      return ctx_.request_redraw_after(patience);
    holder.is_focusable = holder.is_focused = true;
  }

  Context& ctx_;
  const WindowInfo& window_;
  const std::vector<WidgetNode>& widgets_;
  WrittenWords written_;
  std::unordered_map<uint64_t, Children> children_;  // by group or layer
  Widgets layers_;                                   // layers that have a name
  bool is_menu_ = false;
};

}

Tree accessible_tree(Context& ctx, const PlatformOutput& output, const WindowInfo& window) {
  return Reading(ctx, output, window).tree();
}

}
