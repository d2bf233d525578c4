/*
 * Paints one nameplate with a served picture and compares the bounds of its meshes with the row.
 */
#include <doctest/doctest.h>

#include "discord/model/user.h"
#include "testing/client.h"
#include "ui/widgets/nameplate.h"

namespace ui {

TEST_CASE("a nameplate colours the whole row and shows its picture at the right end") {
  testing::Client client;
  const User user{.collectibles = Collectibles{.nameplate = Nameplate{.asset = "plates/sea/", .palette = "cobalt"}}};
  client.screen.serve(nameplate_url(user), {80, 20});
  const Rect row{{10, 10}, {210, 50}};
  LayerId layer;
  client.screen.frame([&](Context& ctx) {
    CentralPanel{}.show(ctx, [&](Ui& ui) {
      layer = ui.layer();
      paint_nameplate(ui, row, 6, user, {});
    });
  });
  std::vector<Rect> meshes;
  for (const auto& shape : client.screen.shapes(layer)) {
    const auto* mesh = std::get_if<drawcore::Mesh>(&shape.shape.what);
    if (!mesh) continue;
    Rect bounds = Rect::nothing();
    for (const auto& vertex : mesh->vertices) bounds = bounds.united({vertex.pos, vertex.pos});
    meshes.push_back(bounds);
  }
  // The wash has three strips but is a single mesh, and it comes before the picture. At 80 by 20
  // in a row 40 high, the picture is 160 wide and begins at 210 - 160 = 50.
  REQUIRE(meshes.size() == 2);
  CHECK(meshes[0] == row);
  CHECK(meshes[1] == Rect{{50, 10}, {210, 50}});  // four times as wide as high
}

}
