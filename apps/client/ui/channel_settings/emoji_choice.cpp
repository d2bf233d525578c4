/*
 * Carries an emoji from the picker back to the form field that asked for it. The request's
 * callback puts the pick, with its field, into a single Picked slot, and the field collects it
 * while it is drawn. A later pick replaces one that was not collected.
 */
#include "ui/channel_settings/emoji_choice.h"

#include "store/channels.h"
#include "text/emoji/emoji.h"
#include "ui/expression/emoji_popout.h"
#include "ui/settings_frame/page.h"
#include "ui/widgets/remote_image.h"

namespace ui::channel_settings {
namespace {

using settings_frame::state;

struct Picked {
  EmojiFor field{};
  std::optional<ReactionEmoji> emoji;
};

}

void pick_emoji(App& app, EmojiFor field, Vec2 at) {
  const Snowflake channel = settings_frame::target(app);
  const expression::EmojiRequest request{
      .at = at,
      .channel = channel,
      .only_guild = store::guild_of(app.store(), channel),
      .picked = [field](App& app, const ReactionEmoji& emoji) { state<Picked>(app) = {field, emoji}; }};
  // The request is captured by value, because the local one is gone when a deferred call runs.
  app.later([request](App& app) { expression::ask_for_emoji(app, request); });
}

std::optional<ReactionEmoji> take_picked_emoji(App& app, EmojiFor field) {
  auto& picked = state<Picked>(app);
  // The exchange empties the slot, so a pick is applied once. A pick for another field stays where
  // it is.
  return picked.field == field ? std::exchange(picked.emoji, {}) : std::nullopt;
}

EmojiChoice choice_of(const ReactionEmoji& picked) {
  if (picked.id) return {.id = picked.id};
  return {.name = emoji::unicode_emoji_text(picked.name).value_or(picked.name)};
}

bool paint_emoji_choice(Ui& ui, const Rect& rect, const EmojiChoice& emoji) {
  const auto address = emoji.empty() ? std::nullopt : emoji_image_url(emoji.id, emoji.name, false);
  if (address) Image{.uri = *address, .fit = Image::Inside}.paint(ui, rect);
  return address.has_value();
}

}
