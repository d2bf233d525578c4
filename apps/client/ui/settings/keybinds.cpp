/*
 * Turns a shortcut into one line to be spoken: the translated action, a colon, then its
 * combinations, split at "|" and joined by commas.
 */
#include "ui/settings/keybinds.h"

#include <fmt/format.h>

#include "base/text/characters.h"
#include "base/text/strings.h"
#include "text/i18n.h"

namespace ui::settings {

std::string spoken_keybind(const Keybind& bind) {
  std::string said = fmt::format("{}:", i18n::translate(bind.action));
  std::string_view separator = " ";
  for (const std::string_view keys : text::split(bind.keys, '|')) {
    said.append(separator).append(text::trim(keys));
    separator = ", ";
  }
  return said;
}

}
