/*
 * The tests follow a kit design from its text to the painted garment. Texts are parsed and written
 * back, designs are held in a store that knows which one is worn, and a manifest resolves a design
 * into fills, pattern geometry, marks and notes about what it can't show. The composer then turns
 * a resolved kit and a garment map into pixels, which are probed at places given in metres. Most
 * tests build their own small manifest or map, while the test of the cast reads the real asset
 * files. The edits a user makes to patterns and marks are tested last.
 */
#include <gtest/gtest.h>

#include <cstring>
#include <string>

#include "pv/apparel/club_kits.h"
#include "pv/apparel/compose.h"
#include "pv/apparel/kit_designs.h"
#include "pv/apparel/kit_edits.h"
#include "pv/base/file.h"
#include "pv/base/json.h"
#include "pv/races/persona.h"
#include "support.h"

namespace {
using namespace pv::apparel;

// Stands in for a random source: a call fills the whole buffer with one value and the next call
// uses the value after it. Ids made from two calls in a row therefore differ, and a run gives the
// same bytes again. The counter is shared by the whole program and wraps after 256 calls.
void countingBytes(void* out, std::size_t count) {
  static unsigned char next = 0;
  std::memset(out, next++, count);
}

// Bare "fault" can't be mistaken for a result, since a JSON string would be written with its
// quotes.
std::string rewritten(const std::string& text) {
  const auto value = parseJson(text);
  return value ? writeJson(*value) : "fault";
}

TEST(apparel, jsonHasOneTextForOneValue) {
  // The nesting limit is 65 levels and counts the innermost value too. 65 empty arrays inside one
  // another pass, but a 66th array, or a number inside the 65th, is refused.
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
  // The integer and the floating-point number are different values, although the table has the
  // text 1.0 written as 1.
  EXPECT_FALSE(JsonValue(1) == JsonValue(1.0));
}

// What this version doesn't know or can't read comes back where it was.
TEST(apparel, aDesignReadAndWrittenLosesNothing) {
  // The texts already have sorted keys and no spaces, as the writer gives them, so they can be
  // compared exactly. They put unknown members at several depths, and values of an unexpected type
  // under known keys, such as 130.5 among the pattern's parameters.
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
  // Presets are compared as values after a round trip. The test of read comes first, so a failed
  // parse is reported with the preset's id and isn't dereferenced.
  for (const KitPreset& preset : kitPresets()) {
    const auto read = parseKitDesign(kitDesignText(preset.design));
    EXPECT_TRUE(read && *read == preset.design) << preset.id;
  }
  // A design needs a version that is a number above zero. Without it, a well-formed object is
  // refused just like an array or broken text.
  for (const char* const text : {R"({"v":0})", R"({"v":"1"})", "{}", "[]", "{"})
    EXPECT_FALSE(parseKitDesign(text)) << text;

  // The key ignores the name and follows the look, so a renamed copy shares the key of the design
  // it came from.
  KitDesign renamed = coachKitDesign();
  renamed.name = "Other";
  EXPECT_EQ(kitKey(renamed), kitKey(coachKitDesign()));
  EXPECT_NE(kitKey(renamed), kitKey(kitPresets()[0].design));
  // The hash sign is optional and case doesn't matter, but there must be six digits: a trailing
  // space doesn't count as the sixth.
  EXPECT_EQ(parseHexColour("#aBcdEf"), 0xABCDEFu);
  EXPECT_FALSE(parseHexColour("12345"));
  EXPECT_FALSE(parseHexColour("12345 "));
}

TEST(apparel, storeKeepsWhatItCannotReadAndAlwaysHasSomethingToWear) {
  EXPECT_EQ(writeKitDesigns(*readKitDesigns("{}")), R"({"designs":[],"v":1,"worn":"preset:navy"})");
  // Only the first of the three entries is a readable design: the second has no version and the
  // third is a number. The worn id matches none of them.
  const char* const damaged =
      R"({"designs":[{"d":{"v":1},"id":"a"},{"d":{},"id":"b"},7],"v":1,"worn":"gone","x":1})";
  auto store = readKitDesigns(damaged);
  ASSERT_TRUE(store);
  // Writing keeps the unknown worn id, and only the lookup falls back to Navy. Reading a store
  // therefore doesn't change the user's choice on disk.
  EXPECT_EQ(writeKitDesigns(*store), damaged);
  EXPECT_EQ(wornDesign(*store).name, "Navy");
  EXPECT_FALSE(readKitDesigns("[]"));

  // Taking away the worn design hands "worn" to the next readable one, past the two damaged
  // entries that stand between "a" and the added designs.
  store->worn = "a";
  const std::string second = addDesign(*store, KitDesign{}, countingBytes);
  const std::string third = addDesign(*store, KitDesign{}, countingBytes);
  EXPECT_EQ(second.size(), 8u);
  EXPECT_NE(second, third);
  EXPECT_TRUE(removeDesign(*store, "a"));
  EXPECT_EQ(store->worn, second);
  EXPECT_FALSE(removeDesign(*store, "a"));
  // The order matters: the third goes while the second is worn, then the second goes as the last
  // readable design, which leaves the preset.
  EXPECT_TRUE(removeDesign(*store, third) && removeDesign(*store, second));
  EXPECT_EQ(store->worn, "preset:navy");
  // A preset is found only by its prefix and id together, so neither half alone will do.
  EXPECT_FALSE(findDesign(*store, "preset:"));
  EXPECT_FALSE(findDesign(*store, "navy"));

  for (const char* const name : {"Navy", "Navy 2"}) {
    KitDesign design;
    design.name = name;
    addDesign(*store, design, countingBytes);
  }
  // The search goes on until a number is free: "Navy" and "Navy 2" are taken, so 3 is next. A name
  // that already ends in a number is treated as a whole and gets its own suffix.
  EXPECT_EQ(uniqueDesignName(*store, "Navy"), "Navy 3");
  EXPECT_EQ(uniqueDesignName(*store, "Navy 2"), "Navy 2 2");
}

TEST(apparel, tourJerseysKeepTheRidersOwnShortsAndHelmet) {
  KitDesign own;
  // One colour lies on the jersey and one off it. Only the helmet's may survive, and the rider's
  // pattern must go as well, or it would be drawn over the tour jersey.
  own.colours = {{"jersey.front", 1}, {"helmet", 2}};
  own.pattern.emplace();
  const KitDesign points = tourJersey("points", &own);
  EXPECT_EQ(points.name, "Points jersey");
  EXPECT_EQ(designColour(points, "helmet"), 2);
  // -1 means that the design sets no colour for the region.
  EXPECT_EQ(designColour(points, "jersey.front"), -1);
  EXPECT_EQ(designColour(points, "bibs.body"), -1);
  EXPECT_FALSE(points.pattern);
  // The rider's own design is optional, and null is accepted.
  EXPECT_EQ(tourJersey("kom", nullptr).pattern->kind, "dots");
  EXPECT_EQ(tourJersey("GC", nullptr).name, "Most combative");

  // The older form is a list of five colours in a fixed order with -1 for one not set. The gap in
  // second place must survive the way there and back.
  EXPECT_EQ(legacyColours({}), (std::vector<std::int32_t>{-1, -1, -1, -1, -1}));
  const std::vector<std::int32_t> colours = {0x112233, -1, 5, 6, 7};
  EXPECT_EQ(legacyColours(designFromLegacyColours(colours, "x")), colours);
}

// Sleeves follow the body and cuffs follow them, darker; gloves may be left out.
GarmentManifest smallManifest() {
  // Several entries are odd on purpose: no "D" among the fields, a panel that is a number, a
  // variant without values and a slot that takes no kind of mark. The tests below rely on them.
  return *parseGarmentManifest(R"({"format":"pelvantir-garment-map/1","mapVersion":"t","fields":["X","H"],
    "patterns":{"band":{},"gradient":{}},
    "regions":[{"id":"body","default":"#1e3b6b"},{"id":"sleeves","inherit":"body"},
               {"id":"cuffs","inherit":"sleeves","tone":-0.5,"trim":true},
               {"id":"gloves","skinUnless":{"gloves":"on"}},{"id":"helmet","via":"repaint"}],
    "variants":{"gloves":{"values":["on","off"]},"none":{"values":[]}},
    "slots":[{"id":"chest"},{"id":"badge","kinds":[]}],
    "panels":[{"region":"body"},7,{"region":"sleeves"}],"space":{"torso":{"H":[0.1,0.8]}}})");
}

