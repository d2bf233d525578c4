#include "ui/channel_settings/voice_fields.h"

#include <algorithm>
#include <numeric>

#include "app/pages.h"
#include "store/guilds.h"
#include "text/format/service_labels.h"
#include "ui/widgets/label.h"
#include "ui/widgets/load_placeholder.h"
#include "ui/widgets/setting_rows.h"

namespace ui::channel_settings {
namespace {

constexpr uint32_t LOWEST_KBPS = 8, STAGE_KBPS = 64, KBPS_BY_BOOST_LEVEL[] = {96, 128, 256, 384};
constexpr uint32_t MOST_USERS = 99;

uint32_t highest_kbps(const store::Store& store, const Channel& channel) {
  if (channel.type == ChannelType::Stage) return STAGE_KBPS;
  const Guild* guild = store::guild(store, *channel.guild_id);
  return KBPS_BY_BOOST_LEVEL[guild ? format::boost_level(*guild) : 0];
}

// A field that takes any whole number of a range. True: it was moved.
bool slider_field(Ui& ui, const Caption& title, uint32_t& value, uint32_t least, uint32_t most,
                  FunctionRef<std::string(uint32_t)> text) {
  std::vector<uint32_t> stops(most - least + 1);
  std::iota(stops.begin(), stops.end(), least);
  begin_field(ui, title);
  return stepped_slider(ui, title, value, stops, text);
}

void draw_bitrate(Ui& ui, uint32_t& bitrate, uint32_t highest) {
  uint32_t kbps = std::clamp(bitrate / 1000, LOWEST_KBPS, highest);
  const auto text = [](uint32_t stop) { return std::to_string(stop) + "kbps"; };
  if (slider_field(ui, "BITRATE", kbps, LOWEST_KBPS, highest, text)) bitrate = kbps * 1000;
  ui.space(8);
  description(ui,
              "Higher bitrates sound better but use more bandwidth for everyone in the channel. Boosting the server "
              "raises the limit.");
}

std::string users_text(uint32_t limit) {
  return limit == 0 ? "∞" : i18n::translate_format("{n} users", {{"n", limit}});
}

void draw_user_limit(Ui& ui, uint32_t& limit) {
  slider_field(ui, "USER LIMIT", limit, 0, MOST_USERS, [](uint32_t stop) { return users_text(stop); });
  ui.space(8);
  description(ui, "Limits the number of users that can connect to this voice channel. Users with the Move Members "
                  "permission ignore this limit and can move other users into the channel.");
}

void draw_region(App& app, Ui& ui, std::string& region) {
  std::vector<Choice<std::string>> choices{{"", "Automatic"}};
  if (const auto regions = app::load(app, routes::voice_regions()))
    for (const routes::VoiceRegion& each : *regions)
      if (!each.deprecated) choices.push_back({each.id, each.name});
  select_box<std::string>(ui, Id::of("rtc_region"), region, choices, {.placeholder = region});
  ui.space(8);
  description(ui,
              "Anyone in this channel will attempt to connect to the region you set, regardless of where they live. "
              "Regions affect voice and video quality. Leave it on Automatic and Discord will figure out what works "
              "best.");
}

}

void draw_voice_fields(App& app, Ui& ui, const Channel& channel, ChannelEdit& edit,
                       const app::Loaded<json::Value>& whole_channel) {
  separator(ui);
  toggle_row(ui, "Age-Restricted Channel", edit.nsfw,
             "Users will need to confirm they are of over legal age to view the content in this channel. "
             "Age-restricted channels are exempt from the explicit content filter.");
  draw_bitrate(ui, edit.bitrate, highest_kbps(app.store(), channel));
  if (channel.type == ChannelType::Voice) draw_user_limit(ui, edit.user_limit);
  begin_field(ui, "REGION OVERRIDE");
  if (!not_loaded(ui, whole_channel)) draw_region(app, ui, edit.rtc_region);
}

}
