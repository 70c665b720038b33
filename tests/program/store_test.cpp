#include "worlds/store/store.h"
#include "program/captures/sample_rider.h"

#include <thread>

#include "pv/base/file.h"
#include "pv/base/sha256.h"
#include "pv/base/text.h"
#include "pv/world/cache.h"
#include "standin/standin.h"
#include "toolbox/network.h"

namespace {

// The most one request asks for: 8,388,608 bytes. A file of 20,000,000 thus takes three, starting
// at 0, 8,388,608 and 16,777,216.
constexpr std::int64_t piece = 8 << 20;
const std::string url = "/worlds/a/world.bin";

// The pattern repeats every 97 bytes, which does not divide the piece size, so pieces that are
// swapped or written twice change the text. Another first character gives a file that differs in
// every byte.
std::string content(std::size_t size, char first) {
  std::string text(size, '\0');
  for (std::size_t i = 0; i < size; ++i) text[i] = static_cast<char>(first + i % 97);
  return text;
}

// A file that is missing can be told from an empty one by the text returned.
std::string readText(const std::string& path) {
  pv::Bytes bytes;
  return pv::readFile(path, bytes) ? std::string(bytes.begin(), bytes.end()) : "(missing)";
}

void write(const std::string& path, const std::string& text) {
  pv::makeParentDirs(path);
  ASSERT_TRUE(pv::writeFile(path, text));
}

// The request line as the server logs it. Both ends are included, as in an HTTP range: the first
// 10 bytes are 0-9.
std::string bytesOf(std::int64_t first, std::int64_t last) {
  return "GET " + url + " bytes=" + std::to_string(first) + "-" + std::to_string(last);
}

// A server with one package, and an empty cache.
struct Scene {
  // The file has to be there before the store asks for it. Both callbacks hold this, so a Scene
  // must stay where it was built.
  explicit Scene(std::size_t size) : served(content(size, 1)) {
    write(home.file("server" + url), served);
    server.emplace(home.file("server"));
    store.emplace(server->url(), home.file("cache"));
    store->onEvent = [this](const std::string& name, const pv::Json&) { events.push_back(name); };
    // Takes the place of the real wait: tests see the seconds that were asked for without spending
    // them.
    store->pause = [this](double seconds) { pauses.push_back(seconds); };
  }
  // Where a download grows until it is complete. The tests put the full size, as text, beside it
  // under the same name with ".total".
  std::string partial() const { return pv::partialPath(home.file("cache"), url); }

