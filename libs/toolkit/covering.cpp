#include "toolkit/covering.h"

#include "toolkit/context.h"
#include "toolkit/inside.h"

namespace toolkit {
namespace {

struct Covering {
  std::optional<uint64_t> covered_in, wanted_in, clicked_beside_in;  // passes
};

Covering& covering(Context& ctx) {
  return ctx.data().get_or_insert<Covering>(Id::of("panels"));
}

}

void cover_panels(Context& ctx) {
  covering(ctx).covered_in = ctx.frame_nr();
}

bool panels_covered(Context& ctx) {
  return covering(ctx).covered_in == ctx.frame_nr();
}

std::optional<uint64_t> panels_wanted_in(Context& ctx) {
  return covering(ctx).wanted_in;
}

void want_panels(Context& ctx, std::optional<uint64_t> pass) {
  covering(ctx).wanted_in = pass;
}

void click_beside(Context& ctx) {
  covering(ctx).clicked_beside_in = ctx.frame_nr();
}

std::optional<uint64_t> clicked_beside_in(Context& ctx) {
  return covering(ctx).clicked_beside_in;
}

std::optional<Rect> popup_rect(const Context& ctx) {
  const Id popup = state_of(ctx).popup.id;
  return popup.value ? ctx.area_rect(popup) : std::nullopt;
}

}