TEST(apparel, regionsFollowEachOther) {
  const GarmentManifest manifest = smallManifest();
  // The unreadable panel keeps its place under an empty name. If it were dropped, the sleeves
  // would move from index 2 to 1 and texels that store panel numbers would get the wrong region.
  EXPECT_EQ(manifest.panels, (std::vector<std::string>{"body", "", "sleeves"}));
  // The chest lies at 0.6 of the torso's height: 0.1 + 0.6 * (0.8 - 0.1) = 0.52.
  EXPECT_DOUBLE_EQ(manifest.torso.chestHeight, 0.52);
  EXPECT_EQ(manifest.resolve({}).fills.at("sleeves").rgb, 0x1E3B6Bu);

  KitDesign design;
  design.colours["body"] = 0x808080;
  design.variants["gloves"] = "off";
  ResolvedKit kit = manifest.resolve(design);
  // Tone -0.5 halves the channels, 0x80 to 0x40. The source is the region that the colour was set
  // on, two steps up the chain, not the sleeves in between.
  EXPECT_EQ(kit.fills.at("cuffs").rgb, 0x404040u);
  EXPECT_EQ(kit.fills.at("cuffs").source, "body");
  EXPECT_EQ(kit.fills.at("gloves").mode, ResolvedKit::Fill::skin);
  EXPECT_EQ(kit.fills.at("helmet").mode, ResolvedKit::Fill::unpainted);
  design.colours["body"] = 0x202020;  // too dark to get darker
  // Halving 0x20 would give 0x10, hardly different from the body, so the trim turns lighter
  // instead.
  EXPECT_EQ(manifest.resolve(design).fills.at("cuffs").rgb, 0x323232u);

  EXPECT_FALSE(parseGarmentManifest(R"({"format":"pelvantir-garment-map/2","mapVersion":"t","regions":[]})"));
  EXPECT_FALSE(parseGarmentManifest(R"({"format":"pelvantir-garment-map/1","mapVersion":"","regions":[]})"));
}

