// The rules that all exchanges with services follow.
#include "support.h"
#include "toolbox/due.h"
#include "toolbox/network.h"

namespace {

using pvw::Reply;

TEST(exchanges, whatCameOfARequest) {
  constexpr const char* page = "\n<!DOCTYPE html><html>Welcome to the hotel";
  const struct {
    const char* name;
    int status;
    const char *type, *body;
    Reply reply;
    bool somebodyElses = false;  // for the rider there was no answer
  } rows[] = {
      {"a document", 200, "application/json", "{}", Reply::taken},
      {"nothing behind it", 204, "", "", Reply::taken},
      {"some words", 201, "text/plain", "Thanks", Reply::taken},
      {"a road", 200, "application/gpx+xml", "<?xml version=\"1.0\"?><gpx/>", Reply::taken},
      {"a hotel's page", 200, "", page, Reply::silent, true},
      {"a page by its type", 200, "Text/HTML; charset=utf-8", "Please sign in", Reply::silent, true},
      {"the way to one", 302, "", "", Reply::silent, true},
      {"no session", 401, "", "", Reply::signedOut},
      {"the service's no", 403, "", R"({"message":"No."})", Reply::refused},
      {"a proxy's no", 403, "", page, Reply::failed},
      {"too large, a gateway says", 413, "text/html", page, Reply::refused},
      {"too slow", 408, "", "", Reply::silent},
      {"too many", 429, "text/html", page, Reply::silent},
      {"a fault", 500, "text/html", page, Reply::failed},
      {"nobody behind the gateway", 502, "text/html", page, Reply::silent},
      {"no room left", 507, "", "", Reply::refused},
      {"the network wants a sign-in", 511, "text/html", page, Reply::silent, true},
  };
  support::forEachRow(rows, [](const auto& row) {
    platform::HttpResult answer = {.end = platform::HttpEnd::complete,
                                   .head = {row.status, {{"content-type", row.type}}}};
    EXPECT_EQ(pvw::replyOf(answer, row.body), row.reply);
    EXPECT_EQ(pvw::statusOf(answer, row.reply), row.somebodyElses ? 0 : row.status);
    answer.end = platform::HttpEnd::bodyFailed;
    EXPECT_EQ(pvw::replyOf(answer, row.body), Reply::silent) << "half an answer";
    answer.end = platform::HttpEnd::stopped;
    EXPECT_EQ(pvw::replyOf(answer, row.body), Reply::refused) << "longer than anybody reads";
  });
}

TEST(exchanges, threeFailuresInARowAreTheServices) {
  std::vector<std::string> waiting = {"a", "b", "c", "d"};
  const auto itself = [](const std::string& one) { return one; };
  pvw::Turn turn(1000);
  std::string last;
  for (const std::string& one : waiting) {
    if (!turn.goesOn()) break;
    turn.heard(Reply::failed);
    last = one;
  }
  EXPECT_EQ(last, "c");
  EXPECT_EQ(turn.end(false).worst, Reply::silent);
  pvw::beginBehind(waiting, last, itself);
  EXPECT_EQ(waiting.front(), "d");
}

TEST(exchanges, whenATurnIsDue) {
  pvw::Due due({600, 30});
  EXPECT_TRUE(due.now(0)) << "the first one";
  const auto turn = [&](double seconds, Reply worst, bool gotSomewhere) {
    EXPECT_TRUE(due.now(seconds));
    due.began();
    EXPECT_FALSE(due.now(seconds + 1e6)) << "one at a time";
    due.ended(seconds, worst, gotSomewhere);
  };
  turn(0, Reply::silent, false);
  EXPECT_FALSE(due.now(29));
  turn(31, Reply::silent, true);
  EXPECT_FALSE(due.now(31 + 59));
  turn(31 + 61, Reply::taken, false);
  EXPECT_FALSE(due.now(92 + 119)) << "it got nowhere";
  due.want();
  turn(93, Reply::taken, true);
  EXPECT_FALSE(due.now(93 + 599));
  EXPECT_TRUE(due.now(93 + 601));
}

// The rider's FTP reached the account ten minutes after the network was back.
TEST(exchanges, whatWaitsForTheLineIsDueWithTheFirstAnswer) {
  pvw::Due due({600, 30});
  const auto findsNobody = [&](double seconds) {
    due.began();
    pvw::noteNetwork(pvw::Answered::notByThisOne);
    due.ended(seconds, Reply::silent, false);
  };
  for (const double seconds : {0, 31, 92}) findsNobody(seconds);
  EXPECT_FALSE(due.now(93));
  pvw::noteNetwork(pvw::Answered::yes);
  EXPECT_TRUE(due.now(93));
  findsNobody(93);
  pvw::noteNetwork(pvw::Answered::yes);
  EXPECT_FALSE(due.now(94)) << "others are answered: its service is down, and asked less and less often";
}

}  // namespace
