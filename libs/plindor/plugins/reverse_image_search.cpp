/*
 * Adds one entry to the menu of messages with a picture and answers it with a link to the chosen
 * search engine. The picture is looked up when the menu is built and again when the action runs,
 * so no state has to be kept between the two steps. ENGINES is the single table behind the
 * setting's options, the menu label and the address.
 */
#include <algorithm>
#include <array>

#include "base/text/encodings.h"
#include "discord/model/message.h"
#include "plindor/plugins/catalogue.h"

namespace plindor::plugins {
namespace {

struct SearchEngine {
  SettingDef::Option option;
  const char* menu_label;
  std::string_view address;  // the picture's is appended
};

// The first entry is both the default of the setting and the fallback of chosen_engine, so the
// order matters. Each address must end exactly where the encoded picture address follows.
constexpr SearchEngine ENGINES[] = {
    {{"google", "Google Lens"}, "Reverse Image Search (Google Lens)", "https://lens.google.com/uploadbyurl?url="},
    {{"yandex", "Yandex"}, "Reverse Image Search (Yandex)", "https://yandex.com/images/search?rpt=imageview&url="},
    {{"tineye", "TinEye"}, "Reverse Image Search (TinEye)", "https://tineye.com/search?url="},
    {{"bing", "Bing"},
     "Reverse Image Search (Bing)",
     "https://www.bing.com/images/search?view=detailv2&iss=sbi&form=SBIVSP&sbisrc=UrlPaste&q=imgurl:"},
    {{"saucenao", "SauceNAO"}, "Reverse Image Search (SauceNAO)", "https://saucenao.com/search.php?url="},
    {{"iqdb", "IQDB"}, "Reverse Image Search (IQDB)", "https://iqdb.org/?url="},
};

// Derived from ENGINES so that the two can't drift apart. It needs a name of its own because
// Select keeps only a span over it.
constexpr auto OPTIONS = [] {
  std::array<SettingDef::Option, std::size(ENGINES)> options;
  std::ranges::transform(ENGINES, options.begin(), &SearchEngine::option);
  return options;
}();
constexpr SettingDef SETTINGS[] = {
    {"engine", "Search engine", "Where the picture is searched.", SettingDef::Select{OPTIONS}},
};
constexpr std::string_view ACTION = "search";

// A stored key that is no longer in the table, or was mistyped by hand, selects the first engine.
const SearchEngine& chosen_engine(const PluginSettings& settings) {
  const std::string key = settings.get_text("engine");
  for (const SearchEngine& engine : ENGINES)
    if (engine.option.value == key) return engine;
  return ENGINES[0];
}

// Attachments go before embeds, and an embed's image before its thumbnail. The result is empty if
// there is no picture.
std::string_view first_picture(const Message& message) {
  for (const auto& attachment : message.attachments)
    if (is_image(attachment)) return attachment.url;
  for (const auto& embed : message.embeds)
    if (const auto& picture = embed.image ? embed.image : embed.thumbnail) return picture->url;
  return {};
}

bool can_search(const Message& message) {
  // An empty result of first_picture fails this test too, so callers need no check of their own.
  return first_picture(message).starts_with("https://");
}

std::vector<MessageMenuItem> menu_items(const PluginContext& context, const Message& message) {
  if (!can_search(message)) return {};
  return {{chosen_engine(context.settings).menu_label, ACTION}};
}

MenuActionResult search(const PluginContext& context, std::string_view action, Message& message) {
  if (action != ACTION || !can_search(message)) return {};
  // Encoding keeps a "?" or "&" inside the picture's address from being read as part of the search
  // address.
  return {.link = std::string(chosen_engine(context.settings).address) + text::form_encode(first_picture(message))};
}

}

constinit const Plugin REVERSE_IMAGE_SEARCH{
    .info = {"ReverseImageSearch", "Adds \"Reverse Image Search\" to the menu of messages with a picture: it opens the "
                                   "picture in Google Lens, Yandex, TinEye and others."},
    .settings = SETTINGS,
    .message_menu_items = menu_items,
    .message_menu_action = search,
};

}
