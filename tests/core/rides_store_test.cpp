/*
 * Saves, lists, marks and deletes ride records in a temporary folder and checks what is left on
 * disk. A ride is a JSON file named by its id, with an optional .fit file beside it. The store
 * reads the folder itself, so files put there by other means are met by list() too.
 */
#include "pv/rides/store.h"

#include "support.h"

namespace {

pv::Json record(const char* id, double startedAt) {
  return pv::Json::object().set("id", id).set("started_at", startedAt);
}

std::string ids(const std::vector<pv::Json>& records) {
  std::string text;
  for (const pv::Json& one : records) text += one["id"].asString().value_or("?") + " ";
  return text;
}

void save(pv::RideStore& store, const pv::Json& ride, const pv::Bytes& fit = {}) {
  std::string error;
  EXPECT_TRUE(store.save(ride, fit, error)) << error;
}

TEST(rides_store, order) {
  support::TemporaryHome home;
  // The folder does not exist yet and its name ends in two slashes; listing it must simply give
  // nothing.
  pv::RideStore store(home.file("rides//"));
  EXPECT_TRUE(store.list().empty());
  save(store, record("ab", 1));
  save(store, record("b", 3));
  save(store, record("a", 1));
  save(store, record("c", 2).set("synced", 1));
  save(store, pv::Json::object().set("id", "none"));
  // Newest first, equal times by id, and no time at all last. The unsynced list runs the other way
  // round and leaves out c.
  EXPECT_EQ(ids(store.list()), "b c a ab none ");
  EXPECT_EQ(ids(store.listUnsynced()), "none ab a b ");
  // Marks the ride as synced and as owned by u1, which is why removeAllOf takes only b below.
  EXPECT_TRUE(store.markTaken("b", "u1"));
  EXPECT_EQ(ids(store.listUnsynced()), "none ab a ");
  save(store, record("other", 9).set("owner", "u2"));
  // Rides without an owner are offered to u1 as well, but not those of u2.
  EXPECT_EQ(ids(store.listUnsynced("u1")), "none ab a ");
  EXPECT_EQ(pv::withoutLocalKeys(*store.load("b")).dump(), R"({"started_at":3})") << "what the account gets";
  store.removeAllOf("u1");
  EXPECT_EQ(ids(store.list()), "other c a ab none ");
}

TEST(rides_store, whatIsNoRideStaysOnDisk) {
  support::TemporaryHome home;
  pv::RideStore store(home.path());
  save(store, record("a", 1));
  // An id that differs from the file's name, a text that breaks off, and an id with a dot, which
  // is not listed although it matches its name.
  const std::pair<const char*, const char*> others[] = {
      {"x.json", R"({"id":"y"})"}, {"half.json", R"({"id":"ha)"}, {"a.b.json", R"({"id":"a.b"})"}};
  for (const auto& [name, text] : others) ASSERT_TRUE(pv::writeFile(home.file(name), std::string_view(text)));
  EXPECT_EQ(ids(store.list()), "a ");
  for (const auto& [name, text] : others) EXPECT_TRUE(pv::isFile(home.file(name))) << text;
}

TEST(rides_store, anIdNamesNoOtherFile) {
  support::TemporaryHome home;
  // Lies just outside the store's folder, where the id ../settings would lead.
  ASSERT_TRUE(pv::writeFile(home.file("settings.json"), std::string_view("{}")));
  pv::RideStore store(home.file("rides"));
  std::string error;
  for (const char* id : {"", "../settings", "a/b", "a b", "ä"}) {
    EXPECT_FALSE(store.save(record(id, 1), {}, error)) << id;
    EXPECT_FALSE(store.remove(id));
    EXPECT_FALSE(store.load(id));
  }
  EXPECT_EQ(error, "the record has no valid id");
  EXPECT_FALSE(pv::isValidRideId(std::string(65, 'a')));
  EXPECT_TRUE(pv::isFile(home.file("settings.json")));
}

TEST(rides_store, withoutItsFileNoRecord) {
  support::TemporaryHome home;
  pv::RideStore store(home.path());
  // The slash at the end makes the path itself a parent, so a.fit becomes a folder and the ride's
  // file cannot be written.
  pv::makeParentDirs(store.fitPath("a") + "/");  // a folder in the file's place
  std::string error;
  EXPECT_FALSE(store.save(record("a", 1), {1, 2, 3}, error));
  EXPECT_EQ(error, "A folder named “a.fit” is where a file should be.");
  EXPECT_TRUE(store.list().empty());
}

// An upload saved the record back that it had read minutes earlier.
TEST(rides_store, aDeletedRideDoesNotReturn) {
  support::TemporaryHome home;
  pv::RideStore store(home.path());
  save(store, record("a", 1), {1});
  const std::vector<pv::Json> before = store.list();
  EXPECT_TRUE(store.remove("a"));
  // Must fail and write nothing, or the deleted record would come back.
  EXPECT_FALSE(store.markTaken("a", "u1"));
  EXPECT_TRUE(store.list().empty());
  EXPECT_FALSE(store.loadFit("a"));
  // A missing key would count as true and fail, so the listed record has to carry an explicit
  // false.
  EXPECT_FALSE(before[0]["synced"].asBool().value_or(true));  // what was handed out stays as it was
}

}  // namespace
