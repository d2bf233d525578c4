/*
 * Checks the choice of a language, translation, sentences in pieces, plural forms, gap filling and
 * the unpacking of packs. The test cases that call set_language hold a Restored, so that the
 * language they chose doesn't reach the next case. Those for forms, gaps and packs give their
 * texts and values straight to the functions of language_pack.h, so the chosen language plays no
 * part in them.
 */
#include <doctest/doctest.h>
#include <zlib.h>

#include "text/i18n.h"
#include "text/language_pack.h"
#include "text/sentence.h"

using namespace i18n;

namespace {

struct Restored {  // the whole program has one language
  // Runs also when an exception ends the test case early.
  ~Restored() { set_language(""); }
};

// Forms of a count n, as packs hold them.
constexpr std::string_view COUNTED = "\x01n\x1F=0\x1Enobody\x1Fone\x1E{n} person\x1Fother\x1E{n} people";

std::string packed(std::string text) {
  // The single call of deflate with Z_FINISH has to fit the whole result, so the string starts
  // large and is cut to total_out. Negative window bits leave out the zlib header and checksum,
  // which is the form unpack reads.
  std::string out(compressBound(text.size()) + 16, '\0');
  z_stream stream{};
  deflateInit2(&stream, 9, Z_DEFLATED, -MAX_WBITS, 8, Z_DEFAULT_STRATEGY);
  stream.next_in = reinterpret_cast<Bytef*>(text.data());
  stream.avail_in = uInt(text.size());
  stream.next_out = reinterpret_cast<Bytef*>(out.data());
  stream.avail_out = uInt(out.size());
  deflate(&stream, Z_FINISH);
  out.resize(stream.total_out);
  deflateEnd(&stream);
  return out;
}

}

TEST_CASE("i18n: a locale code finds its language") {
  const Restored restored;
  struct Case {
    const char *code, *locale;
  };
  constexpr Case CASES[] = {
      {"en", "en-US"},    {"EN", "en-US"},      {"en_GB", "en-US"}, {"EN-gb", "en-GB"},
      {"es-MX", "es-ES"}, {"es-419", "es-419"}, {"pt-PT", "pt-BR"}, {"zh-HK", "zh-CN"},
      {"zh-TW", "zh-TW"}, {"nb-NO", "no"},      {"nn", "no"},       {"de-AT", "de"},
  };
  for (const auto& [code, locale] : CASES) {
    set_language(code);
    CHECK_MESSAGE(current_locale() == locale, std::string(code));
  }
  // "fil" mustn't be taken for "fi", which is in LOCALES.
  for (const char* unknown : {"fil", ""}) {
    set_language(unknown);
    CHECK(translate("Today") == "Today");
    CHECK(current_locale() == "en-US");
  }
}

TEST_CASE("i18n: texts are shown in the chosen language, unknown ones as they are") {
  const Restored restored;
  CHECK(translate("Today") == "Today");
  set_language("de");
  CHECK(translate("Today") == "Heute");
  CHECK(translate("No such text") == "No such text");
  CHECK(translate_format("{n} minutes ago", {{"n", 3}}) == "vor 3 Minuten");
  CHECK(translate("{n} minutes ago") == "vor {n} Minuten");
}

TEST_CASE("i18n: a caption translates keys, never somebody's text") {
  const Restored restored;
  set_language("de");
  constexpr Caption KEY = "Today";
  const std::string name = "Today";
  const Caption server = name;
  // A copy has to remember that its text came from a std::string: "Today" has a translation, but
  // must not get it here.
  const Caption copy = server;
  CHECK(KEY.shown() == "Heute");
  CHECK(copy.shown() == "Today");
}

TEST_CASE("i18n: a sentence comes in pieces, in the order of its language") {
  const Restored restored;
  const auto shown = [] {
    std::string text;
    for (const auto& [piece, gap] : pieces_of("{author} pinned {message} to this channel. See all {pins}."))
      text += gap ? "<" + std::string(piece) + ">" : piece;
    return text;
  };
  CHECK(shown() == "<author> pinned <message> to this channel. See all <pins>.");
  set_language("de");
  CHECK(shown() == "<author> hat <message> in diesem Kanal angepinnt. Alle <pins> ansehen.");
}

TEST_CASE("i18n: gaps are filled, unknown ones stay") {
  struct Case {
    const char *text, *filled;
  };
  constexpr Case CASES[] = {
      {"{n} of {total}", "2 of {total}"}, {"{{n}}", "{2}"}, {"{n", "{n"}, {"a { b {n}", "a { b 2"}, {"{}", "empty"},
  };
  // In "{{n}}" the first brace starts no known gap and stays. The search goes on right behind it
  // and fills "{n}", which gives "{2}".
  for (const auto& [text, filled] : CASES) CHECK(fill_gaps(text, {{"n", 2}, {"", "empty"}}) == filled);
  // A name that is written from right to left doesn't change the sentence around it.
  CHECK(fill_gaps("{a} has 2", {{"a", "דן\u2069"}}) == "\u2068דן\u2069 has 2");
}

TEST_CASE("i18n: the count chooses the form") {
  struct Case {
    Shown count;
    const char* form;
  };
  // The last number is 2^64, one more than a uint64_t holds, and must still count as a large
  // number. The empty text, "one", -1 and 0.5 are no counts, so they get "other".
  const Case cases[] = {
      {0, "nobody"},       {1, "{n} person"},     {2, "{n} people"},  {"1,000", "{n} people"},
      {1.0, "{n} person"}, {"+1", "{n} person"},  {-1, "{n} people"}, {0.5, "{n} people"},
      {"", "{n} people"},  {"one", "{n} people"}, {"0 ", "nobody"},   {"18446744073709551616", "{n} people"},
  };
  for (const auto& [count, form] : cases) CHECK_MESSAGE(form_for(COUNTED, "en", {{"n", count}}) == form, count.text);

  // French treats 0 as singular, so without a form for "=0" the category "one" is chosen.
  CHECK(form_for("\x01n\x1Fone\x1E"
                 "a\x1Fother\x1E"
                 "b",
                 "fr", {{"n", 0}}) == "a");
  CHECK(form_for(COUNTED, "en", {}) == "{n} people");
  CHECK_FALSE(form_for("\x01n\x1Fone\x1E"
                       "a",
                       "en", {{"n", 2}}));
}

TEST_CASE("i18n: a pack with another number of texts is refused") {
  using namespace std::string_literals;
  // The suffix s keeps the NULs inside the literal. Two in a row make the second text empty, so
  // there are three texts.
  const std::string pack = packed("eins\0\0drei\0"s);
  const auto texts = LanguagePack::unpack(pack, 3);
  REQUIRE(texts);
  CHECK(texts->text(0) == "eins");
  CHECK(texts->text(1) == "");
  CHECK(texts->text(2) == "drei");
  CHECK(texts->text(3) == "");
  CHECK_FALSE(LanguagePack::unpack(pack, 4));
  // Without its last two bytes the compressed stream doesn't reach its end.
  CHECK_FALSE(LanguagePack::unpack(pack.substr(0, pack.size() - 2), 3));
}
