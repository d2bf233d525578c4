#include "ui/rich_text/spoken_text.h"

#include <optional>

#include <fmt/format.h>

#include "app/messages/mention_names.h"
#include "media/emoji_images.h"
#include "store/names.h"
#include "text/format/time_texts.h"
#include "text/markdown/markdown.h"
#include "ui/rich_text/markdown_blocks.h"
#include "ui/rich_text/spoilers.h"

namespace ui::rich_text {
namespace {

class Words {
 public:
  Words(App& app, const Message& message) : app_(app), message_(message) {}

  std::string take() { return std::move(text_); }

  void operator()(const markdown::Text& span) { say(span.style.spoiler, span.text); }
  void operator()(const markdown::Link& span) { say(span.style.spoiler, span.text); }
  void operator()(const markdown::Emoji& span) {
    const std::string unknown = emoji::name_of_unknown(span.text);
    say(span.style.spoiler, unknown.empty() ? span.text : unknown);
  }
  void operator()(const markdown::TokenInSpoiler& span) {
    if (!covers(span.spoiler)) std::visit(*this, span.token);
  }
  void operator()(const markdown::UserMention& span) {
    say({}, "@" + app::mention_display_name(app_.store(), message_, span.id));
  }
  void operator()(const markdown::ChannelMention& span) {
    say({}, "#" + std::string(store::channel_name(app_.store(), span.id)));
  }
  void operator()(const markdown::RoleMention& span) { say({}, app::role_mention(app_.store(), message_, span.id)); }
  void operator()(const markdown::MassMention& span) { say({}, span.text); }
  void operator()(const markdown::CustomEmoji& span) { say({}, ":" + span.name + ":"); }
  void operator()(const markdown::Timestamp& span) { say({}, format::timestamp_tag(span.seconds, span.style)); }
  void operator()(const markdown::SlashCommand& span) { say({}, "/" + span.name); }
  void operator()(const markdown::GuildNav& span) { say({}, i18n::translate(span.label)); }

  void operator()(const markdown::CodeBlock& block) {
    begin_line();
    say(block.spoiler, block.code);
  }
  void operator()(const markdown::Line& line) {
    begin_line();
    if (line.kind == markdown::LineKind::Numbered) text_ += fmt::format("{}. ", line.number);
    for (const markdown::Span& span : line.spans) std::visit(*this, span);
  }

 private:
  void begin_line() {
    if (!text_.empty()) text_ += '\n';
  }

  void say(std::optional<uint64_t> spoiler, std::string_view words) {
    if (spoiler && covers(*spoiler)) return;
    cover_.reset();
    text_ += words;
  }

  // All pieces of a spoiler share one cover, so "[SPOILER]" is said once.
  bool covers(uint64_t spoiler) {
    if (is_revealed(app_, message_.id, spoiler)) return false;
    if (cover_ != spoiler) text_ += fmt::format("[{}]", i18n::translate("SPOILER"));
    cover_ = spoiler;
    return true;
  }

  App& app_;
  const Message& message_;
  std::string text_;
  std::optional<uint64_t> cover_;  // the covered spoiler that the last words belong to
};

}

std::string spoken_text(App& app, const Message& message, std::string_view text) {
  Words words(app, message);
  for (const markdown::Block& block : markdown::parse(app::shown_text(text))) std::visit(words, block);
  return words.take();
}

}
