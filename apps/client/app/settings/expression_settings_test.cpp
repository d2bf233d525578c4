#include <doctest/doctest.h>

#include "app/account/session.h"
#include "app/settings/expression_settings.h"
#include "backend/commands/requests.h"
#include "backend/events/requests.h"
#include "base/text/encodings.h"
#include "discord/settings_proto/fields.h"
#include "testing/client.h"

namespace app {
namespace {

using commands::HttpRequest, commands::Method;

// As the service sends it: an empty record of that version.
std::string record(uint64_t version) {
  using namespace discord::settings_proto;
  constexpr uint32_t VERSIONS = 1, DATA_VERSION = 3;
  std::string versions, message;
  append_number(versions, DATA_VERSION, version);
  append_bytes(message, VERSIONS, versions);
  return text::base64(message);
}

struct Account {
  Account() { client.app.state<Session>().demo = false; }
  HttpRequest answer(uint64_t version, bool out_of_date = false) {
    const auto asked = client.sent<HttpRequest>();
    client.forget_sent();
    client.receive(
        events::RequestDone{asked.key, json::object({{"settings", record(version)}, {"out_of_date", out_of_date}})});
    return asked;
  }

  testing::Client client;
  App& app = client.app;
};

}

TEST_CASE("a favourite GIF that meets a newer record is written once more on top of it") {
  Account account;
  refresh_expression_settings(account.app);
  refresh_expression_settings(account.app);
  CHECK(account.answer(1).method == Method::Get);
  CHECK_FALSE(account.client.has_sent<HttpRequest>());

  change_favourite_gif(account.app, {.url = "https://gifs/dance"}, true);
  CHECK(expression_settings(account.app)->favourite_gifs.size() == 1);
  CHECK((*account.answer(2, true).body)["required_data_version"].integer() == 1);
  CHECK((*account.answer(3, true).body)["required_data_version"].integer() == 2);
  CHECK(account.answer(4).method == Method::Get);
  CHECK(expression_settings(account.app)->favourite_gifs.empty());
}

TEST_CASE("emoji used before the account's record came count in it") {
  Account account;
  note_emoji_uses(account.app, {"octopus"}, EmojiUse::Reaction);
  account.answer(1);
  CHECK(expression_settings(account.app)->reactions.at("octopus").total_uses == 1);
  CHECK(expression_settings(account.app)->emoji.empty());
}

}
