#include <algorithm>
#include <ranges>

#include <fmt/format.h>

#include "discord/testing/edits.h"
#include "discord/testing/reactions.h"
#include "testing/convergence/steps.h"

namespace testing::convergence {
namespace {

using discord::testing::Channel, discord::testing::post_message, discord::testing::id_of;
using json::Value;

std::string path(const Channel& channel) {
  return "/channels/" + to_string(channel.id);
}

// Any channel with messages; half the time, one that a user has open.
Channel* any_channel(Stage& stage, Dice& dice) {
  auto& channels = stage.world().channels;
  const auto open = dice.one_of(stage.actors)->open_channel();
  if (open && channels.contains(*open) && holds_text(channels.at(*open)) && dice.once_in(2)) return &channels.at(*open);
  std::vector<Channel*> all;
  for (auto& [id, channel] : channels)
    if (holds_text(channel) && !is_archived(channel)) all.push_back(&channel);
  return all.empty() ? nullptr : dice.one_of(all);
}

std::string someone_in(Stage& stage, const Channel& channel, Dice& dice) {
  std::vector<std::string> names;
  for (const auto& [id, person] : stage.world().people)
    if (stage.sees(id, channel.id)) names.push_back(person.name);
  return names.empty() ? "" : dice.one_of(names);
}

// Mostly one of the newest.
const Value* any_message(const Channel& channel, Dice& dice) {
  const size_t size = channel.messages.size();
  if (size == 0) return nullptr;
  return &channel.messages[size - 1 - dice.below(std::min<size_t>(size, dice.once_in(3) ? 140 : 8))];
}

struct Spot {
  Channel* channel = nullptr;
  const Value* message = nullptr;
  std::string who, message_id, author;
  explicit operator bool() const { return message && !who.empty(); }
};

Spot any_spot(Stage& stage, Dice& dice) {
  Spot spot{.channel = any_channel(stage, dice)};
  if (!spot.channel) return spot;
  spot.who = someone_in(stage, *spot.channel, dice);
  spot.message = any_message(*spot.channel, dice);
  if (!spot.message) return spot;
  spot.message_id = (*spot.message)["id"].text();
  const auto author = stage.world().people.find(id_of((*spot.message)["author"]["id"]));
  spot.author = author == stage.world().people.end() ? "ana" : author->second.name;  // a bot's message counts as ana's
  return spot;
}

std::string someone_writes(Stage& stage, Dice& dice) {
  Channel* const channel = any_channel(stage, dice);
  const std::string who = channel ? someone_in(stage, *channel, dice) : "";
  if (who.empty()) return "";
  const size_t count = dice.once_in(30) ? 70 : 1;
  for (size_t i = 0; i < count; ++i) {
    std::string text = stage.new_text("word");
    if (dice.once_in(4)) text += fmt::format(" <@{}>", dice.one_of(stage.actors)->id.value);
    post_message(stage.world(), *channel, stage.server.person(who), json::object({{"content", text}}));
  }
  return fmt::format("{} writes {} messages in {}", who, count, name_of(*channel));
}

std::string someone_replies_or_forwards(Stage& stage, Dice& dice) {
  constexpr int FORWARD = 1;
  const Spot spot = any_spot(stage, dice);
  if (!spot) return "";
  const bool replies = !dice.once_in(3);
  Value reference = json::object({{"message_id", spot.message_id}, {"channel_id", spot.channel->id}});
  if (!replies) reference.set("type", FORWARD);
  stage.server.ask(
      spot.who, "POST", path(*spot.channel) + "/messages",
      json::object({{"content", replies ? stage.new_text("answer") : ""}, {"message_reference", reference}}));
  return fmt::format("{} {} {} in {}", spot.who, replies ? "answers" : "forwards", spot.message_id,
                     name_of(*spot.channel));
}

std::string a_program_writes(Stage& stage, Dice& dice) {
  Channel* const channel = any_channel(stage, dice);
  if (!channel || !channel->guild) return "";
  const std::string name = stage.new_text("Hook");
  const Value author = json::object({{"id", "77"}, {"username", name}, {"avatar", nullptr}, {"bot", true}});
  post_message(stage.world(), *channel, stage.server.person("eve"),
               json::object({{"content", stage.new_text("news")}, {"webhook_id", "77"}, {"author", author}}));
  return fmt::format("{} writes in {}", name, name_of(*channel));
}

// The service adds previews after it has sent out the message, and doesn't mark that as an edit.
std::string a_link_gets_its_preview(Stage& stage, Dice& dice) {
  const Spot spot = any_spot(stage, dice);
  if (!spot) return "";
  const Value embeds = json::list({json::object({{"type", "rich"}, {"title", stage.new_text("preview")}})});
  const auto message =
      std::ranges::find(spot.channel->messages, (*spot.message)["id"], [](const Value& one) { return one["id"]; });
  message->set("embeds", embeds);
  Value told = json::object({{"id", spot.message_id}, {"channel_id", spot.channel->id}, {"embeds", embeds}});
  if (spot.channel->guild) told.set("guild_id", *spot.channel->guild);
  stage.world().tell_channel(*spot.channel, "MESSAGE_UPDATE", told);
  return fmt::format("{} in {} gets a preview", spot.message_id, name_of(*spot.channel));
}

std::string someone_edits(Stage& stage, Dice& dice) {
  const Spot spot = any_spot(stage, dice);
  if (!spot) return "";
  stage.server.ask(spot.author, "PATCH", path(*spot.channel) + "/messages/" + spot.message_id,
                   json::object({{"content", stage.new_text("changed")}}));
  return fmt::format("{} edits {} in {}", spot.author, spot.message_id, name_of(*spot.channel));
}

std::string someone_deletes(Stage& stage, Dice& dice) {
  const Spot spot = any_spot(stage, dice);
  if (!spot) return "";
  stage.server.ask(spot.author, "DELETE", path(*spot.channel) + "/messages/" + spot.message_id);
  return fmt::format("{} deletes {} in {}", spot.author, spot.message_id, name_of(*spot.channel));
}

std::string many_are_deleted(Stage& stage, Dice& dice) {
  Channel* const channel = any_channel(stage, dice);
  if (!channel || channel->messages.empty()) return "";
  const size_t all = channel->messages.size(), count = std::min<size_t>(all, 2 + dice.below(5));
  const Snowflake first = id_of(channel->messages[dice.below(all - count + 1)]["id"]);
  size_t left = count;
  const Value ids = remove_messages(
      stage.world(), *channel, [&](const Value& message) { return id_of(message["id"]) >= first && left && left--; });
  Value gone = json::object({{"ids", ids}, {"channel_id", channel->id}});
  if (channel->guild) gone.set("guild_id", *channel->guild);
  stage.world().tell_channel(*channel, "MESSAGE_DELETE_BULK", gone);
  return fmt::format("{} messages go at once in {}: {}", count, name_of(*channel), to_text(ids));
}

std::string someone_reacts(Stage& stage, Dice& dice) {
  const Spot spot = any_spot(stage, dice);
  if (!spot) return "";
  const char* emoji = dice.once_in(2) ? "🐙" : "🍞";
  const bool adds = !dice.once_in(3);
  stage.server.ask(spot.who, adds ? "PUT" : "DELETE",
                   fmt::format("{}/messages/{}/reactions/{}/@me", path(*spot.channel), spot.message_id, emoji));
  return fmt::format("{} {} {} on {} in {}", spot.who, adds ? "puts" : "takes back", emoji, spot.message_id,
                     name_of(*spot.channel));
}

// The service reports them in one dispatch.
std::string many_react_at_once(Stage& stage, Dice& dice) {
  const Spot spot = any_spot(stage, dice);
  if (!spot) return "";
  std::vector<Snowflake> people;
  for (const auto& [id, person] : stage.world().people)
    if (stage.sees(id, spot.channel->id) && dice.once_in(2)) people.push_back(id);
  const Value emoji = json::object({{"id", nullptr}, {"name", dice.once_in(2) ? "🐙" : "🧂"}});
  react_together(stage.world(), *spot.channel, discord::testing::id_of((*spot.message)["id"]), emoji, people);
  return fmt::format("{} people react with {} to {} in {}", people.size(), emoji["name"].text(), spot.message_id,
                     name_of(*spot.channel));
}

std::string ana_clears_reactions(Stage& stage, Dice& dice) {
  const Spot spot = any_spot(stage, dice);
  if (!spot || (*spot.message)["reactions"].items().empty()) return "";
  const char* which = dice.once_in(2) ? "/🐙" : "";
  stage.server.ask("ana", "DELETE",
                   fmt::format("{}/messages/{}/reactions{}", path(*spot.channel), spot.message_id, which));
  return fmt::format("ana clears the reactions{} of {} in {}", which, spot.message_id, name_of(*spot.channel));
}

std::string someone_asks_a_question(Stage& stage, Dice& dice) {
  Channel* const channel = any_channel(stage, dice);
  const std::string who = channel ? someone_in(stage, *channel, dice) : "";
  if (who.empty()) return "";
  const auto answer = [](const char* text) { return json::object({{"poll_media", json::object({{"text", text}})}}); };
  const std::string question = stage.new_text("question") + "?";
  const Value poll = json::object({{"question", json::object({{"text", question}})},
                                   {"answers", json::list({answer("Soup"), answer("Salad"), answer("Both")})},
                                   {"allow_multiselect", dice.once_in(2)}});
  stage.server.ask(who, "POST", path(*channel) + "/messages", json::object({{"content", ""}, {"poll", poll}}));
  return fmt::format("{} asks \"{}\" in {}", who, question, name_of(*channel));
}

// Chooses one answer, or takes the vote back.
std::string someone_votes(Stage& stage, Dice& dice) {
  Channel* const channel = any_channel(stage, dice);
  const std::string who = channel ? someone_in(stage, *channel, dice) : "";
  if (who.empty()) return "";
  const auto is_poll = [](const Value& message) { return message.has("poll"); };
  const auto poll = std::ranges::find_if(channel->messages | std::views::reverse, is_poll);
  if (poll == channel->messages.rend()) return "";
  Value answers = json::list();
  if (!dice.once_in(4)) answers.push(1 + dice.below(3));
  const std::string id((*poll)["id"].text());
  stage.server.ask(who, "PUT", fmt::format("{}/polls/{}/answers/@me", path(*channel), id),
                   json::object({{"answer_ids", answers}}));
  return fmt::format("{} votes for {} in {}", who, to_text(answers), id);
}

std::string ana_pins(Stage& stage, Dice& dice) {
  const Spot spot = any_spot(stage, dice);
  if (!spot) return "";
  const bool pins = !dice.once_in(3);
  stage.server.ask("ana", pins ? "PUT" : "DELETE", path(*spot.channel) + "/pins/" + spot.message_id);
  return fmt::format("ana {} {} in {}", pins ? "pins" : "unpins", spot.message_id, name_of(*spot.channel));
}

std::string another_device_reads(Stage& stage, Dice& dice) {
  const Spot spot = any_spot(stage, dice);
  const Actor& actor = *dice.one_of(stage.actors);
  if (!spot || !stage.sees(actor.id, spot.channel->id)) return "";
  const bool is_back = dice.once_in(4);
  const std::string to(dice.once_in(2) && !is_back ? spot.channel->messages.back()["id"].text() : spot.message_id);
  stage.server.ask(actor.name, "POST", path(*spot.channel) + "/messages/" + to + "/ack",
                   is_back ? json::object({{"manual", true}, {"mention_count", 0}}) : json::object({}));
  return fmt::format("{} {} {} {} on another device", actor.name, is_back ? "marks unread" : "reads",
                     name_of(*spot.channel), is_back ? "after " + to : "up to " + to);
}

std::string someone_types(Stage& stage, Dice& dice) {
  const Spot spot = any_spot(stage, dice);
  if (!spot) return "";
  stage.server.ask(spot.who, "POST", path(*spot.channel) + "/typing", json::object({}));
  return fmt::format("{} types in {}", spot.who, name_of(*spot.channel));
}

constexpr Happening HAPPENINGS[] = {
    {100, someone_writes},
    {20, someone_edits},
    {20, someone_deletes},
    {20, many_are_deleted},
    {40, someone_reacts},
    {15, many_react_at_once},
    {10, ana_clears_reactions},
    {10, someone_asks_a_question},
    {20, someone_votes},
    {20, ana_pins},
    {20, another_device_reads},
    {20, someone_types},
    {20, someone_replies_or_forwards},
    {8, a_program_writes},
    {10, a_link_gets_its_preview},
};

}

std::span<const Happening> happenings_in_channels() {
  return HAPPENINGS;
}

}
