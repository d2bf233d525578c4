#include "ui/embeds/embed_list.h"

#include "app/messages/message_actions.h"
#include "app/settings/account_document.h"
#include "store/permissions.h"
#include "store/users.h"
#include "style/palette.h"
#include "ui/embeds/embed_card.h"
#include "ui/embeds/embed_groups.h"
#include "ui/embeds/embed_media.h"
#include "ui/embeds/media_overlays.h"
#include "ui/embeds/media_plan.h"
#include "ui/embeds/music_player.h"
#include "ui/embeds/pictures.h"
#include "ui/rich_text/spoilers.h"
#include "ui/widgets/buttons.h"

namespace ui::embeds {
namespace {

enum class Form : uint8_t { None, Media, Card };

bool has_words(const Embed& embed) {
  return !embed.title.empty() || !embed.description.empty() || embed.author || !embed.fields.empty() || embed.footer ||
         (embed.provider && !embed.provider->name.empty());
}

// A posted picture is shown by itself, even when embed cards are switched off.
Form form_of(const Embed& embed, const MediaPlan& plan, bool cards_wanted) {
  if (embed.type == "poll_result") return Form::None;
  const bool has_media = plan.large || plan.video;
  const bool is_bare = plan.kind != "rich" && !embed.author && embed.title.empty();
  if (plan.kind == "gifv" ? has_media : has_media && is_bare) return Form::Media;
  return cards_wanted && (has_words(embed) || has_media || plan.thumbnail) ? Form::Card : Form::None;
}

// True: the text has the address between spoiler bars. Bars that aren't closed reach to the end.
bool is_spoilered(const Message& message, const Embed& embed) {
  constexpr std::string_view BARS = "||";
  std::string_view address = embed.url;
  while (address.ends_with('/')) address.remove_suffix(1);
  if (embed.url.empty()) return false;
  std::string_view rest = message.content;
  for (bool between_bars = false;; between_bars = !between_bars) {
    const size_t end = rest.find(BARS);
    if (between_bars && rest.substr(0, end).contains(address)) return true;
    if (end == rest.npos) return false;
    rest.remove_prefix(end + BARS.size());
  }
}

uint64_t spoiler_number(const EmbedGroup& group) {
  return rich_text::FIRST_EMBED_SPOILER + group.index;
}

bool may_remove(App& app, const Message& message) {
  return store::is_me(app.store(), message.author.id) || store::can_manage_messages(app.store(), message.channel_id);
}

class EmbedList {
 public:
  EmbedList(App& app, Ui& ui, const Message& message)
      : app_(app), ui_(ui), message_(message), may_remove_(may_remove(app, message)) {}

  void draw() {
    const bool cards_wanted = app::read_bool_setting(app_, "render_embeds", true);
    for (const EmbedGroup& group : group_embeds(message_.embeds)) {
      const MediaPlan plan = plan_media(*group.first);
      const Form form = form_of(*group.first, plan, cards_wanted);
      const auto music = cards_wanted && !is_hidden(group) ? music_player_of(*group.first) : std::nullopt;
      if (form == Form::None) continue;
      add_gap();
      if (music)
        draw_music_player(app_, ui_, {message_.id, group.index}, *group.first, plan, *music);
      else if (form == Form::Card)
        card(group, plan);
      else
        media(group, plan);
    }
    if (drawn_ && message_.components.empty() && message_.reactions.empty()) ui_.space(2);
  }

 private:
  void add_gap() {
    const bool is_first = !drawn_ && message_.attachments.empty() && !message_.poll && message_.sticker_items.empty();
    ui_.space(is_first ? 2 : 4);
    drawn_ = true;
  }

  bool is_hidden(const EmbedGroup& group) const { return is_covered(app_, message_, group); }

  void reveal(const EmbedGroup& group) {
    app_.later([message = message_.id, spoiler = spoiler_number(group)](App& app) {
      rich_text::reveal_spoiler(app, message, spoiler);
    });
  }

  void card(const EmbedGroup& group, const MediaPlan& plan) {
    const bool hidden = is_hidden(group);
    const Rect card = draw_card(app_, ui_, {message_, group, plan, hidden}).rect;
    if (hidden && draw_card_cover(ui_, card, 4, ui_.id().with("embed_spoiler", group.index))) reveal(group);
    if (may_remove_) remove_button(group, card);
  }

  void remove_button(const EmbedGroup& group, const Rect& card) {
    const Rect corner{{card.max.x, card.min.y - 2}, {card.max.x + 20, card.min.y + 24}};
    if (!ui_.pointer_over(card.united(corner))) return;
    const palette::Palette& colours = palette::current();
    const bool is_asking = app::next_click_suppresses(app_, message_.id);
    const IconLook look{.glyph = 11,
                        .tooltip = is_asking ? "Click ✕ again to remove all embeds from this message for everyone."
                                             : "Remove all embeds (hold Shift to skip the confirmation)",
                        .fill = NO_FILL,
                        .ink = Shades{colours.interactive_normal, colours.interactive_hover}};
    const Response cross = close_button_at(ui_, corner, ui_.id().with("embed_suppress", group.index), look);
    if (is_asking || cross.clicked()) cross.must_be_seen();
    if (!cross.clicked()) return;
    app_.later([channel = message_.channel_id, id = message_.id, at_once = ui_.input().modifiers.shift](App& app) {
      app::suppress_embeds(app, channel, id, at_once);
    });
  }

  void media(const EmbedGroup& group, const MediaPlan& plan) {
    const Embed& embed = *group.first;
    Vec2 largest = largest_size(embed, plan);
    largest.x = std::min(largest.x, ui_.available_width());
    if (is_hidden(group)) {
      const EmbedMedia& hidden = plan.video ? *plan.video : *plan.large;
      const std::string_view preview = !plan.poster.empty() ? std::string_view(plan.poster) : loaded_address(hidden);
      if (draw_spoiler_cover(ui_, fitted(natural_size(hidden), largest), preview)) reveal(group);
    } else if (plan.kind == "gifv") {
      draw_embed_gif(app_, ui_, embed, largest);
    } else if (plan.video) {
      draw_embed_video(app_, ui_, {message_.id, group.index}, embed, plan, largest, 8);
    } else {
      draw_embed_picture(app_, ui_, *plan.large, largest, 8);
    }
  }

  App& app_;
  Ui& ui_;
  const Message& message_;
  const bool may_remove_;
  bool drawn_ = false;
};

}

bool is_covered(App& app, const Message& message, const EmbedGroup& group) {
  return is_spoilered(message, *group.first) && !rich_text::is_revealed(app, message.id, spoiler_number(group));
}

void draw_embeds(App& app, Ui& ui, const Message& message) {
  if (!message.embeds.empty()) EmbedList(app, ui, message).draw();
}

}