TEST(apparel, whatAMapCannotShowIsNoted) {
  const GarmentManifest manifest = smallManifest();
  KitDesign design;
  design.colours["cape"] = 1;
  design.variants = {{"gloves", "red"}, {"hood", "up"}};
  design.pattern = KitPattern{.kind = "gradient"};  // needs "D"
  design.marks.resize(2);
  design.marks[0].slot = "wing";
  design.marks[1].slot = "badge";
  const ResolvedKit kit = manifest.resolve(design);
  // The notes are compared in order: variants, colours, pattern, then marks. The second mark's
  // slot exists but takes no kinds, so its kind is noted and not its slot.
  EXPECT_EQ(kit.notes, (std::vector<std::string>{"variant:gloves=red", "variant:hood=up", "region:cape",
                                                 "pattern:gradient", "slot:wing", "mark-kind:text"}));
  EXPECT_EQ(kit.pattern, PatternKind::solid);

  KitPattern band = {.kind = "band", .on = {"body"}, .params = {{"pos", 9000}}};
  design = {};
  design.pattern = band;
  // Of the six marks one is blank, and four of the other five are kept.
  for (int i = 0; i < 6; ++i) design.marks.push_back({.text = i == 0 ? "  " : "A"});
  const ResolvedKit banded = manifest.resolve(design);
  EXPECT_EQ(banded.patternRegions, (std::set<std::string>{"body", "sleeves"}));  // cuffs are trim
  // Positions are thousandths of the torso's height. 9000 is limited to 900, which gives 0.1 + 0.9
  // * 0.7 = 0.73.
  EXPECT_NEAR(banded.patternGeometry[0], 0.1 + 0.9 * 0.7, 1e-9);
  EXPECT_EQ(banded.marks.size(), 4u);
  // Switching the body off takes the sleeves along, because they had the pattern only by following
  // it.
  band.off = {"body"};
  design.pattern = band;
  EXPECT_TRUE(manifest.resolve(design).patternRegions.empty());
}

