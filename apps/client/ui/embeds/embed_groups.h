#pragma once

#include <cstddef>
#include <span>
#include <vector>

namespace discord::model {
struct Embed;
struct EmbedMedia;
}

namespace ui::embeds {

// The service sends several pictures of one page as embeds with the same address. They are shown as one gallery.
struct EmbedGroup {
  const discord::model::Embed* first = nullptr;
  size_t index = 0;  // of the first among the message's embeds
  std::vector<const discord::model::EmbedMedia*> further_images;
};
std::vector<EmbedGroup> group_embeds(std::span<const discord::model::Embed>);

}
