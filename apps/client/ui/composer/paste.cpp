#include "ui/composer/paste.h"

#include <algorithm>

#include "platform/clipboard.h"
#include "toolkit/context.h"
#include "ui/composer/uploads.h"

namespace ui::composer {

void take_pasted_files(App& app, toolkit::Context& ctx, Snowflake channel) {
  using toolkit::event::Paste;
  const auto& events = ctx.input().events;
  if (std::ranges::none_of(events, [](const auto& event) { return std::holds_alternative<Paste>(event); })) return;
  clipboard::Copied copied = std::exchange(clipboard::pasted(), {});
  if (copied.files.empty() && copied.png.empty()) return;
  ctx.input().remove_events<Paste>();
  if (!copied.files.empty()) return attach_files(app, channel, copied.files);
  attach_bytes(app, channel, "image.png", std::make_shared<const std::string>(std::move(copied.png)));
}

}
