/*
 * Draws SVG and Lottie pictures with functions from modules, each loaded on the first call that
 * needs it. The result is static, so a module is asked for once, and a failed load is returned by
 * later calls too.
 */
#include "imaging/drawings.h"

#include "base/module.h"
#include "imaging/lottie/document.h"

namespace imaging {
namespace {

template <class Function, class... Arguments>
Result<Picture> call(const Result<Function* const*>& module, const Arguments&... arguments) {
  if (!module) return std::unexpected(module.error());
  return (**module)(arguments...);
}

}

Result<Picture> draw_svg(std::string_view document, Box within) {
  static const auto module = base::load_module<DrawSvg*>("svg");
  return call(module, document, within);
}

}

Result<imaging::Picture> lottie::render(const Animation& animation, double frame, uint32_t size) {
  static const auto module = base::load_module<imaging::RenderLottie*>("lottie");
  return imaging::call(module, animation, frame, size);
}
