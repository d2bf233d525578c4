#include <doctest/doctest.h>

#include "discord/model/embed.h"
#include "ui/embeds/embed_groups.h"

TEST_CASE("embeds of one page become a gallery") {
  using discord::model::Embed, discord::model::EmbedMedia;
  const auto picture = [](uint32_t width) { return EmbedMedia{.width = width, .height = 100}; };
  const std::vector<Embed> embeds{{.url = "a", .image = picture(10)},
                                  {.url = ""},
                                  {.url = "a", .image = picture(0)},
                                  {.url = ""},
                                  {.url = "a", .image = picture(30)}};
  const auto groups = ui::embeds::group_embeds(embeds);
  REQUIRE(groups.size() == 3);
  REQUIRE(groups[0].further_images.size() == 1);
  CHECK(groups[0].further_images[0]->width == 30);
  CHECK(groups[2].index == 3);
}