  // Declared first and so destroyed last: the server and the store both work in this folder.
  support::TemporaryHome home;
  std::string served;
  std::optional<support::StandIn> server;
  std::optional<pvw::Store> store;
  std::vector<std::string> events;
  std::vector<double> pauses;
};

// First in this file: later tests leave the process with a back-off.
TEST(store, whatComesWithTheProgramNeedsNoServer) {
  support::TemporaryHome home;
  write(home.file("content/worlds/a/world.bin"), "shipped");
  write(home.file("mine/world.bin"), "mounted");
  struct Row {
    const char* name;
    const char* path;
    bool cached, refresh;
    const char* text;
  };
  // The rows give the order: mounted, then cached, then shipped. Simply appended to the content
  // folder, the last two paths would reach mine/world.bin, which exists, so an empty text shows
  // that they were turned away and not merely missed.
  const Row rows[] = {
      {"shipped", "/worlds/a/world.bin", false, false, "shipped"},
      {"shipped, refreshed", "/worlds/a/world.bin", false, true, "shipped"},
      {"cached before shipped", "/worlds/a/world.bin", true, true, "cached"},
      {"mounted before all", "/worlds/own/world.bin", true, true, "mounted"},
      {"nowhere", "/worlds/b/world.bin", false, false, ""},
      {"out of the folder", "/worlds/../../mine/world.bin", false, false, ""},
      {"out by the other separator", "/worlds\\..\\..\\mine/world.bin", false, false, ""},
  };
  support::forEachRow(rows, [&](const Row& row) {
    // Each row has its own cache, or the "cached" of one row would answer the next.
    const std::string cache = home.file(std::string("cache of ") + row.name);
    // Names under .invalid never resolve, so whatever text arrives was on the disk.
    pvw::Store store("https://api.invalid", cache);
    store.contentFolder = home.file("content");
    store.mounts["/worlds/own/"] = home.file("mine");
    if (row.cached) write(pv::joinPath(cache, row.path), "cached");
    const auto path = store.fetch(row.path, row.refresh);
    EXPECT_EQ(path ? readText(*path) : "", row.text);
    EXPECT_FALSE(pvw::networkBackoffActive());
  });
}

TEST(store, downloads) {
  const std::string fromStart = bytesOf(0, piece - 1);
  const std::string whole = content(20'000'000, 1);
  const std::string other = content(9'000'000, 7);
  // One download: what lies on the disk before, what the server answers first, and what must come
  // of it. Requests and events are compared in full and in order, so an additional retry fails the
  // row too.
  struct Row {
    const char* name;
    std::size_t size;
    std::string partial, total;  // what an earlier run left
    std::string answers;
    // Left empty, no digest is checked.
    std::string sha256;
    bool arrives;
    std::vector<std::string> requests, events;
    std::string error;
  };
  // Once the size is known the last range stops at the end of the file. After a cut at 3,000,000
  // of 6,000,000 bytes it is not limited yet and runs to 11,388,607. A 403 is final on the first
  // request, but is tried again after a piece has arrived. An answer of 200 holds the file from
  // its start, so it replaces what was there, whatever range was asked for.
  const Row rows[] = {
      {"in three pieces",
       20'000'000,
       "",
       "",
       "[]",
       pv::sha256Hex(whole.data(), whole.size()),
       true,
       {fromStart, bytesOf(piece, 2 * piece - 1), bytesOf(2 * piece, 19'999'999)},
       {"net-package"},
       ""},
      {"a cut piece goes on where it ended",
       6'000'000,
       "",
       "",
       R"([{"cut": 3000000}])",
       "",
       true,
       {fromStart, bytesOf(3'000'000, 3'000'000 + piece - 1)},
       {"net-retry", "net-package"},
       ""},
      // What had been downloaded for an hour was thrown away.
      {"a server that is busy, or fails in the middle of a file, is asked again",
       20'000'000,
       "",
       "",
       R"([{"delay": 1}, {"status": 503}, {"status": 500}, {"status": 403}])",
       "",
       true,
       {fromStart, bytesOf(piece, 2 * piece - 1), bytesOf(piece, 2 * piece - 1),
        bytesOf(piece, 2 * piece - 1), bytesOf(piece, 2 * piece - 1), bytesOf(2 * piece, 19'999'999)},
       {"net-retry", "net-retry", "net-retry", "net-package"},
       ""},
      {"after a restart",
       20'000'000,
       whole.substr(0, 15'000'000),
       "20000000",
       "[]",
       "",
       true,
       {bytesOf(15'000'000, 19'999'999)},
       {"net-resumed", "net-package"},
       ""},
      {"a part of unknown size is not trusted", 1000, "rest", "", "[]", "", true, {fromStart}, {}, ""},
      {"a server without ranges replaces what was there",
       1000,
       whole.substr(0, 500),
       "1000",
       R"([{"status": 200, "body": "all of it"}])",
       "",
       true,
       {bytesOf(500, 999)},
       {},
       ""},
      {"cut by a server without ranges",
       1000,
       "",
       "",
       R"([{"status": 200, "body": "all of it", "cut": 3}, {"status": 200, "body": "all of it"}])",
       "",
       true,
       {fromStart, bytesOf(3, piece + 2)},
       {"net-retry"},
       ""},
      // The same bytes were appended for ever.
      {"a server that sends the first part again",
       1000,
       whole.substr(0, 500),
       "1000",
       R"([{"status": 206, "body": "first", "headers": {"Content-Range": "bytes 0-4/1000"}}])",
       "",
       true,
       {bytesOf(500, 999), fromStart},
       {},
       ""},
      {"an empty file",
       0,
       "",
       "",
       "[]",
       "",
       false,
       {fromStart, "GET " + url},
       {"net-error"},
       "empty file for " + url},
      // The bytes on disk belong to the old file: without a look at the size the two would be mixed.
      {"the file on the server has changed",
       9'000'000,
       other.substr(0, 1000),
       "5000",
       "[]",
       "",
       true,
       {bytesOf(1000, 4999), fromStart, bytesOf(piece, 8'999'999)},
       {"net-package"},
       ""},
      {"wrong digest",
       1000,
       "",
       "",
       "[]",
       "00",
       false,
       {fromStart},
       {"net-error"},
       "checksum mismatch for " + url},
      {"refused",
       1000,
       "",
       "",
       R"([{"status": 403}])",
       "",
       false,
       {fromStart},
       {"net-error"},
       "HTTP 403 for " + url},
  };
  support::forEachRow(rows, [&](const Row& row) {
    Scene scene(row.size);
    // Both files are written before the fetch, as if an earlier run had been stopped. A row may
    // have the part without its size.
    if (!row.partial.empty()) write(scene.partial(), row.partial);
    if (!row.total.empty()) write(scene.partial() + ".total", row.total);
    scene.server->queue(row.answers);
    pvw::Store::Fetch how;
    how.sha256 = row.sha256;
    const auto path = scene.store->fetchPackage(url, how);
    EXPECT_EQ(path.has_value(), row.arrives);
    if (path) {
      // In these rows the body comes from the queued answer and not from the served file.
      const bool replaced = row.answers.find("all of it") != std::string::npos;
      // Compared inside EXPECT_TRUE, so a mismatch does not print megabytes of text.
      EXPECT_TRUE(readText(*path) == (replaced ? "all of it" : scene.served));
      // Neither the part nor its ".total" may outlive a finished download.
      EXPECT_TRUE(pv::listFolder(scene.home.file("cache/partial")).empty());
    }
    EXPECT_EQ(scene.server->takeRequests(), row.requests);
    EXPECT_EQ(scene.events, row.events);
    EXPECT_EQ(scene.store->lastError, row.error);
  });
}

// Five of ten bytes are on the disk. The answer promises bytes 5-9 but its body is longer: only
// "67890" may be appended.
TEST(store, noMoreIsTakenThanWasAskedFor) {
  Scene scene(10);
  write(scene.partial(), "12345");
  write(scene.partial() + ".total", "10");
  scene.server->queue(
      R"([{"status": 206, "body": "67890 and on and on", "headers": {"Content-Range": "bytes 5-9/10"}}])");
  EXPECT_EQ(readText(scene.store->fetch(url, false).value()), "1234567890");
}

// A hotel's sign-in page took the place of a world's manifest, and the world was gone for good.
TEST(store, whatDoesNotServeReplacesNothing) {
  const std::string manifest = "/worlds/a/manifest.json", picture = "/textures/grass.jpg";
  // Each answer is bad in its own way: two carry status 200 and a whole body that is no complete
  // document, one is empty, one is cut and one is an error.
  const struct {
    const char* name;
    std::string path;
    const char* answer;
  } rows[] = {
      {"a page", manifest, R"([{"status": 200, "body": "<html>Please sign in</html>"}])"},
      {"half a document", manifest, R"([{"status": 200, "body": "{\"packages\": ["}])"},
      {"an empty picture", picture, R"([{"status": 200, "body": ""}])"},
      {"a cut one", picture, R"([{"status": 200, "body": "1234567890", "cut": 4}])"},
      {"a refusal", picture, R"([{"status": 503}])"},
  };
  support::forEachRow(rows, [](const auto& row) {
    // The older copy is in the cache, in the shipped folder, or nowhere. It must come back
    // unchanged, and without one there is no path at all.
    for (const std::string copy : {"cache", "content", ""}) {
      Scene scene(10);
      scene.store->contentFolder = scene.home.file("content");
      if (!copy.empty()) write(scene.home.file(copy + row.path), "{}");
      // Has to come before the queue is filled, or it would use up the answer meant for the case.
      scene.store->fetch("/none", false);  // any answer ends the back-off of the case before
      scene.server->queue(row.answer);
      const auto path = scene.store->fetch(row.path, true);
      EXPECT_EQ(path ? readText(*path) : "", copy.empty() ? "" : "{}") << copy;
    }
  });
}

