/*
 * Gives each attachment a new name just before its message is sent. rename_files finds the part of
 * the name to replace, and new_stem makes the replacement in the way that the "method" setting
 * picks. The spoiler mark and the last ending stay.
 */
#include <algorithm>
#include <chrono>
#include <random>

#include "base/text/characters.h"
#include "discord/model/outgoing_message.h"
#include "plindor/decimal.h"
#include "plindor/plugins/catalogue.h"

namespace plindor::plugins {
namespace {

// Serves both the setting and the clamp in new_stem, so the two share one range.
constexpr SettingDef::Number LENGTH{.usual = 7, .min = 1, .max = 64};
constexpr SettingDef::Option METHODS[] = {
    {"random", "Random letters"}, {"consistent", "Always the same name"}, {"timestamp", "The time"}};
constexpr SettingDef SETTINGS[] = {
    {"method", "Name", "What the files are called instead.", SettingDef::Select{METHODS}},
    {"randomisedLength", "Random name length", "How many letters a random name has.", LENGTH},
    {"consistent", "Same name", "The name every file gets with \"Always the same name\".", SettingDef::Text{"image"}},
};

std::string random_letters(size_t length) {
  constexpr std::string_view ALPHABET = "abcdefghijklmnopqrstuvwxyzABCDEFGHIJKLMNOPQRSTUVWXYZ0123456789";
  std::random_device random;
  std::string letters(length, ' ');
  for (char& letter : letters) letter = ALPHABET[random() % ALPHABET.size()];
  return letters;
}

std::string new_stem(const PluginSettings& settings) {
  const std::string method = settings.get_text("method");
  if (method == "timestamp")
    return std::to_string(std::chrono::system_clock::now().time_since_epoch() / std::chrono::milliseconds(1));
  if (method == "consistent") {
    // A name of nothing but white space counts as none; any other is used as typed, with the
    // spaces at its ends.
    const std::string name = settings.get_text("consistent");
    return text::trim(name).empty() ? "image" : name;
  }
  // Text that isn't a number counts as 0, which becomes one letter. The clamp has to precede the
  // conversion, since a double too large for size_t has no defined result.
  const double length = read_decimal(settings.get_text("randomisedLength")).value_or(0);
  return random_letters(size_t(std::clamp(length, LENGTH.min, LENGTH.max)));
}

bool rename_files(const PluginContext& context, OutgoingMessage& message) {
  constexpr std::string_view SPOILER = "SPOILER_";
  for (auto& file : message.attachments) {
    // A dot right at the start doesn't begin an ending: in "SPOILER_.rc" both are 8, so ".rc" is
    // replaced as well. In "SPOILER_me.tar.gz" the last dot is at 14, so "me.tar" is replaced and
    // ".gz" stays.
    const size_t start = file.name.starts_with(SPOILER) ? SPOILER.size() : 0, dot = file.name.rfind('.');
    const size_t end = dot != std::string::npos && dot > start ? dot : file.name.size();
    file.name.replace(start, end - start, new_stem(context.settings));
  }
  return true;
}

}

constinit const Plugin ANONYMISE_FILE_NAMES{
    .info = {"AnonymiseFileNames", "Gives the files you upload a new name, so their original names (which can say who "
                                   "or where you are) aren't shared."},
    .settings = SETTINGS,
    .before_send = rename_files,
};

}
