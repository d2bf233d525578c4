#include "app/frame.h"

#include <algorithm>

#include "app/toasts.h"
#include "store/typing.h"
#include "toolkit/context.h"
#include "toolkit/movement.h"

namespace app {

void schedule_next_frame(App& app, toolkit::Context& ctx) {
  constexpr double WITH_CLOCKS = 1, IDLE = 4;
  const bool a_toast_goes = !std::ranges::all_of(app.state<Toasts>().list, &Toast::stays);
  const bool shows_typists = store::anyone_typing(app.store()) && toolkit::is_watched(ctx);
  ctx.request_redraw_after(a_toast_goes || shows_typists ? WITH_CLOCKS : IDLE);
}

}
