#pragma once

#include <chrono>
#include <functional>
#include <optional>
#include <span>
#include <string>
#include <vector>

#include "platform/screen_reader/bus.h"
#include "platform/screen_reader/picture.h"
#include "platform/screen_reader/requests.h"

// The accessible objects: one for each node, and one for the program above them. Private to this folder.
namespace screen_reader {

using std::chrono::steady_clock;

struct Reference {
  std::string program, path;  // its name on the bus
};

// Everything that the answers are made from.
struct Program {
  std::string name;
  std::string address;  // on the bus
  Reference desktop;    // the object that contains all programs
  Picture picture;
  int32_t number = 0;                // set by the registry, never read
  std::function<bool(Request)> ask;  // false: too many requests wait already

  struct Gone {
    uint64_t id;
    steady_clock::time_point since;
  };
  std::vector<Gone> gone{};  // nodes that have disappeared, but aren't reported as defunct yet
};

// What the coordinates in a question are relative to.
enum CoordinateType : uint32_t { ON_SCREEN, IN_WINDOW, IN_PARENT };

// A question to an object. The functions that answer it return 1, or a negative error, which is sent to the caller.
struct Call {
  Program& program;
  sd_bus_message* message;
  std::optional<uint32_t> place;  // in the tree; none: the program itself

  const Node* node() const { return place ? &program.picture.node(*place) : nullptr; }
  // Asks the window for something. Adds the node's id, and converts places to those of the written text.
  bool pass_on(Request) const;
  int ask(Request) const;  // also answers the call with whether it will be done
};

struct Method {
  const char *interface, *name;
  int (*answer)(const Call&);
};

struct Property {
  const char *interface, *name, *type;
  int (*append)(const Call&, sd_bus_message* reply);
  int (*set)(const Call&) = nullptr;  // the variant comes next in the message
};

// Those of the interfaces Component, Action and Value.
std::span<const Method> widget_methods();
std::span<const Property> widget_properties();
// Those of the interfaces Text and EditableText.
std::span<const Method> text_methods();
std::span<const Property> text_properties();

// The single handler of all calls. 0: the call isn't for one of these objects.
int answer(Program&, sd_bus_message* call);

uint64_t states_of(const Tree&, uint32_t place);
const char* state_name(int number);
int append_reference(sd_bus_message*, const Program&, std::optional<uint32_t> place);

}
