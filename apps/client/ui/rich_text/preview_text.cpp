#include "ui/rich_text/preview_text.h"

#include "text/markdown/without_spoilers.h"
#include "ui/rich_text/mention_names.h"
#include "ui/rich_text/spoilers.h"

namespace ui::rich_text {

std::string preview_text(App& app, const Message& message) {
  const std::string content = shows_all_spoilers(app) ? message.content : markdown::without_spoilers(message.content);
  return mentions_to_plain_text(app.store(), message, content);
}

std::string preview_line(App& app, const Message& message) {
  const std::string text = preview_text(app, message);
  return text.substr(0, text.find_first_of("\r\n"));
}

}
