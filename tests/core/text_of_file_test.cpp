/*
 * Raw bytes in several encodings go through textOfFile, and the UTF-8 that comes out is compared
 * with the text expected. The rows cover a byte order mark, UTF-16 known by its zero bytes alone,
 * a declared encoding that is right, wrong or unknown, and bytes that declare nothing.
 */
#include "pv/base/text_of_file.h"

#include "support.h"

namespace {

using namespace std::string_literals;

TEST(text_of_file, anyEncodingBecomesUtf8) {
  // The declaration comes out unchanged, still naming the old encoding, so both sides of a row are
  // built with it.
  const auto declared = [](const std::string& encoding, const std::string& text) {
    return "<?xml version='1.0' encoding='" + encoding + "'?>" + text;
  };
  const struct {
    std::string name, bytes, text;
  } rows[] = {
      {"UTF-8", "Größe 😀", "Größe 😀"},
      {"UTF-8 with its mark", "\xEF\xBB\xBFGröße", "Größe"},
      {"UTF-16, low byte first",
       "\xFF\xFE"
       "G\0\xF6\0=\xD8\0\xDE"s,
       "Gö😀"},
      {"UTF-16, high byte first", "\xFE\xFF\0G\0\xF6"s, "Gö"},
      {"UTF-16 without a mark", "<\0\xF6\0>\0"s, "<ö>"},
      {"UTF-16 that ends inside a character", "\xFF\xFEG\0\xF6"s, "G"},
      {"declared",
       declared("ISO-8859-2",
                "\xB3\xF3"
                "d\xBC"),
       declared("ISO-8859-2", "łódź")},
      {"declared with capitals", declared("Windows-1251", "\xCC\xE8\xF0"), declared("Windows-1251", "Мир")},
      {"declared, and wrong", declared("ISO-8859-1", "Größe"), declared("ISO-8859-1", "Größe")},
      {"declared as what it is not",
       declared("UTF-8",
                "Gr\xF6\xDF"
                "e"),
       declared("UTF-8", "Größe")},
      {"an encoding that nobody knows", declared("windows-125/../x", "\xF6"),
       declared("windows-125/../x", "ö")},
      {"nothing said", "[COURSE HEADER]\nFILE NAME = H\xF6he \x96 1",
       "[COURSE HEADER]\nFILE NAME = Höhe – 1"},
      {"nothing", "", ""},
  };
  support::forEachRow(rows, [](const auto& row) {
    EXPECT_EQ(pv::textOfFile(row.bytes), row.text);
    // Text that is already UTF-8 must pass unchanged, even under a declaration that says
    // ISO-8859-2. Otherwise a second reading would garble it.
    EXPECT_EQ(pv::textOfFile(row.text), row.text);
  });
}

}  // namespace
