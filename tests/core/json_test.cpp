/*
 * Checks the JSON type from both ends: texts are parsed and written again, and numbers are
 * compared with what the C library prints and reads. The tables use the written form as the
 * expected result, so one row tests parser and writer together. Other tests cover shared copies,
 * questions of the wrong type, large objects and colours. The last one damages a text at every
 * place and only asks that parsing ends properly and that its result can be written and read again
 * unchanged.
 */
#include "pv/base/json.h"

#include <cmath>
#include <limits>

#include "support.h"

namespace {

using pv::Json;

struct Row {
  std::string name;     // the text
  std::string outcome;  // written again without blanks, or the parser's message
};

// An empty message is the sign of success, so a failed row shows the parser's words where the
// document would stand.
std::string parsedAgain(const std::string& text) {
  std::string error;
  const Json document = Json::parse(text, &error);
  return error.empty() ? document.dump() : error;
}

std::string repeated(const std::string& part, int count) {
  std::string text;
  while (count-- > 0) text += part;
  return text;
}

TEST(json, parses) {
  // The parser is more lenient than the standard: leading zeros, a plus sign, ".5" and "5." are
  // read. A repeated key keeps its first place but takes the last value. Numbers too large for a
  // double are written as null. Nesting ends at 200, and a value inside the innermost bracket
  // already counts as one level more. Half a surrogate pair becomes the replacement character, and
  // bytes that aren't UTF-8 are read as Latin-1.
  const Row rows[] = {
      {" { \"b\" : [ 1 ,\t2.5\r\n] , \"a\" : { } } ", R"({"b":[1,2.5],"a":{}})"},
      {R"({"a":1,"b":2,"a":3})", R"({"a":3,"b":2})"},
      {"\xEF\xBB\xBF{}", "{}"},
      {"null", "null"},
      {"[true,false,null]", "[true,false,null]"},
      {"", "unexpected end"},
      {" \n", "unexpected end"},
      {"[1", "expected ',' or ']'"},
      {"[1,", "unexpected end"},
      {"[1,]", "unexpected character"},
      {"[1 2]", "expected ',' or ']'"},
      {"{\"a\" 1}", "expected ':'"},
      {"{\"a\":1 \"b\":2}", "expected ',' or '}'"},
      {"{,", "expected string"},
      {"truex", "trailing data"},
      {"tru", "unexpected character"},
      // numbers
      {"[01,+5,.5,5.,-0,1e3,1E-2]", "[1,5,0.5,5,-0,1000,0.01]"},
      {"[1e999,-1e999,1e-999]", "[null,null,0]"},
      {"[9007199254740993,123456789012345678901234567890]", "[9.00719925e+15,1.23456789e+29]"},
      {"-", "bad number"},
      {"+-1", "bad number"},
      {"1e", "bad number"},
      {"1.2.3", "bad number"},
      {"nan", "unexpected character"},
      {repeated("1", 63), "1.11111111e+62"},
      {repeated("1", 70), "trailing data"},
      // strings
      {R"("\b\f\n\r\t\/\\\"\x")", R"("\u0008\u000c\n\r\t/\\\"x")"},
      {R"("\u0041\u00e9\u20AC\uD83D\uDE00")", "\"A\xC3\xA9\xE2\x82\xAC\xF0\x9F\x98\x80\""},
      {R"("\ud83d")", "\"\uFFFD\""},
      {R"("\ud83d\n.....")", "\"\uFFFD\\n.....\""},
      {"{\"Gr\xF6\xDF"
       "e\":\"H\xF6he\"}",
       R"({"Größe":"Höhe"})"},  // written before texts were mended
      {R"("\u00g0")", "bad \\u"},
      {R"("\u00)", "bad \\u"},
      {"\"a", "unterminated string"},
      {"\"a\\", "bad escape"},
      // nesting
      {repeated("[", 200) + repeated("]", 200), repeated("[", 200) + repeated("]", 200)},
      {repeated("[", 200) + "1" + repeated("]", 200), "too deep"},
      {repeated("[", 100000), "too deep"},
  };
  support::forEachRow(rows, [](const Row& row) { EXPECT_EQ(parsedAgain(row.name), row.outcome); });
}

TEST(json, writesNumbers) {
  // Whole numbers below 9e15 are written out in full; others get nine significant digits, so
  // 0.9999999999 rounds up to 1. JSON has no word for nan or infinity, and both become null.
  const struct {
    const char* name;
    double value;
  } rows[] = {
      {"2.5", 2.5},
      {"-0", -0.0},
      {"-7", -7},
      {"0.1", 0.1},
      {"3.14159265", 3.14159265358979},
      {"1000000000000000", 1e15},
      {"8999999999999999", 8999999999999999},
      {"9e+15", 9e15},
      {"1e+20", 1e20},
      {"0.0001", 0.0001},
      {"1e-05", 0.00001},
      {"1.5e-07", 0.00000015},
      {"1", 0.9999999999},
      {"10.0000001", 10.00000005},
      {"123456.789", 123456.789},
      {"null", std::nan("")},
      {"null", -std::numeric_limits<double>::infinity()},
  };
  support::forEachRow(rows, [](const auto& row) { EXPECT_EQ(Json(row.value).dump(), row.name); });
}

// The writer's own way of finding nine digits against the C library's.
TEST(json, writesEveryMagnitudeAsPrintfDoes) {
  // A fixed start gives the same numbers in every run, so a failure can be repeated. The
  // multiplication is meant to wrap around in 64 bits.
  std::uint64_t random = 1;
  char expected[40];
  for (int i = 0; i < 200000; ++i) {
    random = random * 6364136223846793005u + 1442695040888963407u;
    // The upper 53 bits fill a double exactly; divided by 2 to the power of 53 and shifted, they
    // lie from -0.5 up to but not including 0.5.
    const double mantissa = static_cast<double>(random >> 11) / 9007199254740992.0 - 0.5;
    const double wide = std::ldexp(mantissa, static_cast<int>(random % 160) - 80);
    // Few decimals, as in real documents; these also end in ties when the tenth digit is a 5.
    const double narrow = std::round(mantissa * 1e10) / std::pow(10.0, static_cast<double>(random % 10));
    for (const double value : {wide, narrow}) {
      // Whole numbers are left out, because up to 9e15 they are written with all their digits and
      // would differ from nine-digit printing.
      if (value == std::floor(value)) continue;
      std::snprintf(expected, sizeof expected, "%.9g", value);
      ASSERT_EQ(Json(value).dump(), expected) << std::hexfloat << value;
    }
  }
}

TEST(json, readsNumbersToTheLastBit) {
  std::uint64_t random = 7;
  char text[40];
  for (int i = 0; i < 200000; ++i) {
    random = random * 6364136223846793005u + 1442695040888963407u;
    const double value = std::ldexp(static_cast<double>(random >> 11), static_cast<int>(random % 200) - 150);
    // Between 5 and 17 digits are tried. Seventeen are enough to name one double exactly, fewer
    // give texts that lie between two of them and must be rounded the right way.
    std::snprintf(text, sizeof text, "%.*g", 5 + i % 13, value);
    ASSERT_EQ(Json::parse(text).asNumber(), std::strtod(text, nullptr)) << text;
  }
}

TEST(json, indents) {
  const Json document = Json::parse(R"({"a":[1,{}],"b":[]})");
  EXPECT_EQ(document.dump(2), "{\n  \"a\": [\n    1,\n    {}\n  ],\n  \"b\": []\n}");
  // An indent of 0 still breaks the lines, unlike dump() without one. Empty objects and arrays
  // stay on one line in both forms.
  EXPECT_EQ(document.dump(0), "{\n\"a\": [\n1,\n{}\n],\n\"b\": []\n}");
}

TEST(json, copiesSeeEachOthersChanges) {
  // What [] returns refers to the same object or array, so changes through it or through the copy
  // "list" show up in the document. A missing key gives a value of its own: setting something on
  // it leaves the document as it was.
  Json document = Json::parse(R"({"inner":{"n":1},"list":[]})");
  document["inner"].set("n", 2).set("m", 3);
  Json list = document["list"];
  list.push(1).push("two");
  document["missing"].set("n", 1);
  EXPECT_EQ(document.dump(), R"({"inner":{"n":2,"m":3},"list":[1,"two"]})");

  Json other = list;
  // Setting a key on an array makes this one variable an object. It lets go of the shared array,
  // which keeps its two entries.
  other.set("now", "an object");
  EXPECT_EQ(list.size(), 2u);
  EXPECT_EQ(other.dump(), R"({"now":"an object"})");
}

TEST(json, answersByType) {
  const Json document = Json::parse(R"({"yes":true,"two":2,"one":1,"text":"5","far":1e300,"part":-2.9})");
  // size() is 0 for an object, however many keys it has. Numbers and booleans answer for each
  // other only where nothing is lost: true is 1 and 1 is true, but 2 is no boolean and the text
  // "5" no number.
  EXPECT_EQ(document.size(), 0u);
  EXPECT_EQ(document["yes"].asNumber(), 1);
  EXPECT_EQ(document["one"].asBool(), true);
  EXPECT_EQ(document["two"].asBool(), std::nullopt);
  EXPECT_EQ(document["two"].asString(), std::nullopt);
  EXPECT_EQ(document["text"].asNumber(), std::nullopt);
  // Too large for 64 bits, so the largest value is given instead of an undefined conversion.
  // Fractions are cut towards zero, -2.9 to -2, and nan gives 0.
  EXPECT_EQ(document["far"].asInt(), std::numeric_limits<std::int64_t>::max());
  EXPECT_EQ(document["part"].asInt(), -2);
  EXPECT_EQ(document["missing"].numberOr(7), 7);
  // Asking further into something that isn't there gives null at each step, so a chain needs no
  // checks in between.
  EXPECT_EQ(document["yes"]["deeper"].at(3).type(), Json::Null);
  EXPECT_EQ(Json(std::nan("")).asInt(), 0);
}

// An object with many keys finds them another way than a small one.
TEST(json, largeObjectsKeepOrderAndUniqueKeys) {
  Json document = Json::object();
  std::vector<std::string> keys;
  // 37 and 100 share no factor, so this gives a hundred different keys in a mixed order, which
  // sorting would disturb.
  for (int i = 0; i < 100; ++i) keys.push_back("k" + std::to_string(i * 37 % 100));
  for (int round = 0; round < 2; ++round) {
    for (std::size_t i = 0; i < keys.size(); ++i)
      document.set(keys[i], i + 1000 * static_cast<std::size_t>(round));
  }
  EXPECT_EQ(document.keys(), keys);
  // "k37" is made at i = 1, and the second round wrote 1 + 1000 over it without moving the key.
  EXPECT_EQ(document["k37"].asInt(), 1001);
  EXPECT_EQ(document["k100"].type(), Json::Null);
}

TEST(json, readsColours) {
  const pv::float3 fallback = {9, 9, 9};
  EXPECT_EQ(pv::jsonColor(Json::parse("[2,true,0.5,\"x\"]"), fallback), fallback);
  // A list must have three entries. They are taken as they stand, with true as 1 and the 2 not cut
  // to 1.
  EXPECT_EQ(pv::jsonColor(Json::parse("[2,true,0.5]"), fallback), (pv::float3{2, 1, 0.5f}));
  EXPECT_EQ(pv::jsonColor(Json::parse("[1,1]"), fallback), fallback);
  // A single number holds a byte each for red, green and blue in sRGB and is made linear: 0x80 is
  // 0.502 and becomes 0.216, while 0x01 lies on the straight part near black, where the value is
  // divided by 12.92.
  const pv::float3 colour = pv::jsonColor(Json(0xFF8001), fallback);
  EXPECT_EQ(colour.x, 1);
  EXPECT_NEAR(colour.y, 0.21586f, 1e-5f);
  EXPECT_NEAR(colour.z, 1 / 255.0f / 12.92f, 1e-8f);
}

// Whatever arrives, parsing ends within the text: the sanitizer watches. Each text lies in memory of its own
// size, so that one byte too far is seen.
TEST(json, survivesDamage) {
  const std::string whole = R"({"a":[1.5e3,-2,true,null],"b\u00e9\ud83d\ude00":"\n\\x","c":{"d":false}})";
  // The outer brace closes with the last character, so every shorter piece is incomplete and must
  // give a message. Length 0 hands over an empty vector, whose pointer may be null.
  for (std::size_t length = 0; length < whole.size(); ++length) {
    const std::vector<char> cut(whole.begin(), whole.begin() + static_cast<std::ptrdiff_t>(length));
    std::string error;
    Json::parse(cut.data(), cut.size(), &error);
    EXPECT_NE(error, "") << length;
  }
  for (std::size_t at = 0; at < whole.size(); ++at) {
    for (int byte = 0; byte < 256; ++byte) {
      std::vector<char> changed(whole.begin(), whole.end());
      changed[at] = static_cast<char>(byte);
      const std::string text = Json::parse(changed.data(), changed.size()).dump();
      // Some changes leave valid JSON and others don't, so no particular result is expected. What
      // was written once must come out the same when read and written again.
      ASSERT_EQ(Json::parse(text).dump(), text);
    }
  }
}

}  // namespace
