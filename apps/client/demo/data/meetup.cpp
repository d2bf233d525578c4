#include "demo/data/meetup.h"

#include "demo/data/media.h"
#include "demo/data/people.h"
#include "discord/model/message_type.h"
#include "discord/model/type_numbers.h"

namespace demo::meetup {
namespace {

using json::list, json::object, json::Value;
namespace message_type = discord::model::message_type;

Value reference_to(const Value& message) {
  return object(
      {{"message_id", message["id"]}, {"channel_id", message["channel_id"]}, {"guild_id", message["guild_id"]}});
}

Value emoji(std::string_view name) {
  return object({{"name", name}});
}

Value file(std::string_view id, std::string_view name, std::string_view type, std::string_view url, size_t size) {
  return object({{"id", id}, {"filename", name}, {"content_type", type}, {"url", url}, {"size", size}});
}

Value picture(std::string_view url, int width, int height) {
  return object({{"media", object({{"url", url}, {"width", width}, {"height", height}})}});
}

Value group(uint8_t type, Value components) {
  return object({{"type", type}, {"components", std::move(components)}});
}

Value words(std::string_view text) {
  return object({{"type", component_type::TEXT_DISPLAY}, {"content", text}});
}

Value button(uint8_t style, std::string_view label) {
  return object({{"type", component_type::BUTTON}, {"style", style}, {"label", label}, {"custom_id", label}});
}

Value option(std::string_view sign, std::string_view label, std::string_view description) {
  return object({{"emoji", emoji(sign)}, {"label", label}, {"value", label}, {"description", description}});
}

Value invitation() {
  Value thumbnail = picture(media::avatar(2), 256, 256);
  thumbnail.set("type", component_type::THUMBNAIL);
  Value section = group(
      component_type::SECTION,
      list({words("### Meetup at the tide pools"), words("Saturday from noon. Bring boots and something to share.")}));
  section.set("accessory", std::move(thumbnail));
  return section;
}

Value ways_there() {
  return object({{"type", component_type::STRING_SELECT},
                 {"custom_id", "way"},
                 {"placeholder", "How do you get there?"},
                 {"options", list({option("🚲", "By bike", "Twenty minutes along the shore"),
                                   option("🚌", "By bus", "Line 8, to the last stop"),
                                   option("🐙", "Swimming", "For those with eight arms")})}});
}

Value answers_to_invitation() {
  Value full = button(button_style::SECONDARY, "Car pool is full");
  full.set("disabled", true);
  Value map = button(button_style::LINK, "Map");
  map.remove("custom_id");
  map.set("url", "https://example.com/tide-pools");
  return list({button(button_style::SUCCESS, "Count me in"), button(button_style::DANGER, "Can't make it"), full, map});
}

}

void join(Value& message, const Value&) {
  message.set("type", message_type::JOINED);
}

void boost(Value& message, const Value&) {
  message.set("type", message_type::BOOSTED);
}

void pin_previous(Value& message, const Value& previous) {
  message.set("type", message_type::PIN);
  message.set("message_reference", reference_to(previous));
}

void answer_previous(Value& message, const Value& previous) {
  message.set("type", message_type::REPLY);
  message.set("message_reference", reference_to(previous));
  message.set("referenced_message", previous);
}

void add_files(Value& message, const Value&) {
  message.set("attachments",
              list({file("903", "schedule.pdf", "application/pdf", "https://example.com/schedule.pdf", 48'213),
                    file("904", "jingle.m4a", "audio/mp4", media::VIDEO, media::file_at(media::VIDEO).size())}));
}

void add_poll(Value& message, const Value&) {
  constexpr int64_t DAY_MS = 86'400'000;
  constexpr struct {
    std::string_view sign, text;
    int votes;
  } ANSWERS[] = {{"🍕", "Pizza", 5}, {"🌮", "Tacos", 3}, {"🥗", "Seaweed salad", 1}};
  Value answers = list(), counts = list();
  for (const auto& [sign, text, votes] : ANSWERS) {
    const size_t id = answers.items().size() + 1;
    answers.push(object({{"answer_id", id}, {"poll_media", object({{"text", text}, {"emoji", emoji(sign)}})}}));
    counts.push(object({{"id", id}, {"count", votes}}));
  }
  message.set("poll", object({{"question", object({{"text", "What shall we eat?"}})},
                              {"answers", answers},
                              {"expiry", format::timestamp_of(now_ms() + DAY_MS)},
                              {"results", object({{"answer_counts", counts}})}}));
}

void add_sign_up(Value& message, const Value&) {
  const Value pictures =
      list({picture(media::PICTURE, 1200, 800), picture(media::PREVIEW, 1280, 720), picture(media::POSTER, 960, 540)});
  Value card = group(component_type::CONTAINER,
                     list({invitation(), object({{"type", component_type::MEDIA_GALLERY}, {"items", pictures}}),
                           object({{"type", component_type::SEPARATOR}, {"divider", true}}),
                           group(component_type::ACTION_ROW, list({ways_there()})),
                           group(component_type::ACTION_ROW, answers_to_invitation())}));
  card.set("accent_color", 0x3FB68B);
  message.set("components", list({card}));
}

}
