#include "discord/testing/message_parts.h"

#include <fmt/format.h>

#include "discord/testing/call.h"
#include "discord/testing/hosts.h"
#include "discord/testing/media_size.h"

namespace discord::testing {

json::Value attachment_records(const World& world, const json::Value& uploaded) {
  json::Value records = json::list();
  for (const json::Value& sent : uploaded.items()) {
    const std::string path(sent["uploaded_filename"].text());
    const auto file = world.files.find(path);
    const std::string url = fmt::format("{}/{}", media_address(world), path);
    json::Value record = json::object({{"id", new_id()},
                                       {"filename", sent["filename"]},
                                       {"size", file == world.files.end() ? 0 : file->second.size()},
                                       {"url", url},
                                       {"proxy_url", url}});
    if (!sent["description"].is_null()) record.set("description", sent["description"]);
    if (const auto size = file == world.files.end() ? std::nullopt : media_size(file->second)) {
      record.set("width", size->width);
      record.set("height", size->height);
    }
    records.push(std::move(record));
  }
  return records;
}

json::Value poll_record(const json::Value& sent) {
  require_text(sent["question"], "text", 1, 300);
  json::Value answers = json::list();
  for (const json::Value& answer : sent["answers"].items()) {
    require_text(answer["poll_media"], "text", 1, 55);
    answers.push(merged(answer, json::object({{"answer_id", answers.items().size() + 1}})));
  }
  if (answers.items().empty() || answers.items().size() > 10)
    refuse_field("answers", "Must be between 1 and 10 in length.");
  return json::object({{"question", sent["question"]},
                       {"answers", std::move(answers)},
                       {"expiry", timestamp(int64_t(sent["duration"].integer().value_or(24)) * 3600)},
                       {"allow_multiselect", sent["allow_multiselect"].boolean()},
                       {"layout_type", 1},
                       {"results", json::object({{"is_finalized", false}, {"answer_counts", json::list()}})}});
}

}
