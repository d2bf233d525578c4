#include "imaging/drawings.h"

#include "base/module.h"
#include "imaging/lottie/document.h"

namespace imaging {
namespace {

const Result<const void*>& module() {
  static const auto module = base::load_module("drawings");
  return module;
}

template <class... Parameters, class... Arguments>
Result<Picture> call(Result<Picture> (*DrawingModule::*function)(Parameters...), const Arguments&... arguments) {
  if (!module()) return std::unexpected(module().error());
  return (static_cast<const DrawingModule*>(*module())->*function)(arguments...);
}

}

Result<Picture> draw_svg(std::string_view document, Box within) {
  return call(&DrawingModule::draw_svg, document, within);
}

}

Result<imaging::Picture> lottie::render(const Animation& animation, double frame, uint32_t size) {
  return imaging::call(&imaging::DrawingModule::render, animation, frame, size);
}
