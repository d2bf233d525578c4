#include <doctest/doctest.h>

#include "app/messages/outgoing_emoji.h"
#include "testing/client.h"
#include "text/emoji/emoji.h"

TEST_CASE("every name of the picker is sent as the emoji that the picker shows") {
  testing::Client client;
  for (const emoji::Category& category : emoji::categories())
    for (const emoji::Entry& entry : category.entries) {
      const std::string typed = ":" + std::string(entry.shortcode) + ":";
      if (typed.size() < 4 || typed.size() > 34 ||
          typed.find_first_not_of(":_-0123456789abcdefghijklmnopqrstuvwxyz") != typed.npos)
        continue;  // no shortcode in a message
      const std::string sent = app::replace_shortcodes(client.app.store(), discord::model::Snowflake{12}, typed, 0);
      CHECK_MESSAGE((sent.starts_with('<') || emoji::strip_vs16(sent) == emoji::strip_vs16(entry.text)), typed);
    }
}
