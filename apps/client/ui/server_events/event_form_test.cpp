#include <ctime>

#include <doctest/doctest.h>

#include "base/json/parse.h"
#include "base/json/reader.h"
#include "discord/routes/scheduled_events.h"
#include "store/store.h"
#include "text/format/local_time.h"
#include "ui/server_events/event_card.h"
#include "ui/server_events/event_form.h"

namespace ui::server_events {
namespace {

using namespace std::chrono;

// In 2026, clocks there go forward from 2:00 to 3:00 on 29 March, and back from 3:00 to 2:00 on 25 October.
struct CentralEurope {
  CentralEurope() {
    setenv("TZ", "CET-1CEST,M3.5.0,M10.5.0/3", 1);
    tzset();
  }
  ~CentralEurope() {
    unsetenv("TZ");
    tzset();
  }
};

int64_t at(std::string_view timestamp) {
  return format::unix_ms_of(timestamp).value();
}

EventForm picnic() {
  EventForm form = new_event_form({}, at("2026-03-01T10:15:00+01:00"));
  form.step = Step::Review;
  form.topic = " Picnic ";
  form.location = " The park ";
  return form;
}

TEST_CASE("events: a new form proposes a full hour that is 30 to 90 minutes away") {
  const CentralEurope zone;
  const std::pair<const char*, const char*> cases[] = {
      {"2026-03-01T10:29:00+01:00", "2026-03-01T11:00:00+01:00"},
      {"2026-03-01T10:31:00+01:00", "2026-03-01T12:00:00+01:00"},
      {"2026-03-01T22:10:00+01:00", "2026-03-01T23:00:00+01:00"},
      {"2026-03-01T23:40:00+01:00", "2026-03-02T01:00:00+01:00"},
  };
  for (const auto& [now, start] : cases) {
    const EventForm form = new_event_form({}, at(now));
    CHECK(form.start.unix_ms() == at(start));
    CHECK(form.end.unix_ms() == at(start) + 3'600'000);
  }
}

TEST_CASE("events: each step names the first thing that is missing") {
  const CentralEurope zone;
  const struct {
    void (*change)(EventForm&);
    std::string_view problem;
  } cases[] = {
      {[](EventForm&) {}, ""},
      {[](EventForm& form) { form.place = EventPlace::Stage; }, "Pick a channel for the event."},
      {[](EventForm& form) { form.location = "  "; }, "Enter where the event is."},
      {[](EventForm& form) { form.location = "", form.step = Step::Info; }, ""},
      {[](EventForm& form) { form.topic = "  "; }, "Give your event a topic."},
      {[](EventForm& form) { form.topic = "", form.step = Step::Location; }, ""},
      {[](EventForm& form) { form.start.minutes = 10 * 60 + 15; }, "Pick a start time in the future."},
      {[](EventForm& form) { form.start = {2026y / March / 29, 150}; }, "Pick a start time in the future."},
      {[](EventForm& form) { form.end = form.start; }, "The end has to be after the start."},
      {[](EventForm& form) { form.end = form.start, form.place = EventPlace::Voice, form.channel = Snowflake{5}; }, ""},
  };
  for (const auto& [change, expected] : cases) {
    EventForm form = picnic();
    change(form);
    const char* problem = validate_event_step(form, at("2026-03-01T10:15:00+01:00"));
    CHECK(std::string_view(problem ? problem : "") == expected);
  }
}

TEST_CASE("events: what is sent is trimmed, and holds only what its place needs") {
  const CentralEurope zone;
  EventForm form = picnic();
  const auto body = [&] { return *discord::routes::create_scheduled_event({1}, planned_event(form)).body; };
  form.description = " \n";
  CHECK(body() == *json::parse(R"({"name": "Picnic", "privacy_level": 2, "entity_type": 3,
    "entity_metadata": {"location": "The park"}, "scheduled_start_time": "2026-03-01T10:00:00+00:00",
    "scheduled_end_time": "2026-03-01T11:00:00+00:00"})"));

  form.place = EventPlace::Voice;
  form.channel = Snowflake{5};
  form.description = " Bring cake ";
  form.start = {2026y / October / 25, 150};  // the earlier of the two
  CHECK(body() == *json::parse(R"({"name": "Picnic", "privacy_level": 2, "entity_type": 2, "channel_id": "5",
    "description": "Bring cake", "scheduled_start_time": "2026-10-25T00:30:00+00:00"})"));
}

TEST_CASE("events: the list puts what is happening first, and bears odd records") {
  const std::string answer = R"([
    {"name": "late", "id": "+7", "image": "abc", "scheduled_start_time": "2026-05-02T10:00:00Z", "entity_type": 2,
     "channel_id": "9", "entity_metadata": null, "description": null},
    {"name": "over", "status": 3}, {"name": "cancelled", "status": 4}, 12, {"name": "no id", "id": "-7"},
    {"name": "early", "image": "abc", "status": "?", "scheduled_start_time": "2026-05-01T10:00:00Z",
     "entity_metadata": {"location": "Here"}, "user_count": -1, "description": ")" +
                             std::string(319, 'a') + R"(éé"},
    {"name": "started", "status": 2, "scheduled_start_time": "2026-06-01T10:00:00Z"},
    {"name": "due", "scheduled_start_time": "2026-03-01T10:00:00Z"},
    {"name": "undated"}])";
  json::Reader reader = json::lenient(answer);
  UpcomingEvents upcoming;
  REQUIRE(read(reader, upcoming));
  const auto rows = collect_server_events(store::Store(), upcoming, at("2026-04-01T10:00:00Z"));

  std::string order;
  for (const EventRow& row : rows) order += row.name + (row.is_happening ? "! " : " ");
  REQUIRE(order == "due! started! undated early late ");
  CHECK(rows[3].location == "Here");
  CHECK(rows[3].image.empty());
  CHECK(rows[3].description == std::string(319, 'a') + "é…");
  CHECK_FALSE(rows[3].user_count);
  CHECK(rows[4].location == "Voice channel");
  CHECK(rows[4].image.ends_with("/guild-events/7/abc.png?size=512"));
}

}
}
