#pragma once

#include <cstdint>
#include <string>
#include <string_view>
#include <type_traits>
#include <utility>

#include <fmt/core.h>

namespace base {

// What the formatter doesn't know, an id for one, is shown by its to_string.
template <class T> decltype(auto) logged(const T& thing) {
  if constexpr (requires { to_string(thing); })
    return to_string(thing);
  else
    return (thing);
}
template <class... T>
using LogForm = fmt::format_string<const std::remove_cvref_t<decltype(logged(std::declval<const T&>()))>&...>;

}

// log::info("talverno::app", "nav: opened {}", channel). No tokens, no message texts.
// A struct because <cmath> owns the name: beside its function there may be a type, but no namespace.
struct log {
  enum class Level : uint8_t { Off, Error, Warn, Info, Debug, Trace };

  template <class... T> static void error(std::string_view target, base::LogForm<T...> form, const T&... things) {
    show(Level::Error, target, form, base::logged(things)...);
  }
  template <class... T> static void warn(std::string_view target, base::LogForm<T...> form, const T&... things) {
    show(Level::Warn, target, form, base::logged(things)...);
  }
  template <class... T> static void info(std::string_view target, base::LogForm<T...> form, const T&... things) {
    show(Level::Info, target, form, base::logged(things)...);
  }
  template <class... T> static void debug(std::string_view target, base::LogForm<T...> form, const T&... things) {
    show(Level::Debug, target, form, base::logged(things)...);
  }
  template <class... T> static void trace(std::string_view target, base::LogForm<T...> form, const T&... things) {
    show(Level::Trace, target, form, base::logged(things)...);
  }

  static bool enabled(Level, std::string_view target);

  // "info,talverno::voice=trace": levels by the start of a target. TALVERNO_LOG in the environment wins over both of
  // these.
  static void set_filter(std::string_view);
  static void set_most(Level);  // for all targets

  // From now on records go there too. False: the file can't be made.
  static bool open_file(const std::string& path);
  static const std::string& file();  // empty: none

 private:
  // The formatter refers to what it is given, so that must have a name.
  template <class... Shown>
  static void show(Level level, std::string_view target, fmt::string_view form, const Shown&... shown) {
    write(level, target, form, fmt::make_format_args(shown...));
  }
  static void write(Level, std::string_view target, fmt::string_view form, fmt::format_args);
};