TEST(apparel, printedTextsAreVisibleCharacters) {
  // The limit is 18 characters, and R is the eighteenth letter.
  EXPECT_EQ(cleanMarkText("ABCDEFGHIJKLMNOPQRSTUVWXY"), "ABCDEFGHIJKLMNOPQR");
  // A control character, a zero-width space and a byte that isn't valid UTF-8 are dropped without
  // leaving a gap.
  EXPECT_EQ(cleanMarkText("A\x01\u200B B\xFF"), "A B");
  const std::string accented = "e\u0301";  // one character of two
  std::string eighteen;
  // These 18 visible characters are 36 code points in 54 bytes. A limit that counted either would
  // cut the text too early, perhaps between a letter and its accent.
  for (int i = 0; i < 18; ++i) eighteen += accented;
  EXPECT_EQ(cleanMarkText(eighteen + "x"), eighteen);
}

TEST(apparel, damagedGarmentFilesAreRefused) {
  // Two by two pixels of four one-byte channels need exactly these 16 bytes.
  const GarmentImage image = {2, 2, 4, 1, 1, std::vector<std::uint8_t>(16, 9)};
  const pv::Bytes file = writeGarmentImage(image);
  GarmentImage read;
  ASSERT_TRUE(readGarmentImage(file, read));
  EXPECT_EQ(read.bytes, image.bytes);
  // The width starts at byte 4 and the height at byte 8, low byte first. 0xFF in byte 7 therefore
  // sets the width's sign bit, and 3 in byte 8 claims a row that the data doesn't hold.
  const struct {
    const char* name;
    std::size_t byte;
    unsigned char value;
  } damages[] = {{"magic", 0, 'Q'}, {"one row more", 8, 3}, {"negative width", 7, 0xFF}, {"huge", 22, 0x7F}};
  support::forEachRow(damages, [&](const auto& damage) {
    pv::Bytes bad = file;
    bad[damage.byte] = damage.value;
    EXPECT_FALSE(readGarmentImage(bad, read));
  });

  pv::Bytes uv = writeClothUv({{{1, 0.5f, 0.5f}}, {{2, 0, 0}, {3, 0, 0}}});
  EXPECT_EQ(readClothUv(uv).size(), 2u);
  // Losing one byte spoils only the second list of corners; the complete first one is still
  // returned.
  uv.resize(uv.size() - 1);
  EXPECT_EQ(readClothUv(uv).size(), 1u);

  std::vector<pv::RiderModel::SkinnedVertex> vertices(2), out;
  std::vector<std::uint32_t> indices;
  // Corners are a vertex number and a texture position. The fourth equals the second in all three
  // values and so reuses index 1, while the third shares a vertex with the first but not its
  // position.
  EXPECT_TRUE(buildClothMesh(vertices, {{0, 0, 0}, {1, 0, 0}, {0, 1, 0}, {1, 0, 0}}, out, indices));
  EXPECT_EQ(indices, (std::vector<std::uint32_t>{0, 1, 2, 1}));  // a corner on two sides of a seam is two
  // Vertex 2 is one past the end of the two vertices.
  EXPECT_FALSE(buildClothMesh(vertices, {{2, 0, 0}}, out, indices));
}

