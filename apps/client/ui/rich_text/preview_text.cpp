#include "ui/rich_text/preview_text.h"

#include "app/messages/mention_names.h"
#include "store/message_words.h"
#include "text/markdown/without_spoilers.h"
#include "ui/rich_text/spoilers.h"

namespace ui::rich_text {

std::string preview_text(App& app, const Message& message) {
  return preview_text(app, message, store::words_of(message));
}

std::string preview_text(App& app, const Message& message, std::string_view part) {
  const std::string shown = shows_all_spoilers(app) ? std::string(part) : markdown::without_spoilers(part);
  return app::mentions_to_plain_text(app.store(), message, shown);
}

std::string preview_line(App& app, const Message& message) {
  const std::string text = preview_text(app, message);
  return text.substr(0, text.find_first_of("\r\n"));
}

}
