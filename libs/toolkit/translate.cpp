/*
 * Stores one translation function in the context's data, and returns the English name itself while
 * none is stored.
 */
#include "toolkit/translate.h"

#include "toolkit/context.h"

namespace toolkit {

void translate_with(Context& ctx, Translate translate) {
  ctx.data().set({}, translate);
}

std::string_view translate(Context& ctx, const char* english) {
  const auto translate = ctx.data().get<Translate>({});
  return translate ? (*translate)(english) : std::string_view(english);
}

}
