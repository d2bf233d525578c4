#include "ui/server_events/event_form.h"

#include <algorithm>
#include <tuple>

#include "base/text/characters.h"
#include "store/channels.h"
#include "store/permissions.h"
#include "text/format/local_time.h"

namespace ui::server_events {
namespace {

WallTime full_hour_of(int64_t unix_ms) {
  return WallTime::of(floor<std::chrono::hours>(format::to_local(unix_ms).value_or(std::chrono::local_seconds{})));
}

const char* validate_place(const EventForm& form) {
  if (is_in_channel(form.place)) return form.channel ? nullptr : "Pick a channel for the event.";
  return text::trim(form.location).empty() ? "Enter where the event is." : nullptr;
}

const char* validate_info(const EventForm& form, int64_t now_ms) {
  if (text::trim(form.topic).empty()) return "Give your event a topic.";
  const auto start = form.start.unix_ms(), end = form.end.unix_ms();
  if (!start || *start <= now_ms) return "Pick a start time in the future.";
  if (!is_in_channel(form.place) && (!end || *end <= *start)) return "The end has to be after the start.";
  return nullptr;
}

std::string timestamp_of(const WallTime& time) {
  return time.unix_ms().transform(format::timestamp_of).value_or("");
}

}

bool can_create_events(const store::Store& store, Snowflake guild) {
  return store::can_create(store, guild, CREATE_EVENTS);
}

std::vector<const Channel*> event_channel_choices(const store::Store& store, Snowflake guild) {
  std::vector<const Channel*> choices;
  const auto ids = store->guild_channels.find(guild);
  if (ids == store->guild_channels.end()) return choices;
  for (const Snowflake id : ids->second) {
    const Channel* channel = store::channel(store, id);
    if (channel && is_voice(channel->type) && store::allows(store, id, VIEW_CHANNEL)) choices.push_back(channel);
  }
  std::ranges::sort(choices, {}, [](const Channel* channel) { return std::tuple(channel->position, channel->id); });
  return choices;
}

bool can_host(const Channel& channel, EventPlace place) {
  return is_in_channel(place) && channel.type == (place == EventPlace::Stage ? ChannelType::Stage : ChannelType::Voice);
}

std::optional<Snowflake> first_channel_for(EventChannels channels, EventPlace place) {
  for (const Channel* channel : channels)
    if (can_host(*channel, place)) return channel->id;
  return {};
}

EventForm new_event_form(EventChannels channels, int64_t now_ms) {
  constexpr int64_t MINUTE = 60'000;
  EventForm form;
  form.channel = first_channel_for(channels, EventPlace::Voice);
  form.place = form.channel ? EventPlace::Voice : EventPlace::Elsewhere;
  form.start = full_hour_of(now_ms + 90 * MINUTE);
  form.end = full_hour_of(now_ms + 150 * MINUTE);
  return form;
}

const char* validate_event_step(const EventForm& form, int64_t now_ms) {
  if (const char* problem = validate_place(form); problem && form.step != Step::Info) return problem;
  return form.step == Step::Location ? nullptr : validate_info(form, now_ms);
}

ScheduledEvent planned_event(const EventForm& form) {
  ScheduledEvent event;
  event.place = form.place;
  event.channel_id = form.channel;
  event.location = text::trim(form.location);
  event.name = text::trim(form.topic);
  event.description = text::trim(form.description);
  event.start_time = timestamp_of(form.start);
  event.end_time = timestamp_of(form.end);
  return event;
}

}
