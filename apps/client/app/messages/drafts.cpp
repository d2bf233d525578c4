#include "app/messages/drafts.h"

#include <unordered_map>

namespace app {
namespace {

using discord::model::Snowflake;

struct Drafts {
  std::unordered_map<Snowflake, std::string> by_channel;
};

}

std::string& draft(App& app, Snowflake channel) {
  return app.state<Drafts>().by_channel[channel];
}

void give_back_draft(App& app, Snowflake channel, std::string_view text) {
  std::string& written = draft(app, channel);
  written.insert(0, std::string(text) + (written.empty() ? "" : "\n"));
}

void forget_draft(App& app, Snowflake channel) {
  app.state<Drafts>().by_channel.erase(channel);
}

}
