/*
 * Answers the bus calls that screen readers make to the accessible objects. `answer` turns the
 * object's path into a place in the current picture, picks a handler from tables by interface and
 * member, and the handler builds its reply from the node there. A call without a place is about
 * the program itself, which stands above node 0. Get, GetAll and Set go through tables of
 * properties in the same way, so one row describes a property for all three. What a reader wants
 * done isn't done here: `Call::pass_on` converts its places to the written text and hands it to
 * `Program::ask`.
 */
#include "platform/screen_reader/objects.h"

#include <algorithm>
#include <array>
#include <charconv>
#include <cstring>

#include "platform/screen_reader/names_in_text.h"

namespace screen_reader {
namespace {

constexpr uint32_t APPLICATION_ROLE = 75;

struct NumberedName {
  uint32_t number;
  const char* name;
};
// In the order of Role.
constexpr NumberedName ROLES[] = {
    {23, "frame"},          {16, "dialog"},          {41, "popup menu"},    {39, "panel"},         {110, "landmark"},
    {31, "list"},           {32, "list item"},       {83, "heading"},       {29, "label"},         {27, "image"},
    {88, "link"},           {43, "push button"},     {62, "toggle button"}, {7, "check box"},      {44, "radio button"},
    {11, "combo box"},      {51, "slider"},          {79, "entry"},         {40, "password text"}, {35, "menu item"},
    {8, "check menu item"}, {45, "radio menu item"}, {37, "page tab"},      {101, "notification"}, {54, "status bar"},
};
// A role is used as an index into ROLES, so a role without a row would read past the end or shift
// the rows after it. This checks the number of rows, not their order.
static_assert(std::size(ROLES) == size_t(Role::Status) + 1);

// The states that we use, by their numbers.
constexpr NumberedName STATES[] = {
    {1, "active"},      {4, "checked"},      {5, "collapsed"},   {7, "editable"},         {8, "enabled"},
    {9, "expandable"},  {10, "expanded"},    {11, "focusable"},  {12, "focused"},         {16, "modal"},
    {17, "multi-line"}, {20, "pressed"},     {22, "selectable"}, {23, "selected"},        {24, "sensitive"},
    {25, "showing"},    {26, "single-line"}, {30, "visible"},    {38, "selectable-text"}, {41, "checkable"},
};

// Gives the bit of a state: "focused" has number 12, so the result is 1 << 12. Number 38 is why
// the mask needs 64 bits. An unknown name gives 0, which adds nothing to a mask and raises no
// error, so spell names as in STATES.
constexpr uint64_t state(std::string_view name) {
  for (const auto& [number, known] : STATES)
    if (known == name) return uint64_t(1) << number;
  return 0;
}

// --- shared steps ---

bool is_field(const Node& node) {
  return node.role == Role::Field || node.role == Role::Password;
}

// Decides both what an object announces and, through `has_interface`, which calls and properties
// it answers. A disabled field with a text can still be read, but loses EDITABLE_TEXT, so calls to
// write in it find no method.
std::vector<const char*> interfaces_of(const Call& call) {
  const Node* node = call.node();
  if (!node) return {ACCESSIBLE, APPLICATION};
  std::vector<const char*> names{ACCESSIBLE, COMPONENT};
  if (node->is_clickable) names.push_back(ACTION);
  if (node->text || node->role == Role::Label || node->role == Role::Heading) names.push_back(TEXT);
  if (is_field(*node) && node->is_enabled) names.push_back(EDITABLE_TEXT);
  if (node->range) names.push_back(VALUE);
  return names;
}

bool has_interface(const Call& call, std::string_view name) {
  // The name is a string_view, so this compares the characters, not the pointers.
  return std::ranges::count(interfaces_of(call), name) > 0;
}

int append_interfaces(sd_bus_message* reply, const Call& call) {
  sd_bus_message_open_container(reply, 'a', "s");
  for (const char* name : interfaces_of(call)) sd_bus_message_append(reply, "s", name);
  return sd_bus_message_close_container(reply);
}

// The program has node 0 as its single child, or none while the tree is empty.
size_t count_children(const Call& call) {
  const Picture& picture = call.program.picture;
  if (!call.place) return picture.tree().nodes.empty() ? 0 : 1;
  return picture.children(*call.place).size();
}

// Doesn't check the index, so callers must compare it with `count_children` first. For the program
// the index is ignored, since its one child is at place 0.
uint32_t child_at(const Call& call, size_t index) {
  return call.place ? call.program.picture.children(*call.place)[index] : 0;
}

uint32_t role_number(const Call& call) {
  return call.place ? ROLES[size_t(call.node()->role)].number : APPLICATION_ROLE;
}

std::string name_of(const Call& call) {
  return sendable(call.place ? call.node()->name : call.program.name);
}

std::string description_of(const Call& call) {
  // A slider's description is its value as text, which readers would say in addition to the number.
  return call.place && !call.node()->range ? sendable(call.node()->description) : std::string();
}

// There are three cases: the program's parent is the desktop, which has its own address; the
// parent of node 0 is the program, written as no place; other nodes have their parent in the tree.
// Node 0 is recognized by its place, because its `parent` field can't express the program.
int append_parent(const Call& call, sd_bus_message* reply) {
  const Reference& desktop = call.program.desktop;
  if (!call.place) return sd_bus_message_append(reply, "(so)", desktop.program.c_str(), desktop.path.c_str());
  return append_reference(reply, call.program, *call.place == 0 ? std::nullopt : std::optional(call.node()->parent));
}

int append_states(const Call& call, sd_bus_message* reply) {
  const uint64_t states =
      call.place ? states_of(call.program.picture.tree(), *call.place) : state("enabled") | state("sensitive");
  // The mask goes out as two 32-bit words, the low one first. "focused" (12) is in the first word,
  // "selectable-text" (38) is bit 6 of the second.
  return sd_bus_message_append(reply, "au", 2, uint32_t(states), uint32_t(states >> 32));
}

// --- org.a11y.atspi.Accessible ---

int get_child(const Call& call) {
  int32_t index = 0;
  // An unreadable, negative or too large index ends here, so `child_at` gets valid ones only. The
  // sign is tested before the cast to size_t.
  if (sd_bus_message_read(call.message, "i", &index) < 0 || index < 0 || size_t(index) >= count_children(call))
    return -EINVAL;
  const Message reply = reply_to(call.message);
  append_reference(reply.get(), call.program, child_at(call, size_t(index)));
  return send(reply);
}

int get_children(const Call& call) {
  const Message reply = reply_to(call.message);
  sd_bus_message_open_container(reply.get(), 'a', "(so)");
  for (size_t i = 0; i < count_children(call); ++i) append_reference(reply.get(), call.program, child_at(call, i));
  sd_bus_message_close_container(reply.get());
  return send(reply);
}

int get_index(const Call& call) {
  return sd_bus_reply_method_return(call.message, "i",
                                    call.place ? call.program.picture.index_in_parent(*call.place) : -1);
}

// When a dialog opens, readers say all its texts, except those that belong to something in it.
int get_relations(const Call& call) {
  constexpr uint32_t MEMBER_OF = 5;
  const Picture& picture = call.program.picture;
  // Node 0 is excluded before its parent is looked up, because no node stands above it.
  const bool is_text = call.place && *call.place > 0 && call.node()->role == Role::Label;
  if (!is_text || picture.node(call.node()->parent).role != Role::Panel)
    return sd_bus_reply_method_return(call.message, "a(ua(so))", 0);
  // The ones before and after MEMBER_OF are the lengths of the arrays: one relation, with one
  // target, the panel around the label.
  return sd_bus_reply_method_return(call.message, "a(ua(so))", 1, MEMBER_OF, 1, call.program.address.c_str(),
                                    path_of(picture.node(call.node()->parent).id).c_str());
}

int get_role(const Call& call) {
  return sd_bus_reply_method_return(call.message, "u", role_number(call));
}

int get_role_name(const Call& call) {
  // Also answers GetLocalizedRoleName, so that gets the same English names.
  return sd_bus_reply_method_return(call.message, "s",
                                    call.place ? ROLES[size_t(call.node()->role)].name : "application");
}

int get_state(const Call& call) {
  const Message reply = reply_to(call.message);
  append_states(call, reply.get());
  return send(reply);
}

// The program gets an empty dictionary. For nodes, a level, place or count of 0 means that there
// is none, and the attribute is left out.
int get_attributes(const Call& call) {
  const Message reply = reply_to(call.message);
  sd_bus_message_open_container(reply.get(), 'a', "{ss}");
  const auto add = [&](const char* name, const std::string& value) {
    sd_bus_message_append(reply.get(), "{ss}", name, value.c_str());
  };
  if (call.place) {
    const Node& node = *call.node();
    // This is the text that `description_of` withholds from nodes with a range.
    if (node.range && !node.description.empty()) add("valuetext", sendable(node.description));
    if (node.level > 0) add("level", std::to_string(node.level));
    if (node.place > 0) add("posinset", std::to_string(node.place));
    if (node.of > 0) add("setsize", std::to_string(node.of));
  }
  sd_bus_message_close_container(reply.get());
  return send(reply);
}

// All objects belong to the same program, so the answer doesn't depend on which one is asked.
int get_application(const Call& call) {
  return sd_bus_reply_method_return(call.message, "(so)", call.program.address.c_str(), ROOT_PATH);
}

int get_interfaces(const Call& call) {
  const Message reply = reply_to(call.message);
  append_interfaces(reply.get(), call);
  return send(reply);
}

// --- what has a value ---

int append_name(const Call& call, sd_bus_message* reply) {
  return sd_bus_message_append(reply, "s", name_of(call).c_str());
}

int append_description(const Call& call, sd_bus_message* reply) {
  return sd_bus_message_append(reply, "s", description_of(call).c_str());
}

int append_child_count(const Call& call, sd_bus_message* reply) {
  return sd_bus_message_append(reply, "i", int(count_children(call)));
}

// The text is a template argument so that each constant gets a plain function that fits
// `Property::append`. A string literal can't be such an argument, hence the named arrays NOTHING,
// TOOLKIT and so on.
template <const char* text> int append_fixed(const Call&, sd_bus_message* reply) {
  return sd_bus_message_append(reply, "s", text);
}

int append_node_id(const Call& call, sd_bus_message* reply) {
  // The temporary string lives until the end of the whole expression, so its characters are still
  // there while they're appended.
  return sd_bus_message_append(reply, "s", call.place ? std::to_string(call.node()->id).c_str() : "");
}

int append_number(const Call& call, sd_bus_message* reply) {
  return sd_bus_message_append(reply, "i", call.program.number);
}

// Relies on `set_property` having read the two names already, so that the variant is next. The
// number is stored in the shared Program, which a const Call still lets us change.
int set_number(const Call& call) {
  return sd_bus_message_read(call.message, "v", "i", &call.program.number);
}

int get_locale(const Call& call) {
  return sd_bus_reply_method_return(call.message, "s", "");
}

// Writes one object with everything that a reader would otherwise ask for in separate calls. The
// appends must keep to the order of the signature: itself, the program, its parent, index and
// child count, interfaces, name, role, description, states.
int append_cache_item(sd_bus_message* message, Program& program, std::optional<uint32_t> place) {
  // There is no message to answer here, so the helpers called with this must not touch
  // `call.message`.
  const Call call{program, nullptr, place};
  sd_bus_message_open_container(message, 'r', "(so)(so)(so)iiassusau");
  append_reference(message, program, place);
  append_reference(message, program, {});
  append_parent(call, message);
  sd_bus_message_append(message, "ii", place ? program.picture.index_in_parent(*place) : -1, int(count_children(call)));
  append_interfaces(message, call);
  sd_bus_message_append(message, "sus", name_of(call).c_str(), role_number(call), description_of(call).c_str());
  append_states(call, message);
  return sd_bus_message_close_container(message);
}

// Lists the program first and then all nodes in the order of the tree, so a tree of 4 nodes gives
// 5 items.
int get_items(const Call& call) {
  Program& program = call.program;
  const Message reply = reply_to(call.message);
  sd_bus_message_open_container(reply.get(), 'a', "((so)(so)(so)iiassusau)");
  append_cache_item(reply.get(), program, {});
  for (uint32_t place = 0; place < program.picture.tree().nodes.size(); ++place)
    append_cache_item(reply.get(), program, place);
  sd_bus_message_close_container(reply.get());
  return send(reply);
}

constexpr Method METHODS[] = {
    {ACCESSIBLE, "GetChildAtIndex", get_child},
    {ACCESSIBLE, "GetChildren", get_children},
    {ACCESSIBLE, "GetIndexInParent", get_index},
    {ACCESSIBLE, "GetRelationSet", get_relations},
    {ACCESSIBLE, "GetRole", get_role},
    {ACCESSIBLE, "GetRoleName", get_role_name},
    {ACCESSIBLE, "GetLocalizedRoleName", get_role_name},
    {ACCESSIBLE, "GetState", get_state},
    {ACCESSIBLE, "GetAttributes", get_attributes},
    {ACCESSIBLE, "GetApplication", get_application},
    {ACCESSIBLE, "GetInterfaces", get_interfaces},
    {APPLICATION, "GetLocale", get_locale},
};

constexpr char NOTHING[] = "", TOOLKIT[] = "TalVerno", TOOLKIT_VERSION[] = "1", PROTOCOL[] = "2.1";
// A row without a setter is read-only, and `set_property` refuses it. The type must match what the
// function appends.
constexpr Property ALL_PROPERTIES[] = {
    {ACCESSIBLE, "Name", "s", append_name},
    {ACCESSIBLE, "Description", "s", append_description},
    {ACCESSIBLE, "Parent", "(so)", append_parent},
    {ACCESSIBLE, "ChildCount", "i", append_child_count},
    {ACCESSIBLE, "Locale", "s", append_fixed<NOTHING>},
    {ACCESSIBLE, "AccessibleId", "s", append_node_id},
    {ACCESSIBLE, "HelpText", "s", append_fixed<NOTHING>},
    {APPLICATION, "ToolkitName", "s", append_fixed<TOOLKIT>},
    {APPLICATION, "Version", "s", append_fixed<TOOLKIT_VERSION>},
    {APPLICATION, "ToolkitVersion", "s", append_fixed<TOOLKIT_VERSION>},
    {APPLICATION, "AtspiVersion", "s", append_fixed<PROTOCOL>},
    {APPLICATION, "Id", "i", append_number, set_number},
};

// --- finding the answer ---

template <class Entry> const Entry* find_in(std::span<const Entry> table, std::string_view interface,
                                            std::string_view name) {
  const auto found = std::ranges::find_if(
      table, [&](const Entry& entry) { return entry.interface == interface && entry.name == name; });
  return found == table.end() ? nullptr : &*found;
}

// Searches all tables. Also null if the object lacks the interface.
template <class Entry> const Entry* find(const Call& call, std::initializer_list<std::span<const Entry>> tables,
                                         std::string_view interface, std::string_view name) {
  // Tested before the tables, so a handler runs only for an object that announces its interface
  // and can rely on the conditions in `interfaces_of`.
  if (!has_interface(call, interface)) return nullptr;
  for (const auto& table : tables)
    if (const Entry* entry = find_in(table, interface, name)) return entry;
  return nullptr;
}

std::initializer_list<std::span<const Property>> property_tables() {
  // `static` also keeps the array behind the list alive. Without it, the returned list would point
  // to an array that is gone.
  static const std::initializer_list<std::span<const Property>> tables{ALL_PROPERTIES, widget_properties(),
                                                                       text_properties()};
  return tables;
}

// The container is opened with the property's type, so `append` must write exactly one value of
// that type.
int append_variant(const Call& call, const Property& property, sd_bus_message* reply) {
  sd_bus_message_open_container(reply, 'v', property.type);
  property.append(call, reply);
  return sd_bus_message_close_container(reply);
}

int get_property(const Call& call) {
  const char *interface = nullptr, *name = nullptr;
  if (sd_bus_message_read(call.message, "ss", &interface, &name) < 0) return -EINVAL;
  const Property* property = find(call, property_tables(), interface, name);
  if (!property) return -ENOENT;
  const Message reply = reply_to(call.message);
  append_variant(call, *property, reply.get());
  return send(reply);
}

// Unlike Get, this is no error for an interface that is unknown or that the object lacks: the
// reply is then an empty dictionary.
int get_all_properties(const Call& call) {
  const char* interface = nullptr;
  if (sd_bus_message_read(call.message, "s", &interface) < 0) return -EINVAL;
  const Message reply = reply_to(call.message);
  sd_bus_message_open_container(reply.get(), 'a', "{sv}");
  for (const auto& table : property_tables())
    for (const Property& property : table) {
      if (std::string_view(property.interface) != interface || !has_interface(call, interface)) continue;
      sd_bus_message_open_container(reply.get(), 'e', "sv");
      sd_bus_message_append(reply.get(), "s", property.name);
      append_variant(call, property, reply.get());
      sd_bus_message_close_container(reply.get());
    }
  sd_bus_message_close_container(reply.get());
  return send(reply);
}

int set_property(const Call& call) {
  const char *interface = nullptr, *name = nullptr;
  // Only the two names are read. The new value stays unread in the message for the property's
  // setter.
  if (sd_bus_message_read(call.message, "ss", &interface, &name) < 0) return -EINVAL;
  const Property* property = find(call, property_tables(), interface, name);
  if (!property) return -ENOENT;
  if (!property->set) return -EROFS;
  const int set = property->set(call);
  return set < 0 ? set : sd_bus_reply_method_return(call.message, "");
}

constexpr Method PROPERTY_METHODS[] = {
    {PROPERTIES, "Get", get_property},
    {PROPERTIES, "GetAll", get_all_properties},
    {PROPERTIES, "Set", set_property},
};

// Finds the object with that path. False: it doesn't exist, or no longer.
bool find_object(const Picture& picture, std::string_view path, std::optional<uint32_t>& place) {
  // Leaves `place` as it is, so the caller must pass an empty one for the root to mean the
  // program.
  if (path == ROOT_PATH) return true;
  if (!path.starts_with(OBJECTS)) return false;
  path.remove_prefix(std::strlen(OBJECTS));
  uint64_t id = 0;
  const auto [end, error] = std::from_chars(path.data(), path.data() + path.size(), id);
  // The whole rest of the path must be a number that fits into 64 bits. No digits, "12x" and
  // "12/3" are all refused.
  if (error != std::errc() || end != path.data() + path.size()) return false;
  // Paths contain ids, because a place is only an index into the current tree. An id that the
  // picture no longer has leaves `place` empty.
  place = picture.find(id);
  return place.has_value();
}

}

// Needs a node, so it must not be called for the program. Readers count in the text with names:
// where "<@7>" at 2 to 6 is shown as "@Dan Okafor" at 2 to 13, a request for {4, 5} becomes {2,
// 6}, so a name is never cut in the middle.
bool Call::pass_on(Request request) const {
  request.node = node()->id;
  if (node()->text) {
    const Span written = written_span(*node()->text, {request.begin, request.end});
    request.begin = written.begin;
    request.end = written.end;
  }
  return program.ask(std::move(request));
}

// Too many waiting requests make the reply false, not an error.
int Call::ask(Request request) const {
  return sd_bus_reply_method_return(message, "b", int(pass_on(std::move(request))));
}

int answer(Program& program, sd_bus_message* message) {
  const std::string_view path = sd_bus_message_get_path(message);
  const char* const sent_interface = sd_bus_message_get_interface(message);
  // A caller may leave out the interface. The pointer is then null, and a string_view can't be
  // made from that.
  const std::string_view interface = sent_interface ? sent_interface : "", name = sd_bus_message_get_member(message);
  Call call{program, message, {}};
  // The cache isn't an object of the tree, so it has to be handled before the path is looked up.
  if (path == CACHE_PATH) return interface == CACHE && name == "GetItems" ? get_items(call) : 0;
  if (!find_object(program.picture, path, call.place)) return 0;
  // `interfaces_of` doesn't list PROPERTIES, so `find` would reject it. The property handlers
  // check the interface that they are asked about instead.
  const Method* method = interface == PROPERTIES
                             ? find_in<Method>(PROPERTY_METHODS, interface, name)
                             : find<Method>(call, {METHODS, widget_methods(), text_methods()}, interface, name);
  if (!method) return 0;
  const int answered = method->answer(call);
  // Any success becomes 1, since 0 would say that the call wasn't for us.
  return answered < 0 ? answered : 1;
}

// A negative number becomes a huge unsigned one, which isn't in the table, so it gives null like
// other unknown numbers.
const char* state_name(int number) {
  const auto* found = std::ranges::find(STATES, uint32_t(number), &NumberedName::number);
  return found == std::end(STATES) ? nullptr : found->name;
}

// Builds the mask from the node alone, apart from "active", which belongs to the window at place
// 0. Each node counts as visible and showing.
uint64_t states_of(const Tree& tree, uint32_t place) {
  const Node& node = tree.nodes[place];
  uint64_t states = state("visible") | state("showing");
  const auto add = [&](bool holds, std::string_view name) {
    if (holds) states |= state(name);
  };
  const bool is_ticked = node.role == Role::CheckBox || node.role == Role::Radio || node.role == Role::Toggle ||
                         node.role == Role::CheckMenuItem || node.role == Role::RadioMenuItem;
  add(node.is_enabled, "enabled");
  add(node.is_enabled, "sensitive");
  add(node.is_focusable, "focusable");
  add(node.is_focused, "focused");
  add(is_ticked, "checkable");
  // `is_checked` counts only for roles that can be ticked. A toggle button reports it as
  // "pressed", the others as "checked".
  add(node.is_checked && is_ticked, node.role == Role::Toggle ? "pressed" : "checked");
  add(node.role == Role::Tab || node.role == Role::ListItem, "selectable");
  add(node.is_selected && !is_ticked, "selected");  // else a tick would be reported twice
  add(node.is_expanded.has_value(), "expandable");
  // `is_expanded` has three cases: without a value the node can't be expanded and gets none of
  // these states, otherwise it gets "expandable" and one of the two here.
  if (node.is_expanded) add(true, *node.is_expanded ? "expanded" : "collapsed");
  add(node.role == Role::Dialog, "modal");
  add(place == 0 && tree.is_active, "active");
  // The states below describe a text, so nodes without one are done.
  if (!node.text) return states;
  add(node.is_enabled, "editable");
  add(true, node.text->is_multiline ? "multi-line" : "single-line");
  add(true, "selectable-text");
  return states;
}

// No place stands for the program, which has the root path.
int append_reference(sd_bus_message* message, const Program& program, std::optional<uint32_t> place) {
  const std::string path = place ? path_of(program.picture.node(*place).id) : ROOT_PATH;
  return sd_bus_message_append(message, "(so)", program.address.c_str(), path.c_str());
}

}
