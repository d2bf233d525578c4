/*
 * Collects what friends are doing from the store and lays it out as a scrolling column, voice
 * channels before activities. Both lists are built anew for a draw; activity cards hold bare
 * pointers to activities they don't own, so they must not be kept beyond it. If a card shows a
 * running time, the next redraw is requested for just after the coming full second.
 */
#include "ui/friends/active_now.h"

#include <algorithm>
#include <vector>

#include "store/presences.h"
#include "store/relationships.h"
#include "style/fonts.h"
#include "style/palette.h"
#include "text/format/local_time.h"
#include "ui/friends/active_now_cards.h"
#include "ui/widgets/label.h"

namespace ui::friends {
namespace {

bool is_friend(const store::Store& store, Snowflake user) {
  return store::relationship_type(store, user) == RelationshipType::Friend;
}

// Voice channels with friends in them, those with the most people first.
std::vector<VoiceCard> voice_cards(const store::Store& store) {
  std::vector<VoiceCard> cards;
  for (const auto& [channel, people] : store->voice_channel_members) {
    VoiceCard card{.channel = channel, .people = people};
    for (const Snowflake user : people)
      if (is_friend(store, user)) card.friends.push_back(user);
    if (!card.friends.empty()) cards.push_back(std::move(card));
  }
  // Channels with equally many people are ordered by id, the higher first, so their order doesn't
  // depend on how the store iterates.
  std::ranges::sort(cards, std::greater(),
                    [](const VoiceCard& card) { return std::pair(card.people.size(), card.channel); });
  return cards;
}

// A start time isn't looked at, so a game with just a name and a start can still share a card.
bool says_only_its_name(const Activity& activity) {
  return activity.state.empty() && activity.details.empty() && !activity.assets;
}

// The latest start first. Friends who play the same game share a card if nothing but its name is known.
std::vector<ActivityCard> activity_cards(const store::Store& store) {
  std::vector<ActivityCard> all;
  for (const auto& [user, relationship] : store->relationships) {
    if (relationship.type != RelationshipType::Friend || store::user_status(store, user) == "offline") continue;
    const auto activities = store::activities(store, user);
    // The first activity that isn't a custom status stands for the friend; a friend who has none
    // gets no card.
    const auto shown =
        std::ranges::find_if(activities, [](const Activity& a) { return a.type != ActivityType::Custom; });
    if (shown != activities.end()) all.push_back({.user = user, .activity = &*shown});
  }
  const auto start = [](const ActivityCard& card) {
    const auto& times = card.activity->timestamps;
    // An unknown start counts as 0, which puts the card after those with a known one.
    return times ? times->start.value_or(0) : 0;
  };
  std::ranges::sort(all, std::greater(), [&](const ActivityCard& card) { return std::pair(start(card), card.user); });

  std::vector<ActivityCard> cards;
  for (const ActivityCard& card : all) {
    const auto same = [&](const ActivityCard& other) { return other.activity->name == card.activity->name; };
    if (!says_only_its_name(*card.activity)) {
      // A filled `together` marks a name as dealt with. If A, B and C play the same game and just
      // its name is known, the first in order gets a card that lists all three, itself included,
      // and the other two get none. An activity that tells more gets its own card.
      cards.push_back(card);
    } else if (std::ranges::none_of(cards, [&](const ActivityCard& c) { return !c.together.empty() && same(c); })) {
      cards.push_back(card);
      for (const ActivityCard& other : all)
        if (same(other)) cards.back().together.push_back(other.user);
    }
  }
  return cards;
}

void draw_empty(Ui& ui) {
  const auto& colours = palette::current();
  ui.space(4);
  label(ui, "It's quiet for now...", fonts::bold(16), colours.header_primary);
  ui.space(4);
  label(ui, "When a friend starts an activity—like playing a game or hanging out on voice—we'll show it here!",
        fonts::plain(14), colours.text_muted);
}

}

void draw_active_now(App& app, Ui& ui) {
  constexpr float GAP = 12;
  const store::Store& store = app.store();
  // The line stands 15.5 left of the content, outside the normal clip, hence the painter with a
  // clip grown by 16.
  const float line = ui.max_rect().min.x - 15.5f;
  ui.painter_at(ui.clip_rect().grown(16, 16))
      .segment({line, ui.clip_rect().min.y - 16}, {line, ui.clip_rect().max.y}, {1, palette::current().border});
  ui.spacing() = {};
  label(ui, "Active Now", fonts::bold(20), palette::current().header_primary);
  ui.space(GAP);

  const auto voice = voice_cards(store);
  const auto activities = activity_cards(store);
  if (voice.empty() && activities.empty()) return void(ui.centered_column(draw_empty));
  const int64_t now = format::now_ms();
  bool counts_seconds = false;
  ScrollArea{.id = Id::of("active_now_cards"), .shrink_y = false}.show(ui, [&](Ui& ui) {
    ui.spacing() = {};
    for (const VoiceCard& card : voice) {
      draw_voice_card(app, ui, card);
      ui.space(GAP);
    }
    for (const ActivityCard& card : activities) {
      counts_seconds |= draw_activity_card(app, ui, card, now);
      ui.space(GAP);
    }
  });
  // Aims 5 ms past the next second, so that the clock has moved on by then: at 12300 ms the wait
  // is 705 ms, until 13005.
  if (counts_seconds) ui.ctx().request_redraw_after(double(1005 - now % 1000) / 1000);
}

}
