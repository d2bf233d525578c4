#include "ui/embeds/embed_groups.h"

#include <algorithm>
#include <cstdint>

#include "discord/model/embed.h"
#include "toolkit/context.h"

namespace ui::embeds {

std::vector<EmbedGroup> group_embeds(std::span<const discord::model::Embed> embeds) {
  std::vector<EmbedGroup> groups;
  for (size_t i = 0; i < embeds.size(); ++i) {
    const auto& embed = embeds[i];
    const auto same = std::ranges::find_if(
        groups, [&](const EmbedGroup& group) { return !embed.url.empty() && group.first->url == embed.url; });
    if (same == groups.end())
      groups.push_back({&embed, i, {}});
    else if (embed.image && embed.image->width.value_or(0) && embed.image->height.value_or(0))
      same->further_images.push_back(&*embed.image);
  }
  return groups;
}

void keep_hover_animating(toolkit::Context& ctx) {
  struct Hover {
    uint64_t frame = 0;
    double since = 0;
  };
  constexpr double MOVING = 0.2, STEP = 0.12;
  const double now = ctx.input().time;
  Hover& hover = ctx.data().get_or_insert<Hover>(toolkit::Id::of("embed hover"), {0, now});
  if (hover.frame + 1 < ctx.frame_nr()) hover.since = now;
  hover.frame = ctx.frame_nr();
  if (now - hover.since < MOVING) ctx.request_redraw_after(STEP);
}

}