// The reader decides what is damaged. When it refuses the cached copy, readFetched has to go on to
// the next source: the shipped file for a.jpg, the server for the package.
TEST(store, aCopyThatCannotBeReadMakesRoom) {
  Scene scene(10);
  scene.store->contentFolder = scene.home.file("content");
  write(scene.home.file("content/a.jpg"), "shipped");
  for (const char* damaged : {"", "no picture"}) {
    write(scene.home.file("cache/a.jpg"), damaged);
    write(scene.home.file("cache" + url), damaged);
    const auto read = [&](const std::string& path) {
      const std::string text = readText(path);
      return text == damaged ? std::nullopt : std::optional(text);
    };
    EXPECT_EQ(pv::readFetched(*scene.store, "/a.jpg", false, read), "shipped");
    EXPECT_EQ(pv::readFetched(*scene.store, url, false, read), scene.served);
  }
  // Only the cache makes room; the shipped file stays.
  EXPECT_EQ(readText(scene.home.file("content/a.jpg")), "shipped");
}

TEST(store, aServerThatStaysSilentIsAskedSevenTimes) {
  Scene scene(10);
  // More drops than tries, so the store gives up before the server would answer.
  scene.server->queue(R"([{"drop": true, "times": 100}])");
  EXPECT_FALSE(scene.store->fetch(url, false));
  // The wait doubles from 2 to 16 and then stays at 20. Seven tries have six pauses between them.
  EXPECT_EQ(scene.pauses, (std::vector<double>{2, 4, 8, 16, 20, 20}));
  // Six retries and the final error.
  EXPECT_EQ(scene.events.size(), 7u);
  EXPECT_EQ(scene.events.back(), "net-error");
  EXPECT_TRUE(pvw::networkBackoffActive());
  EXPECT_FALSE(scene.store->fetch("/worlds/a/other.bin", false));
  // While the back-off lasts, another file fails without a single pause.
  EXPECT_EQ(scene.pauses.size(), 6u) << "the next file waited as long again";
  // Any answer ends the back-off.
  support::StandIn other(scene.home.file("server"));
  pvw::Store store(other.url(), scene.home.file("cache2"));
  // Nothing is served under this name, so the fetch fails, but a refusal is an answer too. A
  // second server is used because the first still has drops queued.
  EXPECT_FALSE(store.fetch("/none", false));
  EXPECT_FALSE(pvw::networkBackoffActive());
}