// A wall 1 m wide and high, seen from ahead, as a garment of one panel.
GarmentMap wall() {
  GarmentMap map;
  map.manifest = *parseGarmentManifest(R"({"format":"pelvantir-garment-map/1","mapVersion":"t",
    "fields":["X","H","D"],"patterns":{"band":{},"split":{}},"regions":[{"id":"wall"}],
    "panels":[{"region":"wall"}],"space":{"torso":{"H":[0,1]}},
    "slots":[{"id":"chest","regions":["wall"],"origin":[0,0.5,0],"across":[1,0,0],"up":[0,1,0],"out":[0,0,1],
              "room":0.5,"capMax":1}]})");
  map.metresAcross = 1;
  constexpr int side = 64;
  // All zeros: every texel belongs to panel 0, the wall.
  map.regions = {side, side, 1, 1, 1, std::vector<std::uint8_t>(side * side)};
  map.material = {1, 1, 4, 1, 1, {255, 255, 255, 255}};
  map.coords = {side, side, 4, 2, 1, {}};
  for (int i = 0; i < side * side; ++i) {
    // Texel centres in metres: x runs from about -0.49 to 0.49, and y falls from about 0.99 in the
    // first row to 0.01 in the last, because rows count from the top.
    const float x = (static_cast<float>(i % side) + .5f) / side - .5f;
    const float y = 1 - (static_cast<float>(i / side) + .5f) / side;
    for (const float metres : {x, y, 0.0f, 0.0f}) {
      // Coordinates are stored as unsigned 16-bit steps around 32768, low byte first, so that
      // negative metres fit. Zero metres becomes the bytes 0 and 128.
      const auto stored = static_cast<int>(metres * coordinateSteps) + 32768;
      map.coords.bytes.push_back(static_cast<std::uint8_t>(stored & 255));
      map.coords.bytes.push_back(static_cast<std::uint8_t>(stored >> 8));
    }
  }
  return map;
}

// A band that no pattern kind has, or a jersey that no club knows, would ride in one plain colour and nobody would say.
TEST(apparel, theCastWearsClubsDesignsThatTheGarmentsShow) {
  const auto asset = [](const char* name) {
    pv::Bytes text;
    EXPECT_TRUE(pv::readFile(pv::joinPath(support::sourceFolder(), "assets", name), text));
    return std::string(text.begin(), text.end());
  };
  const auto garments = parseGarmentManifest(asset("apparel/garment-map.json"));
  ASSERT_TRUE(garments);
  for (const KitDesign& club : clubKits()) {
    const ResolvedKit kit = garments->resolve(club);
    // The message is built only when the check fails, so front() isn't called on an empty list.
    EXPECT_TRUE(kit.notes.empty()) << club.name << ": " << kit.notes.front();
    EXPECT_EQ(kit.marks.size(), club.marks.size()) << club.name;
  }
  const auto cast = pv::races::readPersonas(pv::Json::parse(asset("personas.json")));
  // Without this an empty cast would pass, as the loop would check nobody.
  ASSERT_FALSE(cast.empty());
  for (const pv::races::Persona& rider : cast) EXPECT_TRUE(clubKitOf(rider.jersey)) << rider.name;
}

