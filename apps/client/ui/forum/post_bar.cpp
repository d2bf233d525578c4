#include "ui/forum/post_bar.h"

#include <algorithm>

#include "app/messages/drafts.h"
#include "app/messages/new_threads.h"
#include "app/messages/send_message.h"
#include "app/navigation.h"
#include "app/requests.h"
#include "backend/commands/requests.h"
#include "backend/link.h"
#include "base/text/characters.h"
#include "discord/model/flags.h"
#include "discord/model/outgoing_message.h"
#include "discord/routes/forums.h"
#include "store/channels.h"
#include "store/permissions.h"
#include "style/accent.h"
#include "style/fonts.h"
#include "style/palette.h"
#include "toolkit/groups.h"
#include "toolkit/keyboard.h"
#include "ui/composer/completion/completion.h"
#include "ui/composer/keys.h"
#include "ui/composer/paste.h"
#include "ui/composer/uploads.h"
#include "ui/forum/tags.h"
#include "ui/rich_text/inline_tokens.h"
#include "ui/widgets/buttons.h"
#include "ui/widgets/emoji_text.h"
#include "ui/widgets/icons.h"
#include "ui/widgets/input_queries.h"
#include "ui/widgets/label.h"
#include "ui/widgets/open_layers.h"

namespace ui::forum {
namespace {

constexpr size_t LONGEST_TITLE = 100, MOST_TAGS = 5;
constexpr float ROW = 32;

// A half-written post is kept in the forum's draft, whatever is opened meanwhile.
struct PostBar {
  Snowflake forum;
  std::string sought{};     // the search, while no post is being written
  bool is_writing = false;  // a post
  bool is_posting = false;  // in the last frame
};

// Null: the user is in another forum.
PostBar* bar_of(App& app, Snowflake forum) {
  auto& bar = app.state<PostBar>();
  return bar.forum == forum ? &bar : nullptr;
}

drafts::NewThread& post_in(App& app, Snowflake forum) {
  return app::draft(app, forum).thread;
}

// The post that the form shows. That is the one being sent, if there is one: the draft then holds the next post.
drafts::NewThread& shown_post(App& app, Snowflake forum) {
  drafts::NewThread* sent = app::thread_on_its_way(app, forum);
  return sent ? *sent : post_in(app, forum);
}

std::string& title_or_search(App& app, PostBar& bar) {
  return bar.is_writing ? shown_post(app, bar.forum).name : bar.sought;
}

bool lacks_tag(const Channel& forum, const drafts::NewThread& post) {
  return forum.flags & channel_flag::POST_NEEDS_TAG && post.tags.empty();
}

bool may_post(App& app, Snowflake forum) {
  return store::allows(app.store(), forum, SEND_MESSAGES);
}

bool can_post(App& app, const Channel& forum) {
  const drafts::NewThread& post = post_in(app, forum.id);
  if (app::thread_on_its_way(app, forum.id) || !may_post(app, forum.id) || lacks_tag(forum, post)) return false;
  const bool has_message = !text::trim(post.message).empty() || composer::has_uploads(app, forum.id);
  return has_message && !text::trim(post.name).empty();
}

// The title's field as long as the post is empty, then that of its message.
Id field_to_write_in(App& app, Snowflake forum) {
  const auto& post = shown_post(app, forum);
  const bool lacks_title = text::trim(post.name).empty() && post.message.empty();
  return lacks_title ? app::thread_name(app, forum) : app::thread_message(app, forum);
}

void start_post(App& app, Snowflake forum) {
  PostBar* bar = bar_of(app, forum);
  if (!bar || bar->is_writing) return;
  bar->is_writing = true;
  post_in(app, forum) = {.name = std::exchange(bar->sought, {})};
  app::take_up_thread(app, forum);
  app.ctx().request_focus(field_to_write_in(app, forum));
}

void drop_post(App& app, Snowflake forum) {
  if (const auto* sent = app::thread_on_its_way(app, forum)) sent->opening.set_left(true);
  composer::take_uploads(app, forum);
  app::take_new_thread(app, forum);
  if (PostBar* bar = bar_of(app, forum)) *bar = {.forum = forum};
}

// Escape is easily pressed by mistake, so the next post starts with the text of this one.
void put_post_away(App& app, Snowflake forum) {
  drafts::NewThread post = post_in(app, forum);
  post.files = composer::waiting_uploads(app, forum);
  if (!post.empty() || !post.files.empty()) app::draft(app, forum).put_away.push_back(std::move(post));
  drop_post(app, forum);
}

void send_post(App& app, Snowflake id) {
  const Channel* forum = store::channel(app.store(), id);
  if (!forum || !can_post(app, *forum)) return;
  drafts::NewThread& written = post_in(app, id);
  if (composer::refuse_too_long(app, written.message)) return;
  discord::model::OutgoingMessage first{.channel_id = id,
                                        .content = app::as_sent(app, id, text::trim(written.message)),
                                        .attachments = composer::waiting_uploads(app, id)};
  if (!app::let_plugins_change(app, first)) return;
  written.files = composer::take_uploads(app, id);
  const routes::NewPost post{.name = app::name_of(app, id, written),
                             .content = first.content,
                             .flags = first.flags,
                             .tags = written.tags,
                             .archive_after_minutes = forum->default_auto_archive_duration};
  const auto ask = [id, post, files = first.attachments](App& app, const std::string& key) {
    const auto request = [=](const json::Value& uploaded) {
      return app::command_for(routes::create_post(id, post, uploaded), key);
    };
    if (files.empty()) return send_command(app.link(), request({}));
    send_command(app.link(), commands::UploadAttachments{key, id, files, request});
  };
  app::create_thread(app, id, ask, "Couldn't create the post: {e}");
}

// Runs what a button or key asks for, at the end of the frame.
void later(App& app, const PostBar& bar, void (*act)(App&, Snowflake)) {
  app.later([=, forum = bar.forum](App& app) { act(app, forum); });
}

// True: Enter was pressed in it.
bool draw_title_field(App& app, Ui& ui, PostBar& bar, bool may_create) {
  const Id id = app::thread_name(app, bar.forum);
  const palette::Palette& colours = palette::current();
  const std::string_view name = i18n::translate(bar.is_writing ? "Title"
                                                : may_create   ? "Search or create a post…"
                                                               : "Search posts…");
  const bool is_entered = ui.ctx().has_focus(id) && consume_plain_enter(ui.input());
  const TextEdit field{.text = title_or_search(app, bar),
                       .name = name,
                       .id = id,
                       .width = std::max(ui.available_width(), 60.f),
                       .font = fonts::bold(20),
                       .colour = colours.header_primary,
                       .hint = Text(name).font(fonts::bold(20)).colour(colours.text_muted),
                       .char_limit = LONGEST_TITLE,
                       .margin = {}};
  field.show(ui);
  return is_entered;
}

// In a narrow window the button shows only its icon, to leave room for the field.
bool draw_new_post_button(Ui& ui, const Rect& place) {
  const Id id = Id::of("forum_new_post");
  const IconLook sign{.glyph = 16,
                      .tooltip = "New Post",
                      .fill = Shades{palette::ACCENT, palette::ACCENT_LIT},
                      .ink = Shades{palette::WHITE, palette::WHITE}};
  const Response button = place.width() == ROW
                              ? icon_button_at(ui, place, id, icons::FORUM, sign)
                              : button_at(ui, place, id, "New Post", {.icon = icons::FORUM, .bold = false});
  return button.clicked();
}

void draw_search_row(App& app, Ui& ui, PostBar& bar, bool may_create) {
  constexpr float NARROW = 300;
  const bool has_button = may_create && !bar.is_writing;
  const Rect row = ui.allocate({ui.available_width(), ROW}).rect;
  const float wide = caption_size(ui.painter(), i18n::translate("New Post"), fonts::medium(14)).x + 48;
  const float button_width = !has_button ? 0 : row.width() < NARROW ? ROW : wide;
  paint_icon(ui.painter(), {row.min.x + 22, row.center().y}, bar.is_writing ? icons::FORUM : icons::SEARCH, 20,
             palette::current().interactive_normal);

  const Rect field{row.min + Vec2{46, 0}, row.max - Vec2{button_width + 12, 0}};
  ui.child({.rect = field, .layout = Layout::row()}, [&](Ui& ui) {
    bool is_entered = false;
    // While a post is being sent, it can't be edited.
    ui.enabled_if(!app::thread_on_its_way(app, bar.forum),
                  [&](Ui& ui) { is_entered = draw_title_field(app, ui, bar, may_create); });
    if (!is_entered || text::trim(title_or_search(app, bar)).empty()) return;
    if (bar.is_writing) ui.ctx().request_focus(app::thread_message(app, bar.forum));
    if (has_button) later(app, bar, start_post);
  });
  const Rect corner{{row.max.x - button_width, row.min.y}, row.max};
  if (has_button && draw_new_post_button(ui, corner)) later(app, bar, start_post);
}

void draw_message_field(App& app, Ui& ui, Snowflake forum) {
  const palette::Palette& colours = palette::current();
  std::string& message = post_in(app, forum).message;
  const std::string_view hint = i18n::translate(app::thread_on_its_way(app, forum) ? "Posting…" : "Enter a message…");
  const TextEdit field{.text = message,
                       .name = hint,
                       .id = app::thread_message(app, forum),
                       .multiline = true,
                       .rows = 3,
                       .width = ui.available_width(),
                       .font = fonts::plain(16),
                       .colour = colours.text_normal,
                       .hint = Text(hint).font(fonts::plain(16)).colour(colours.text_muted),
                       .margin = {}};
  const DraftField written{ui.ctx(), field.id, message};
  if (ui.ctx().has_focus(field.id)) composer::take_completion_keys(app, written);
  const Response shown = rich_text::place_with_tokens(ui, field, app.store(), {.channel_id = forum}).response;
  composer::draw_completion(app, forum, written, shown.rect);
}

void draw_tag_picker(Ui& ui, const Channel& forum, std::vector<Snowflake>& tags, bool may_use_moderated) {
  const auto is_offered = [&](const ForumTag& tag) { return may_use_moderated || !tag.moderated; };
  if (std::ranges::none_of(forum.available_tags, is_offered)) return;
  ui.space(12);
  ui.wrapping_row([&](Ui& ui) {
    ui.spacing() = {8, 8};
    for (const ForumTag& tag : forum.available_tags) {
      if (!is_offered(tag)) continue;
      const bool is_chosen = std::ranges::count(tags, tag.id);
      if (tag_pill(ui, tag, {.selected = is_chosen, .enabled = is_chosen || tags.size() < MOST_TAGS}).clicked())
        toggle_tag(tags, tag.id);
    }
  });
}

void draw_attach_button(App& app, Ui& ui, const Channel& forum, const PostBar& bar) {
  const IconLook attach{.size = {ROW, ROW}, .glyph = 16, .tooltip = "Upload a File"};
  if (store::allows(app.store(), forum.id, ATTACH_FILES) && icon_button(ui, icons::UPLOAD, attach).clicked())
    later(app, bar, composer::choose_files);
  if (lacks_tag(forum, shown_post(app, forum.id)))
    label(ui, "Posts here need at least one tag.", fonts::plain(14), palette::current().text_muted);
}

// "Post" and "Cancel", from the right edge on.
void draw_post_buttons(App& app, Ui& ui, const Channel& forum, const PostBar& bar) {
  const ButtonLook post{.enabled = can_post(app, forum), .min_size = {64, ROW}, .bold = false};
  if (button(ui, app::thread_on_its_way(app, forum.id) ? "Posting…" : "Post", post).keeps_place().clicked())
    later(app, bar, send_post);
  const ButtonLook cancel{.kind = ButtonKind::Neutral,
                          .min_size = {72, ROW},
                          .bold = false,
                          .fill = Shades{.lit = palette::current().bg_hover}};
  if (button(ui, "Cancel", cancel).clicked()) later(app, bar, drop_post);
}

void draw_composer_footer(App& app, Ui& ui, const Channel& forum, const PostBar& bar) {
  constexpr float NARROW = 240;
  if (ui.available_width() < NARROW) {
    draw_attach_button(app, ui, forum, bar);
    ui.spacing().y = 8;
    return draw_post_buttons(app, ui, forum, bar);
  }
  ui.sized({ui.available_width(), ROW}, Layout::row(), [&](Ui& ui) {
    ui.spacing().x = 8;
    draw_attach_button(app, ui, forum, bar);
    ui.with_layout(Layout::row_from_right(), [&](Ui& ui) { draw_post_buttons(app, ui, forum, bar); });
  });
}

void draw_composer(App& app, Ui& ui, const Channel& forum, PostBar& bar) {
  Context& ctx = ui.ctx();
  const bool has_keyboard =
      ctx.has_focus(app::thread_name(app, forum.id)) || ctx.has_focus(app::thread_message(app, forum.id));
  if (has_keyboard) composer::take_pasted_files(app, ctx, forum.id);
  ui.space(8);
  ui.painter().rect(ui.allocate({ui.available_width(), 1}).rect, {}, palette::current().border);
  Frame{.inner = {12, 12, 12, 4}}.show(ui, [&](Ui& ui) {
    draw_message_field(app, ui, forum.id);
    ui.scope(Id::of("forum_uploads"), [&](Ui& ui) { composer::draw_uploads(app, ui, forum.id); });
    draw_tag_picker(ui, forum, shown_post(app, forum.id).tags, store::allows(app.store(), forum.id, MANAGE_THREADS));
    ui.space(12);
    // The permission may be taken away while the user writes.
    if (!may_post(app, forum.id))
      label(ui, "You do not have permission to send messages in this channel.", fonts::plain(14),
            palette::current().text_muted);
    draw_composer_footer(app, ui, forum, bar);
  });
}

}

void draw_post_bar(App& app, Ui& ui, const Channel& forum) {
  auto& bar = app.state<PostBar>();
  if (bar.forum != forum.id) bar = {.forum = forum.id};
  drafts::NewThread& post = post_in(app, forum.id);
  const bool is_posting = app::thread_on_its_way(app, forum.id);
  if (std::exchange(bar.is_posting, is_posting) && !is_posting) bar.is_writing = false;
  bar.is_writing |= is_posting || !post.empty();  // the post was refused, or something was pasted late
  const auto has_gone = [&](Snowflake tag) { return !std::ranges::count(forum.available_tags, tag, &ForumTag::id); };
  std::erase_if(post.tags, has_gone);
  const bool may_create = may_post(app, forum.id);
  if (may_create && !bar.is_writing && composer::has_uploads(app, forum.id))
    start_post(app, forum.id);  // files were dropped

  take_words(app.ctx(), field_to_write_in(app, forum.id));
  const palette::Palette& colours = palette::current();
  const Frame box{.inner = Margin::same(8),
                  .corners = CornerRadii::same(12),
                  .fill = colours.gradient ? Colour{} : colours.bg_secondary_alt,
                  .line = {1, colours.border}};
  box.show(ui, [&](Ui& ui) {
    const Group part(ui, WidgetNode::Group, i18n::translate("New Post"));
    draw_search_row(app, ui, bar, may_create);
    if (bar.is_writing) draw_composer(app, ui, forum, bar);
  });
  if (bar.is_writing && !open_layers::any(ui.ctx()) && ui.input().consume(Key::Escape)) later(app, bar, put_post_away);
}

std::string_view searched_name(App& app, Snowflake forum) {
  const PostBar* bar = bar_of(app, forum);
  return bar && !bar->is_writing ? std::string_view(bar->sought) : "";
}

void focus_post_bar(App& app) {
  if (const auto open = app::place(app).channel) app.ctx().request_focus(field_to_write_in(app, *open));
}

}