// "There is no connection", read who had downloaded half of a world, as an answer before it had been lost.
TEST(store, aFileThatHasBegunToArriveIsAskedForAgain) {
  Scene scene(1000);
  // Starts the back-off by hand. On its own it would end the fetch at the first failure, but 300
  // bytes have arrived by then, so one pause of 2 s and another try follow.
  pvw::noteNetwork(pvw::Answered::no);
  scene.server->queue(R"([{"cut": 300}])");
  EXPECT_TRUE(scene.store->fetch(url, false)) << scene.store->lastError;
  EXPECT_EQ(scene.pauses, std::vector<double>{2});
}

TEST(store, aRefreshThatFailsLeavesTheOldCopy) {
  Scene scene(10);
  write(scene.home.file("cache" + url), "old");
  // A 404 is not tried again. As an older copy can be returned, there is no event either, and only
  // lastError tells of it.
  scene.server->queue(R"([{"status": 404}])");
  const auto path = scene.store->fetch(url, true);
  ASSERT_TRUE(path);
  EXPECT_EQ(readText(*path), "old");
  EXPECT_EQ(scene.events.size() + scene.pauses.size(), 0u);
  EXPECT_EQ(scene.store->lastError, "HTTP 404 for " + url);
  // The queued refusal is used up, so this refresh gets the real file.
  EXPECT_EQ(readText(scene.store->fetch(url, true).value()), scene.served);
}

