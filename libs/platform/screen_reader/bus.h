#pragma once

#include <memory>
#include <string>
#include <string_view>

#include <systemd/sd-bus.h>

// libsystemd's bus functions, with which a single handler can serve every path. Private to this folder.
namespace screen_reader {

struct Unref {
  void operator()(sd_bus* bus) const { sd_bus_close_unref(bus); }
  void operator()(sd_bus_message* message) const { sd_bus_message_unref(message); }
  void operator()(sd_bus_slot* slot) const { sd_bus_slot_unref(slot); }
};
using Bus = std::unique_ptr<sd_bus, Unref>;
using Message = std::unique_ptr<sd_bus_message, Unref>;
using Slot = std::unique_ptr<sd_bus_slot, Unref>;

inline constexpr char A11Y_BUS[] = "org.a11y.Bus", A11Y_PATH[] = "/org/a11y/bus";
inline constexpr char ROOT_PATH[] = "/org/a11y/atspi/accessible/root", NULL_PATH[] = "/org/a11y/atspi/null";
inline constexpr char CACHE_PATH[] = "/org/a11y/atspi/cache", OBJECTS[] = "/org/a11y/atspi/accessible/";
inline constexpr char REGISTRY[] = "org.a11y.atspi.Registry";
inline constexpr char PROPERTIES[] = "org.freedesktop.DBus.Properties";

inline constexpr char ACCESSIBLE[] = "org.a11y.atspi.Accessible", APPLICATION[] = "org.a11y.atspi.Application";
inline constexpr char COMPONENT[] = "org.a11y.atspi.Component", ACTION[] = "org.a11y.atspi.Action";
inline constexpr char TEXT[] = "org.a11y.atspi.Text", EDITABLE_TEXT[] = "org.a11y.atspi.EditableText";
inline constexpr char VALUE[] = "org.a11y.atspi.Value", CACHE[] = "org.a11y.atspi.Cache";

// The path of a widget's object.
std::string path_of(uint64_t node);

// The text as the bus accepts it: UTF-8 without zero bytes.
std::string sendable(std::string_view);

// An answer to which values are then appended.
Message reply_to(sd_bus_message* call);
int send(const Message&);  // 1, or a negative error

// Waits for the answer, but never starts the service. Null: none came.
Message ask(sd_bus* bus, const char* service, const char* path, const char* interface, const char* member,
            const char* types, auto... values) {
  constexpr uint64_t PATIENCE = 5'000'000;  // microseconds
  sd_bus_message *call = nullptr, *reply = nullptr;
  if (sd_bus_message_new_method_call(bus, &call, service, path, interface, member) < 0) return {};
  const Message owned(call);
  sd_bus_message_append(call, types, values...);
  sd_bus_message_set_auto_start(call, false);
  sd_bus_call(bus, call, PATIENCE, nullptr, &reply);
  return Message(reply);
}

}
