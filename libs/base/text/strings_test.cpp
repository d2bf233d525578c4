/*
 * Checks the helpers for names and codes, the encodings and the repair of broken UTF-8, with small
 * inputs at their edges.
 */
#include <doctest/doctest.h>

#include "base/text/characters.h"
#include "base/text/encodings.h"
#include "base/text/strings.h"
#include "base/text/utf8.h"

namespace text {

TEST_CASE("text: initials, names and codes as people type them") {
  CHECK(initials("  Night   Owl Club  ", 4) == "NOC");
  CHECK(initials("a b c d e", 4) == "abcd");
  // The fox takes four bytes and still counts as one initial.
  CHECK(initials("\U0001F98A Den", 4) == "\U0001F98AD");
  CHECK(initials(" \u00a0", 4).empty());
  CHECK(emoji_name("my \u00e9moji.png") == "my__moji_png");
  CHECK(first_letters_or_digits("\u00e4-b_c9d", 3) == "\u00e4bc");
  CHECK(without_number_separators("1 234'5,6\u202f7") == "1234567");
  CHECK(without_spaces_and_dashes(" 1234-5678\t") == "12345678");
  // Each space gets its own dash, and "İ" becomes two characters, "i" and a dot.
  CHECK(channel_name("A  B\u0130") == "a--bi\u0307");
  CHECK(label_of_words("single_player") == "Single player");
  CHECK(upper_first("\u00dfa") == "SSa");
  CHECK(lower("STRASSE \u00c4") == "strasse \u00e4");
  CHECK(trim("\u2003 a b\u00a0\n") == "a b");
  CHECK(trim(" \t").empty());
  // The length is given because the text holds zero bytes, where a plain literal would end.
  CHECK(printable_start({"RIFF\0\0\0\0\xff", 9}, 8) == "RIFF....");
  CHECK(hex({"\0\x0f\xab", 3}) == "000fab");
  CHECK(random_hex(16) != random_hex(16));
}

TEST_CASE("text: every encoding reads back what it wrote") {
  std::string bytes;
  // One more byte in each round tries all byte values and, for Base64, each length of the last
  // group.
  for (int i = 0; i < 256; ++i) {
    bytes += char(i);
    CHECK(from_base64(base64(bytes)) == bytes);
    CHECK(percent_decode(percent_encode(bytes)) == bytes);
    CHECK(form_decode(form_encode(bytes)) == bytes);
    CHECK(percent_decode(percent_escape(bytes, "%")) == bytes);
  }
  CHECK(base64("ab") == "YWI=");
  CHECK(from_base64("_-8") == "\xff\xef");
  // A last group of one character holds six bits, too few for a byte. The others have a letter
  // behind the padding or a space.
  for (const char* bad : {"a", "ab=c", "a b=", "abcde"}) CHECK_FALSE(from_base64(bad));
  CHECK(form_encode("a b*~\u00e9") == "a+b*%7E%C3%A9");
  CHECK(percent_decode("100%, %4, %zz") == "100%, %4, %zz");
  CHECK(percent_escape("spam 100%", "%") == "spam 100%25");
}

TEST_CASE("text: what isn't UTF-8 becomes a replacement character") {
  // Each byte of the encoded surrogate is replaced on its own, and "z" survives the unfinished
  // character before it.
  CHECK(make_utf8("a\xff\xc3z\xed\xa0\x80") == "a\ufffd\ufffdz\ufffd\ufffd\ufffd");
  CHECK(make_utf8("\U0010ffff\u07ff\uffff") == "\U0010ffff\u07ff\uffff");
}

}