// Both would have written into one partial file.
TEST(store, twoThreadsThatWantOneFileShareTheDownload) {
  Scene scene(100'000);
  // Holds the first answer back, so that the other thread asks while the download is under way.
  scene.server->queue(R"([{"delay": 400}])");
  std::optional<std::string> second;
  std::jthread other([&] {
    // A store of its own on the same cache folder: the sharing must work between stores, not just
    // inside one.
    pvw::Store store(scene.server->url(), scene.home.file("cache"));
    second = store.fetch(url, false);
  });
  const auto first = scene.store->fetch(url, false);
  // second is written by the other thread and may be read only after this.
  other.join();
  ASSERT_TRUE(first);
  EXPECT_EQ(first, second);
  EXPECT_EQ(readText(*first), scene.served);
  EXPECT_EQ(scene.server->takeRequests().size(), 1u);
}

// A page and what is made ahead for it ask at the same time: one of them took the older version for the newest.
TEST(store, aNewerVersionIsNewsForAllAndTakesThePlaceOfNone) {
  support::TemporaryHome home;
  const std::string path = "/worlds/a/manifest.json";
  const auto manifest = [](const char* version) {
    return pv::formatString(
        R"({"version": "%s", "packages": [{"name": "world.bin", "url": "/worlds/a/%s/world.bin"}]})", version,
        version);
  };
  write(home.file("cache" + path), manifest("older"));
  // Only the older version has its package on the disk.
  write(home.file("cache/worlds/a/older/world.bin"), "here");
  write(home.file("server" + path), manifest("newer"));
  support::StandIn server(home.file("server"));
  // Keeps the first refresh open long enough for the second to meet it.
  server.queue(R"([{"for": "GET", "delay": 500}])");
  std::string versions[2];
  const auto ask = [&](std::string& version) {
    pvw::Store store(server.url(), home.file("cache"));
    version = pv::jsonStringOr(pv::readJsonFile(store, path, true)["version"], "");
  };
  // std::thread copies its arguments, so the version needs std::ref to be written back.
  std::thread other(ask, std::ref(versions[0]));
  ask(versions[1]);
  other.join();
  for (const std::string& version : versions) EXPECT_EQ(version, "newer");
  pvw::Store offline("", home.file("cache"));
  // Both callers were told of the newer version, yet the local copy is still the manifest whose
  // package is here. Replacing it would leave a world that cannot be loaded without a network.
  EXPECT_EQ(readText(offline.localCopy(path).value_or("")), manifest("older"));
}

TEST(store, aStopEndsThePauseBetweenTwoTries) {
  Scene scene(10);
  std::stop_source stop;
  // Not the store of the scene: this one has the stop token, and its pause is the real one.
  pvw::Store store(scene.server->url(), scene.home.file("cache"), stop.get_token());
  std::vector<std::string> events;
  store.onEvent = [&](const std::string& name, const pv::Json&) {
    events.push_back(name);
    // Asked for within the event that comes before the pause. The single net-retry shows that no
    // second try followed, nor a net-error.
    stop.request_stop();
  };
  scene.server->queue(R"([{"drop": true, "times": 100}])");
  EXPECT_FALSE(store.fetch(url, false));
  EXPECT_EQ(events, std::vector<std::string>{"net-retry"});
}

TEST(store, worldsOfRidersComeWithTheSession) {
  Scene scene(10);
  pvw::Rider rider;
  pvw::signInSample(rider, {.token = "secret"});
  scene.store->setSocial(scene.server->url() + "/api/", rider);
  // The result is of no interest, as the server has no such file; the request in the log is what
  // counts.
  scene.store->fetch("/worlds/gen-1/a b.json", false);
  const std::vector<pv::Json> log = scene.server->takeLog();
  ASSERT_FALSE(log.empty());
  // The path goes below the social address, without a doubled slash after /api, and the space
  // becomes %20.
  EXPECT_EQ(pv::jsonStringOr(log[0]["target"], ""), "/api/social/v1/worlds/gen-1/a%20b.json");
  // The token of the signed-in rider travels in this header.
  EXPECT_EQ(support::StandIn::header(log[0], "x-pelvantir-session"), "secret");
}

}  // namespace
