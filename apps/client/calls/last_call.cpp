#include "calls/last_call.h"

#include "app/account/session.h"
#include "base/files.h"
#include "base/json/record.h"
#include "store/channels.h"

namespace voice_call {
namespace {

struct LastCall {
  uint64_t user = 0, channel = 0;
  std::string server{};  // older versions noted none
  bool operator==(const LastCall&) const = default;
};

constexpr json::Fields last_call_fields{json::field<&LastCall::user>("user"),
                                        json::field<&LastCall::channel>("channel"),
                                        json::field<&LastCall::server>("server")};

struct Kept {
  std::filesystem::path file;
  std::optional<LastCall> offer, written;
  const char* why = "You were in a voice channel last time you left TalVerno.";
  static constexpr auto lives = base::Lives::Program;
};

std::optional<LastCall> read_last_call(const std::filesystem::path& file) {
  const std::string text = files::read(file).value_or("");
  json::Reader reader(text);
  LastCall last;
  const bool is_whole = last_call_fields.read(reader, last, "LastCall") && reader.finish() && last.user && last.channel;
  return is_whole ? std::optional(last) : std::nullopt;
}

// A failure costs only the offer at the next start.
void store_last_call(const std::filesystem::path& file, const std::optional<LastCall>& last) {
  if (!last) return void(files::remove_tree(file));
  json::Writer writer;
  last_call_fields.write(writer, *last);
  files::replace(file, writer.take());
}

}

void load_last_call(App& app, const std::filesystem::path& file) {
  const auto last = read_last_call(file);
  app.state<Kept>() = {.file = file, .offer = last, .written = last};
}

void keep_last_call(App& app, toolkit::Context&) {
  auto& kept = app.state<Kept>();
  const VoiceCall* call = current(app);
  const auto& me = app.store()->me;
  const auto now = call && me
                       ? std::optional(LastCall{me->id.value, call->channel.value, app.state<app::Session>().server})
                       : std::nullopt;
  if (now) kept.offer.reset();
  if (std::exchange(kept.written, now) != now && !kept.file.empty()) store_last_call(kept.file, now);
}

std::optional<LastCallOffer> last_call_offer(App& app) {
  const auto& [file, offer, written, why] = app.state<Kept>();
  const auto& me = app.store()->me;
  const auto& session = app.state<app::Session>();
  if (!offer || !me || me->id.value != offer->user || !session.wanted || current(app)) return {};
  if (!offer->server.empty() && offer->server != session.server) return {};
  const Snowflake channel{offer->channel};
  return store::channel(app.store(), channel) ? std::optional(LastCallOffer{channel, why}) : std::nullopt;
}

void offer_call_before_sleep(App& app) {
  auto& kept = app.state<Kept>();
  kept.offer = kept.written;
  kept.why = "You were in a voice channel before this computer slept.";
}

void dismiss_last_call(App& app) {
  app.state<Kept>().offer.reset();
}

}
