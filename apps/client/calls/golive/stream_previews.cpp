#include "calls/golive/stream_previews.h"

#include <algorithm>
#include <chrono>
#include <map>

#include "app/people/activity_sentence.h"
#include "app/people/applications.h"
#include "app/requests.h"
#include "discord/routes/calls.h"
#include "store/presences.h"

namespace golive {
namespace {

using namespace std::chrono_literals;
using app::App, discord::model::Activity, discord::model::ActivityType;

struct Previews {
  struct Preview {
    std::string address;
    std::chrono::steady_clock::time_point good_until;
  };
  std::map<std::string, Preview> by_key;
};

std::optional<std::string> unless_empty(std::string text) {
  return text.empty() ? std::nullopt : std::optional(std::move(text));
}

std::string picture_of(App& app, const Activity& activity) {
  const std::string asset = activity.assets ? activity_asset_url(activity, activity.assets->large_image) : "";
  if (!asset.empty() || !activity.application_id) return asset;
  const app::AppInfo* game = app::find_application(app, *activity.application_id);
  return game ? application_icon_url(*game) : "";
}

}

std::optional<std::string> stream_preview_url(App& app, const std::string& stream_key) {
  auto& preview = app.state<Previews>().by_key[stream_key];
  if (const auto now = std::chrono::steady_clock::now(); now >= preview.good_until) {
    preview.good_until = now + 60s;
    const int64_t version = std::chrono::system_clock::now().time_since_epoch() / 1ms;
    app::request(app, discord::routes::stream_preview(stream_key, version),
                 [stream_key](App& app, const discord::http::ApiResult<json::Value>& answer) {
                   app.state<Previews>().by_key[stream_key].address = answer ? (*answer)["url"].text() : "";
                 });
  }
  return unless_empty(preview.address);
}

std::optional<ActivityLine> activity_line(App& app, discord::model::Snowflake user) {
  for (const Activity& activity : store::activities(app.store(), user)) {
    if (activity.type == ActivityType::Custom) continue;
    return ActivityLine{.name = activity.name,
                        .sentence = app::activity_sentence(activity),
                        .picture = unless_empty(picture_of(app, activity)),
                        .start = activity.timestamps ? activity.timestamps->start : std::nullopt};
  }
  return {};
}

}
