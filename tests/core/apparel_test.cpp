#include <gtest/gtest.h>

#include <cstring>
#include <string>

#include "pv/apparel/kit_designs.h"

namespace {
using namespace pv::apparel;

void countingBytes(void* out, std::size_t count) {
  static unsigned char next = 0;
  std::memset(out, next++, count);
}

std::string rewritten(const std::string& text) {
  const auto value = parseJson(text);
  return value ? writeJson(*value) : "fault";
}

TEST(apparel, jsonHasOneTextForOneValue) {
  const std::string deep(65, '['), closing(65, ']');
  const struct {
    std::string text, written;
  } cases[] = {{R"({"b":1,"a":2})", R"({"a":2,"b":1})"},
               {R"({"a":1,"a":2})", R"({"a":2})"},
               {" [ 1 , 2 ] ", "[1,2]"},
               {"[]", "[]"},
               {"{}", "{}"},
               {"[1,]", "fault"},
               {R"({"a":1,})", "fault"},
               {"[1] 2", "fault"},
               {"01x", "fault"},
               {"+1", "fault"},
               {".5", "fault"},
               {"1e", "fault"},
               {"tru", "fault"},
               {"007", "7"},
               {"1.0", "1"},
               {"1e3", "1000"},
               {"-0.5", "-0.5"},
               {"123.456", "123.456"},
               {"0.001234", "0.001234"},
               {"1.5e-5", "1.5e-05"},
               {"20000000000000000000", "2e+19"},
               {"1e15", "1000000000000000.0"},
               {"1e400", "null"},
               {deep + closing, deep + closing},
               {"[" + deep + closing + "]", "fault"},
               {deep + "1" + closing, "fault"},
               {R"("\ud83d\ude00\t\/")", "\"\xF0\x9F\x98\x80\\t/\""},
               {R"("\ude00")", "fault"},
               {R"("\ud83d")", "fault"},
               {"\"\t\"", "fault"},
               {R"("\b")", R"("\u0008")"}};
  for (const auto& c : cases) EXPECT_EQ(rewritten(c.text), c.written) << c.text;
  EXPECT_FALSE(JsonValue(1) == JsonValue(1.0));
}

// What this version doesn't know or can't read comes back where it was.
TEST(apparel, aDesignReadAndWrittenLosesNothing) {
  const char* const texts[] = {
      R"({"v":1})", R"({"c":{"jersey.body":"1E3B6B","later":5},"n":"Mine","v":3,"z":[1,2.5]})",
      R"({"l":[{"c":"FFFFFF","glow":true,"h":55,"s":"chest","t":"HI","x":-4},{"icon":"star"}],"v":1})",
      R"({"p":{"a":{"pos":130,"soft":130.5},"c":["FFB694"],"mode":"x","on":["jersey.body"],"t":"band"},"v":1})",
      R"({"o":{"sleeves":"long","zip":7},"p":{"t":5},"v":1})"};
  for (const char* const text : texts) {
    const auto design = parseKitDesign(text);
    ASSERT_TRUE(design) << text;
    EXPECT_EQ(kitDesignText(*design), text);
  }
  for (const KitPreset& preset : kitPresets()) {
    const auto read = parseKitDesign(kitDesignText(preset.design));
    EXPECT_TRUE(read && *read == preset.design) << preset.id;
  }
  for (const char* const text : {R"({"v":0})", R"({"v":"1"})", "{}", "[]", "{"})
    EXPECT_FALSE(parseKitDesign(text)) << text;

  KitDesign renamed = coachKitDesign();
  renamed.name = "Other";
  EXPECT_EQ(kitKey(renamed), kitKey(coachKitDesign()));
  EXPECT_NE(kitKey(renamed), kitKey(kitPresets()[0].design));
  EXPECT_EQ(parseHexColour("#aBcdEf"), 0xABCDEFu);
  EXPECT_FALSE(parseHexColour("12345"));
  EXPECT_FALSE(parseHexColour("12345 "));
}

TEST(apparel, storeKeepsWhatItCannotReadAndAlwaysHasSomethingToWear) {
  EXPECT_EQ(writeKitDesigns(*readKitDesigns("{}")), R"({"designs":[],"v":1,"worn":"preset:navy"})");
  const char* const damaged =
      R"({"designs":[{"d":{"v":1},"id":"a"},{"d":{},"id":"b"},7],"v":1,"worn":"gone","x":1})";
  auto store = readKitDesigns(damaged);
  ASSERT_TRUE(store);
  EXPECT_EQ(writeKitDesigns(*store), damaged);
  EXPECT_EQ(wornDesign(*store).name, "Navy");
  EXPECT_FALSE(readKitDesigns("[]"));

  store->worn = "a";
  const std::string second = addDesign(*store, KitDesign{}, countingBytes);
  const std::string third = addDesign(*store, KitDesign{}, countingBytes);
  EXPECT_EQ(second.size(), 8u);
  EXPECT_NE(second, third);
  EXPECT_TRUE(removeDesign(*store, "a"));
  EXPECT_EQ(store->worn, second);
  EXPECT_FALSE(removeDesign(*store, "a"));
  EXPECT_TRUE(removeDesign(*store, third) && removeDesign(*store, second));
  EXPECT_EQ(store->worn, "preset:navy");
  EXPECT_FALSE(findDesign(*store, "preset:"));
  EXPECT_FALSE(findDesign(*store, "navy"));

  for (const char* const name : {"Navy", "Navy 2"}) {
    KitDesign design;
    design.name = name;
    addDesign(*store, design, countingBytes);
  }
  EXPECT_EQ(uniqueDesignName(*store, "Navy"), "Navy 3");
  EXPECT_EQ(uniqueDesignName(*store, "Navy 2"), "Navy 2 2");
}

TEST(apparel, tourJerseysKeepTheRidersOwnShortsAndHelmet) {
  KitDesign own;
  own.colours = {{"jersey.front", 1}, {"helmet", 2}};
  own.pattern.emplace();
  const KitDesign points = tourJersey("points", &own);
  EXPECT_EQ(points.name, "Points jersey");
  EXPECT_EQ(designColour(points, "helmet"), 2);
  EXPECT_EQ(designColour(points, "jersey.front"), -1);
  EXPECT_EQ(designColour(points, "bibs.body"), -1);
  EXPECT_FALSE(points.pattern);
  EXPECT_EQ(tourJersey("kom", nullptr).pattern->kind, "dots");
  EXPECT_EQ(tourJersey("GC", nullptr).name, "Most combative");

  EXPECT_EQ(legacyColours({}), (std::vector<std::int32_t>{-1, -1, -1, -1, -1}));
  const std::vector<std::int32_t> colours = {0x112233, -1, 5, 6, 7};
  EXPECT_EQ(legacyColours(designFromLegacyColours(colours, "x")), colours);
}

}  // namespace