TEST(apparel, paintedWhereTheBodyIs) {
  GarmentMap map = wall();
  KitDesign design;
  design.colours["wall"] = 0x808080;
  TextAtlas texts;
  const ComposeOptions options = {.size = 128, .alpha = ComposeOptions::Alpha::print};
  std::vector<std::uint8_t> pixels;
  // The design is resolved anew for each picture, so changes to the design or the map's manifest
  // take effect at the next call.
  const auto paint = [&] { pixels = composeApparel(map, map.manifest.resolve(design), texts, options); };
  // Takes metres on the wall and gives the red channel there. For (0, 0.5) that is row 64, column
  // 64 of 128. y must be above 0 and x below 0.5, or the index leaves the picture.
  const auto red = [&](double x, double y) {
    return int{
        pixels[(static_cast<std::size_t>((1 - y) * 128) * 128 + static_cast<std::size_t>((x + .5) * 128)) *
               4]};
  };

  paint();
  EXPECT_EQ(red(0, .5), 129);  // stored colours are read with another curve than they are written
  // Centre 0.5 and width 0.2 put the band between 0.4 and 0.6 m, so 0.58 is inside and 0.62
  // outside.
  design.pattern =
      KitPattern{.kind = "band", .colours = {0xFF0000}, .params = {{"pos", 500}, {"width", 200}}};
  design.pattern->on = {"wall"};
  paint();
  EXPECT_EQ(red(0, .5), 255);
  EXPECT_EQ(red(0, .58), 255);
  EXPECT_EQ(red(0, .62), 129);
  design.pattern->kind = "split";
  paint();
  EXPECT_EQ(red(.2, .9), 255);
  EXPECT_EQ(red(-.2, .9), 129);
  // The design doesn't choose gloves, so the region now counts as bare skin.
  map.manifest.regions[0].skinUnless["gloves"] = "on";
  paint();
  EXPECT_EQ(red(.2, .9), red(-.2, .9)) << "a pattern stays on bare skin";
  // The wall must be cloth again for the printing below.
  map.manifest.regions[0].skinUnless.clear();

  // One line, filled all over: 1000 pixels wide where capitals have 80, so it shrinks to its slot's room.
  design.pattern.reset();
  design.marks = {{.text = "A", .colour = 0, .height = 100}};
  texts.count = 1;
  texts.pixels.assign(std::size_t{TextAtlas::width} * TextAtlas::height, 255);
  texts.capHeight[0] = 80;
  texts.textWidth[0] = 1000;
  paint();
  // Shrunk to 0.5 m and centred on the slot, the line reaches from -0.25 to 0.25, so 0.2 is
  // printed and 0.3 isn't.
  EXPECT_EQ(red(.2, .5), 0);
  EXPECT_EQ(red(.3, .5), 129);
  EXPECT_EQ(pixels[3], 0);  // no print in the corner
}

TEST(apparel, aPatternRestsAndComesBack) {
  const GarmentManifest& garments = legacyGarmentManifest();
  const auto choose = [&](KitDesign& design, const char* kind) {
    choosePattern(design, *findPatternKind(kind), garments);
  };
  KitDesign design;
  choose(design, "solid");
  EXPECT_EQ(design, KitDesign()) << "solid makes no pattern";
  choose(design, "band");
  EXPECT_EQ(design.pattern->on, std::vector<std::string>{"jersey.body"});
  EXPECT_EQ(design.pattern->colours.size(), 2u);
  EXPECT_EQ(design.pattern->params.size(), findPatternKind("band")->params.size());

  // Setting index 3 when there are two colours fills the skipped index 2 with white.
  setPatternColour(design, 3, 0x123456);
  EXPECT_EQ(design.pattern->colours, (std::vector<std::uint32_t>{0xF2F2F2, 0x15171A, 0xFFFFFF, 0x123456}));
  togglePatternRegion(design, "jersey.body", true);
  // The flag decides, not the earlier state: a second call with true leaves the region off and
  // doesn't list it twice.
  togglePatternRegion(design, "jersey.body", true);
  EXPECT_EQ(design.pattern->off, std::vector<std::string>{"jersey.body"});
  // A copy, because the design itself goes through solid and back. Colours, parameters and
  // switched-off regions must all return with the band.
  const KitPattern before = *design.pattern;
  choose(design, "solid");
  choose(design, "band");
  EXPECT_EQ(*design.pattern, before);
}

TEST(apparel, newWordsGoWhereNoneAre) {
  GarmentManifest garments;
  for (const char* const id : {"chest", "hidden", "back"}) garments.slots.emplace_back().id = id;
  // The slot in the middle isn't offered, so new marks pass over it. Once both others are taken,
  // the third mark goes to the first slot again.
  garments.slots[1].offered = false;
  KitDesign design;
  std::string places;
  for (int i = 0; i < 3; ++i) {
    addMark(design, garments);
    places += design.marks.back().slot + " ";
  }
  EXPECT_EQ(places, "chest back chest ");
}

}  // namespace
