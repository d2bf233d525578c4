#include <doctest/doctest.h>

#include "platform/xsettings.h"

using namespace std::string_literals;

TEST_CASE("X settings: numbers are found between texts and colours, in either byte order") {
  const std::string little = "\0\0\0\0\7\0\0\0\4\0\0\0"s                  // order, change, count
                             "\1\0\5\0Theme\0\0\0\1\0\0\0\3\0\0\0Abc\0"s  // a text
                             "\2\0\4\0Tint\1\0\0\0\1\2\3\4\5\6\7\10"s     // a colour
                             "\0\0\3\0DPI\0\1\0\0\0\0\340\1\0"s           // 122880
                             "\0\0\6\0Factor\0\0\1\0\0\0\2\0\0\0"s;
  CHECK(xsettings::read_numbers(little) == xsettings::Numbers{{"DPI", 122880}, {"Factor", 2}});
  CHECK(xsettings::read_numbers("\1\0\0\0\0\0\0\7\0\0\0\1\0\0\0\3DPI\0\0\0\0\1\0\1\340\0"s) ==
        xsettings::Numbers{{"DPI", 122880}});

  // Nothing after the end is read, whatever lengths the data names.
  for (size_t size = 0; size < little.size(); ++size)
    CHECK(xsettings::read_numbers(std::string(little, 0, size)).size() < 2);
  CHECK(xsettings::read_numbers("\0\0\0\0\0\0\0\0\377\377\377\377\0\0\377\377"s).empty());
}
