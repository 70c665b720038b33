/*
 * Checks the text helpers mostly at their edges: where a cut falls inside a character, what
 * becomes of bytes that aren't UTF-8, and which input has to come back untouched. Literals with
 * non-ASCII characters are UTF-8 here, so the lengths and positions are bytes unless a call counts
 * code points. The tests share no state and can run in any order.
 */
#include "pv/base/text.h"

#include "support.h"

namespace {

using namespace std::string_literals;

TEST(text, formattedIsCutBetweenCharacters) {
  EXPECT_EQ(pv::formatString("%d %s", 7, "x"), "7 x");
  EXPECT_EQ(pv::formatString("%s", std::string(3000, 'a').c_str()), std::string(2047, 'a'));
  // The result holds at most 2047 bytes. The first euro sign takes bytes 2045 to 2047 and would
  // need 2048, so it is dropped whole. With one "a" less it ends exactly at 2047 and stays.
  const std::string euros = std::string(2045, 'a') + "€€";
  EXPECT_EQ(pv::formatString("%s", euros.c_str()), std::string(2045, 'a'));
  EXPECT_EQ(pv::formatString("%s", euros.substr(1).c_str()), std::string(2044, 'a') + "€");
}

TEST(text, changesBetweenEncodings) {
  const std::string all = "aé€😀";
  EXPECT_EQ(pv::toWide(all), u"aé€😀");
  EXPECT_EQ(pv::toUtf8(pv::toWide(all)), all);
  // Neither half of the pair has its partner beside it, so each becomes its own replacement
  // character and the x between them survives.
  EXPECT_EQ(pv::toUtf8(std::u16string{0xD83D, u'x', 0xDE00}), "\uFFFDx\uFFFD");
}

TEST(text, replacesInvalidBytes) {
  // The name is the input itself, which also labels the row when it fails.
  const struct {
    std::string name, valid;
  } rows[] = {
      {"é😀", "é😀"},
      {"a\xC3", "a\uFFFD"},                              // ends inside a character
      {"\x80z", "\uFFFDz"},                              // begins inside one
      {"\xC0\xAF", "\uFFFD\uFFFD"},                      // "/" in two bytes
      {"\xED\xA0\xBDz", "\uFFFDz"},                      // half of a pair
      {"\xF4\x90\x80\x80", "\uFFFD\uFFFD\uFFFD\uFFFD"},  // above the last character
      {"\xE2\x82é", "\uFFFD\uFFFDé"},
  };
  support::forEachRow(rows, [](const auto& row) {
    EXPECT_EQ(pv::validUtf8(row.name), row.valid);
    // A row whose two columns are equal is the valid one, so this expects true for the first row
    // and false for the others.
    EXPECT_EQ(pv::isUtf8(row.name), row.name == row.valid);
    // toWide has to replace the same bytes as validUtf8, or the two forms of one text would
    // differ.
    EXPECT_EQ(pv::toWide(row.name), pv::toWide(row.valid));
  });
}

TEST(text, mendsWhatIsNotUtf8) {
  const struct {
    std::string name, mended;
  } rows[] = {
      {"Gr\xF6\xDF"
       "e \x80",
       "Größe €"},                   // nothing in it is UTF-8: windows-1252
      {"Größ\xC3", "Größ\uFFFD"},    // cut inside a character
      {"a\xED\xA0\xBD", "a\uFFFD"},  // half of a pair, as stored texts may hold it
  };
  support::forEachRow(rows, [](const auto& row) { EXPECT_EQ(pv::mendUtf8(row.name), row.mended); });
}

TEST(text, isCutBetweenCharacters) {
  const std::string word = "né€😀s";  // characters begin at 0, 1, 3, 6 and 10
  // The entry at each limit is the last character start, or the end, that isn't beyond it. Limits
  // 3, 4 and 5 give 3, because the euro sign fills bytes 3 to 5, and limit 12 is past the end and
  // gives 11.
  const std::size_t cuts[] = {0, 1, 1, 3, 3, 3, 6, 6, 6, 6, 10, 11, 11};
  for (std::size_t limit = 0; limit < std::size(cuts); ++limit) {
    EXPECT_EQ(pv::truncateBytes(word, limit), word.substr(0, cuts[limit])) << limit;
  }
  EXPECT_EQ(pv::truncateCodePoints(word, 3), "né€");
  EXPECT_EQ(pv::truncateCodePoints(word, 9), word);
  // Counting code points doesn't mend anything: an unfinished character at the end stays as it is.
  EXPECT_EQ(pv::truncateCodePoints("ab\xE2", 3), "ab\xE2");
  EXPECT_EQ(pv::nextCharEnd(word, 3), 6u);
  EXPECT_EQ(pv::nextCharEnd(word, 50), word.size());
  EXPECT_EQ(pv::prevCharStart(word, 10), 6u);
  EXPECT_EQ(pv::prevCharStart(word, 0), 0u);
}

TEST(text, wordsAreTakenApart) {
  // Only ASCII letters change case, so Ä and ä keep theirs.
  EXPECT_EQ(pv::toLower("ÄBc"), "Äbc");
  EXPECT_EQ(pv::toUpper("äBc"), "äBC");
  EXPECT_TRUE(pv::equalsIgnoringCase("Content-Type", "content-type"));
  EXPECT_FALSE(pv::equalsIgnoringCase("a", "ab"));
  EXPECT_EQ(pv::trimText("\r\n a b\t"), "a b");
  EXPECT_EQ(pv::trimText(" \n"), "");
  EXPECT_EQ(pv::splitText(",a,,b", ','), (std::vector<std::string>{"", "a", "", "b"}));
  // Empty text still gives one empty part, not an empty list.
  EXPECT_EQ(pv::splitText("", ','), std::vector<std::string>{""});
}

TEST(text, replacedTextIsNotSearchedAgain) {
  // Each "a" of the input is replaced once. Searching the inserted text again would find a new "a"
  // each time and not end.
  EXPECT_EQ(pv::replaceAll("aaa", "a", "aa"), "aaaaaa");
  EXPECT_EQ(pv::replaceAll("oak-full-full", "-full", ""), "oak");
  EXPECT_EQ(pv::replaceAll("-fullx", "-full", ""), "x");
  EXPECT_EQ(pv::replaceAll("abc", "x", "y"), "abc");
}

TEST(text, percentCodesGoBothWays) {
  // The suffix s keeps the zero byte, which a plain literal would lose on its way into the string.
  const std::string odd = "a b/é%~\0"s;
  EXPECT_EQ(pv::percentEncode(odd), "a%20b%2F%C3%A9%25~%00");
  EXPECT_EQ(pv::percentEncode("a/b c", "/"), "a/b%20c");
  EXPECT_EQ(pv::percentDecode(pv::percentEncode(odd)), odd);
  // A percent sign without two hex digits after it stays as text, and the digits may be of either
  // case.
  EXPECT_EQ(pv::percentDecode("100%, %4, %zz, %e2%82%AC%"), "100%, %4, %zz, €%");
}

}  // namespace
