/*
 * Offers "Translate" for messages whose text isn't blank and answers it with a Google Translate
 * link. Nothing is requested here: the text and the target language travel in the address. Both
 * hooks ask has_text, so the action accepts the same messages for which the entry is offered.
 */
#include <fmt/format.h>

#include "base/text/characters.h"
#include "base/text/encodings.h"
#include "base/text/shorten.h"
#include "discord/model/message.h"
#include "plindor/plugins/catalogue.h"

namespace plindor::plugins {
namespace {

constexpr SettingDef SETTINGS[] = {
    {"target", "Translate into", "A language code, like en, fr, es, de, ar or ja.", SettingDef::Text{"en"}},
};
constexpr MessageMenuItem ITEM{"Translate", "translate"};

bool has_text(const Message& message) {
  return !text::trim(message.content).empty();
}

// Only valid codes are accepted, since the code is put into the address as it is.
std::string language(const PluginSettings& settings) {
  const std::string code = text::lower(text::trim(settings.get_text("target")));
  // Allows up to eight letters and hyphens: " pt-BR " has become "pt-br" and passes, while "en&x"
  // contains a foreign sign and gives way to "en".
  const bool is_code = code.size() <= 8 && code.find_first_not_of("abcdefghijklmnopqrstuvwxyz-") == code.npos;
  return !code.empty() && is_code ? code : "en";
}

std::vector<MessageMenuItem> menu_items(const PluginContext&, const Message& message) {
  if (!has_text(message)) return {};
  return {ITEM};
}

MenuActionResult translate(const PluginContext& context, std::string_view action, Message& message) {
  constexpr size_t MOST_CHARACTERS = 4000;
  // An action other than this plug-in's own yields an empty result.
  if (action != ITEM.action || !has_text(message)) return {};
  // The text is shortened before it is encoded, so the cut can't fall inside a percent escape.
  return {.link = fmt::format("https://translate.google.com/?sl=auto&tl={}&op=translate&text={}",
                              language(context.settings),
                              text::form_encode(text::first_characters(message.content, MOST_CHARACTERS)))};
}

}

constinit const Plugin TRANSLATE{
    .info = {"Translate", "Adds \"Translate\" to the menu of messages with text: it opens the text in Google "
                          "Translate, in your language."},
    .settings = SETTINGS,
    .message_menu_items = menu_items,
    .message_menu_action = translate,
};

}
