#pragma once

#include <cstdint>
#include <string>
#include <string_view>
#include <type_traits>
#include <utility>

#include <fmt/core.h>

namespace base {

// What the formatter can't write, such as an id, is written by its to_string.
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
// A struct, because <cmath> has a function of this name: a type may share that, but a namespace may not.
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

  // "info,talverno::voice=trace": levels by the start of a target. The environment's TALVERNO_LOG overrides this and
  // set_max_level.
  static void set_filter(std::string_view);
  static void set_max_level(Level);  // for all targets

  // From now on records are also written to that file. False: it can't be created.
  static bool open_file(const std::string& path);
  static const std::string& file();  // empty: none

 private:
  // The formatter keeps references to its arguments, so they must be variables, not temporary values.
  template <class... Shown>
  static void show(Level level, std::string_view target, fmt::string_view form, const Shown&... shown) {
    write(level, target, form, fmt::make_format_args(shown...));
  }
  static void write(Level, std::string_view target, fmt::string_view form, fmt::format_args);
};
