/*
 * Puts an edit document through its life: steps taken, undone and redone, written as text and read
 * back, and joined with a copy that went its own way. Further tests cover draft names and save
 * bodies, the asset search, and the placing of a document's objects in a scene. The documents draw
 * on one source of time and random bytes, kept in two variables here, so the order of calls
 * decides what they get. Results are mostly read back through the JSON form or the placements made
 * from it, not from the document's insides.
 */
#include <gtest/gtest.h>

#include <cstring>

#include "pv/edits/asset_library.h"
#include "pv/edits/edit_doc.h"
#include "pv/edits/ground_index.h"
#include "pv/edits/place_objects.h"

namespace {

using namespace pv;
using namespace pv::edits;

// Stands still unless a test moves it on.
std::int64_t clockMs = 1767225600000;  // the first second of 2026
// Raised before each request: the first gets bytes of 1, the next bytes of 2. Successive requests
// therefore differ, until the counter wraps after 256 of them.
unsigned char lastByte = 0;
const EditSource source = {
    .nowMs = [] { return clockMs; },
    .random = [](void* out, std::size_t count) { std::memset(out, ++lastByte, count); }};

PlacedObject crate(double lat = 60, double lon = 10) {
  return {.asset = "crate", .lat = lat, .lon = lon};
}

TEST(edits, everyStepCanBeTakenBack) {
  EditDoc doc("six-gap", source);
  std::vector<std::string> changed;
  doc.onChange = [&](const std::vector<std::string>& ids) {
    changed.insert(changed.end(), ids.begin(), ids.end());
  };
  const std::string id = doc.add(crate());
  // These three updates fold into one step, but not into the add before them: one undo leads from
  // 63 back to 60, and the object is still there.
  for (double lat : {61, 62, 63}) doc.update(id, crate(lat), EditDoc::Step::Continued);
  EXPECT_EQ(doc.find(id)->lat, 63);
  EXPECT_TRUE(doc.undo());
  EXPECT_EQ(doc.find(id)->lat, 60);  // one movement, one step
  EXPECT_TRUE(doc.redo());
  EXPECT_TRUE(doc.remove(id));
  EXPECT_FALSE(doc.remove(id));
  EXPECT_TRUE(doc.undo());
  const std::string copy = doc.duplicate(id, 2);
  // A degree of longitude shrinks with the cosine of the latitude: at 63 degrees it is about 50481
  // m, so 2 m to the east are some 0.0000396 degrees. The tolerance is about a twentieth of a
  // millimetre.
  EXPECT_NEAR(doc.find(copy)->lon - 10, 2 / (std::cos(63 * 3.14159265 / 180) * 111194.9), 1e-9);
  // Taking back the removal left it open to redo; the duplicate, a new step, drops it.
  EXPECT_FALSE(doc.canRedo());
  // One add, three updates, undo, redo, remove, undo and duplicate make nine. The second remove
  // found nothing and reports nothing, and folded updates still report one by one.
  EXPECT_EQ(changed.size(), 9u);

  const EditDoc again = EditDoc::parse(doc.text(EditDoc::History::With), source).value();
  EXPECT_EQ(again.text(EditDoc::History::With), doc.text(EditDoc::History::With));
  EXPECT_EQ(again.toJson(EditDoc::History::With)["revision"].asInt(), 9);
  EXPECT_FALSE(doc.toJson(EditDoc::History::Without)["cursor"]);
}

TEST(edits, documentsOfOthersKeepWhatIsUnknown) {
  // Here "x" lacks an asset, "b" and "u" are strange keys, the first history entry has an unknown
  // type, and the cursor points far beyond the two entries.
  const char* text =
      R"({"format":"pelvantir-edits/1","b":1.25,"objects":{"x":{"no":"asset"},"y":{"asset":"a","anchor":{"lat":1,"lon":60.123456789012345,"u":1}}},"history":[{"type":"?"},{"type":"meta.update","before":{"b":7}}],"cursor":99})";
  EditDoc doc = EditDoc::parse(text, source).value();
  // An object that can't be read still counts and stays in the document, but isn't among the
  // usable ones.
  EXPECT_EQ(doc.objectCount(), 2u);
  EXPECT_EQ(doc.objects().size(), 1u);
  // Writing an object back unchanged must neither round its longitude nor drop the key beside it.
  EXPECT_TRUE(doc.update("y", *doc.find("y")));
  const Json written = Json::parse(doc.text(EditDoc::History::With));
  EXPECT_EQ(written["objects"]["y"]["anchor"]["lon"].asNumber(), 60.123456789012345);
  EXPECT_EQ(written["objects"]["y"]["anchor"]["u"].asInt(), 1);
  // The cursor of 99 counts as the end of the history, so three steps can be undone: the update,
  // the meta.update, which puts 7 back into "b", and the unknown entry, which must not block the
  // way.
  EXPECT_TRUE(doc.undo() && doc.undo() && doc.undo());
  EXPECT_EQ(doc.toJson(EditDoc::History::Without)["b"].asInt(), 7);
  EXPECT_FALSE(EditDoc::parse(R"({"format": "other"})", source));
  EXPECT_FALSE(EditDoc::parse("{", source));
}

// Goes through the text, so the copy knows just what a reader of the written document would.
// Without history it has the objects but not the steps that led to them.
EditDoc copyOf(const EditDoc& doc, EditDoc::History history = EditDoc::History::With) {
  return EditDoc::parse(doc.text(history), source).value();
}

// "a60 b61": each object with its latitude.
std::string objectsOf(const EditDoc& doc) {
  std::string text;
  for (const EditPlacement& placed : readEditPlacements(doc.toJson(EditDoc::History::Without)))
    text += (text.empty() ? "" : " ") + placed.id + std::to_string(std::lround(placed.object.lat));
  return text;
}

TEST(edits, twoCopiesAreJoined) {
  const auto with = EditDoc::History::With, without = EditDoc::History::Without;
  using Change = void (*)(EditDoc&);
  const Change nothing = [](EditDoc&) {};
  const Change addC = [](EditDoc& doc) { doc.add(crate(), "c"); };
  const Change addD = [](EditDoc& doc) { doc.add(crate(), "d"); };
  const Change removeA = [](EditDoc& doc) { doc.remove("a"); };
  const Change moveA = [](EditDoc& doc) { doc.update("a", crate(70)); };
  const Change undo = [](EditDoc& doc) { doc.undo(); };
  // Continues the movement with which the setup ended, so the same step can differ between the two
  // copies.
  const Change dragOn = [](EditDoc& doc) { doc.update("b", crate(72), EditDoc::Step::Continued); };
  const struct {
    const char* name;
    Change here, there;
    EditDoc::History published;
    // What was moved here outlives its removal there. A removal there holds as long as the history
    // tells of it; without the history "a" comes back.
    const char* objects;
    // So many undos must lead from the joined document to theirs: joining puts the changes made
    // here on top. In the last case these are two, the new "c" and the returned "a".
    int steps;  // that joining added
  } cases[] = {
      {"nothing was changed", nothing, nothing, with, "a60 b61", 0},
      {"both placed something", addC, addD, with, "a60 b61 c60 d60", 1},
      {"one removed what the other left alone", addC, removeA, with, "b61 c60", 1},
      {"removed here", removeA, addD, with, "b61 d60", 1},
      {"moved here, removed there", moveA, removeA, with, "a70 b61", 1},
      {"a published step was taken back here", undo, addD, with, "a60 b60 d60", 1},
      {"the hand went on after a save", dragOn, addD, with, "a60 b72 d60", 1},
      {"a copy without its history", addC, addD, without, "a60 b61 c60 d60", 1},
      {"a copy without its history, removed there", addC, removeA, without, "a60 b61 c60", 2},
  };
  for (const auto& one : cases) {
    SCOPED_TRACE(one.name);
    EditDoc mine("w", source);
    mine.add(crate(), "a");
    mine.add(crate(), "b");
    mine.update("b", crate(61), EditDoc::Step::Continued);
    // Taken before either side changes, so both share the three steps of the setup.
    EditDoc theirs = copyOf(mine);
    ++clockMs;
    one.here(mine);
    one.there(theirs);
    EditDoc joined = join(mine, copyOf(theirs, one.published));
    EXPECT_EQ(objectsOf(joined), one.objects);
    for (int step = 0; step < one.steps; ++step) EXPECT_TRUE(joined.undo());
    EXPECT_EQ(objectsOf(joined), objectsOf(theirs));
  }
}

TEST(edits, drafts) {
  // Colon, slash and backslash would be trouble in a file name; each becomes a tilde.
  EXPECT_EQ(draftFileName("practice:a/b\\c"), "draft-practice~a~b~c.json");
  EXPECT_EQ(saveErrorText(500, "", "", "this PC"), "Not saved: the server answered 500.");
  // Pins the order of the keys too: the base comes before the document.
  EXPECT_TRUE(saveBody(EditDoc("w", source), -1).starts_with(R"({"base":-1,"doc":{"format":)"));
}

TEST(edits, assetsAreFound) {
  // The search ignores case and the spaces around it, and an empty category lets all through.
  // Below, a category that differs turns the asset away even when nothing is searched for.
  EXPECT_TRUE(assetMatches("Old oak", "tree", "", " OAK "));
  EXPECT_TRUE(assetMatches("Big one", "boulder", "", "rock"));  // by its category
  EXPECT_FALSE(assetMatches("Old oak", "tree", "Other", ""));
  EXPECT_EQ(assetThumbPath("card:birch/01"), "/assets/thumbs/card-birch--01.jpg");
}

// A square of 40 m at a height of 5 m, and a road along x through its middle.
SceneData stage() {
  SceneData data;
  data.refLat = 50;
  data.refLon = 8;
  TileMesh mesh;
  mesh.vertexCount = 4;
  mesh.positions = ownBytes(std::vector<float>{-20, 5, -20, 20, 5, -20, 20, 5, 20, -20, 5, 20});
  // Two triangles make the square; the third names vertex 9 where there are only 4, and must be
  // skipped without spoiling the rest.
  mesh.indices = {ownBytes(std::vector<std::uint16_t>{0, 1, 2, 0, 2, 3, 0, 1, 9}), false,
                  9};  // the last one is damaged
  data.ribbonTiles.push_back(mesh);
  // Runs from x = 0 to 495 at a height of 1, far beyond the square, so a height taken from the
  // road can be told from the ground's 5. Measuring needs the points in place.
  for (int i = 0; i < 100; ++i) data.roadLine.positions.push_back({float(i * 5), 1, 0});
  data.roadLine.measure();
  return data;
}

// Finds nothing, so whatever an asset has to load fails.
struct NoFiles : Files {
  std::optional<std::string> fetch(const std::string&, bool) override { return {}; }
};

TEST(edits, objectsStandOnTheGround) {
  const SceneData land = stage();
  EXPECT_EQ(GroundIndex(land).heightAt(3, 3), 5);
  EXPECT_FALSE(GroundIndex(land).heightAt(30, 3));

  const Json library = Json::parse(
      R"({"assets": [{"id": "c", "url": "/c.png", "type": "card", "kind": "tree"}, {"id": "m", "url": "/m.glb"}]})");
  EditDoc doc("w", source);
  const auto put = [&](const char* asset, double x, const char* mode = "terrain") {
    // The origin must be the reference point of the scene, or the objects land elsewhere.
    const LatLon at = localToLatLon({50, 8}, {.x = x, .z = 4});
    doc.add({.asset = asset, .lat = at.lat, .lon = at.lon, .mode = mode, .dy = 2});
  };
  put("c", 10);
  put("c", 260);  // beyond the ground, in another segment
  put("c", 12, "absolute");
  put("m", 10);
  put("m", 11);
  put("?", 10);
  NoFiles files;
  CreatorObjectsReport report;
  const CreatorBatches batches =
      placeCreatorObjects(land, doc.toJson(EditDoc::History::Without), library, files, report);
  ASSERT_EQ(batches.cards.size(), 2u);
  std::vector<float> heights;
  for (const CreatorCardBatch& batch : batches.cards) {
    for (const CardInstance& instance : batch.instances) heights.push_back(instance.position.y);
  }
  // On the ground 5 + 2 = 7, absolute just the 2, and beyond the ground the road's 1 + 2 = 3. The
  // far card was added second but comes last, as it lies in a batch of its own.
  EXPECT_EQ(heights, (std::vector<float>{7, 2, 3}));
  EXPECT_TRUE(batches.cards[0].castsShadows);
  // Counts assets, not objects: "m" is placed twice but fails once, and "c" is the other. Its
  // cards are placed all the same.
  EXPECT_EQ(report.failedAssets, 2);
  EXPECT_EQ(report.unknownAssets, 1);
  EXPECT_EQ(report.offGround, 1);
  EXPECT_EQ(report.notes.size(), 2u);
  EXPECT_EQ(readEditPlacements(makeSampleEdits(land, 0)).size(), 10u);
}

}  // namespace
