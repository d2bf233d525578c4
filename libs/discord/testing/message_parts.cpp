#include "discord/testing/message_parts.h"

#include "discord/testing/call.h"

namespace discord::testing {

json::Value attachment_records(const World& world, const json::Value& uploaded) {
  json::Value records = json::list();
  for (const json::Value& sent : uploaded.items()) {
    const std::string path(sent["uploaded_filename"].text());
    const auto file = world.files.find(path);
    const std::string url = world.address + "/cdn/" + path;
    records.push(json::object({{"id", new_id()},
                               {"filename", sent["filename"]},
                               {"size", file == world.files.end() ? 0 : file->second.size()},
                               {"url", url},
                               {"proxy_url", url}}));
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
                       {"expiry", timestamp(int64_t(sent["duration"].whole().value_or(24)) * 3600)},
                       {"allow_multiselect", sent["allow_multiselect"].truth()},
                       {"layout_type", 1},
                       {"results", json::object({{"is_finalized", false}, {"answer_counts", json::list()}})}});
}

}
