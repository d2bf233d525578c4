#include "ui/embeds/embed_groups.h"

#include <algorithm>

#include "discord/model/embed.h"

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

}
