#include "ui/widgets/spoken_marks.h"

#include "text/i18n.h"

namespace ui {

std::string spoken_marks(bool unread, uint32_t mentions) {
  if (mentions > 0) return i18n::translate_format("{n} mentions", {{"n", mentions}});
  return std::string(unread ? i18n::translate("Unread") : "");
}

}
