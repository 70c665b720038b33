/*
 * Hands JSON answers about groups, standings and tours to their readers and compares what a rider
 * would be shown. The answers are deliberately untidy, with wrong types, missing fields and odd
 * order, and the readers must still come back with usable values instead of failing. Texts from
 * other riders are cleaned on their own in the first test.
 */
#include "pv/social/groups.h"

#include "pv/base/dates.h"
#include "pv/social/rider_text.h"
#include "pv/social/tour.h"
#include "support.h"

using namespace pv::social;

// What another rider wrote must not change what stands around it.
TEST(groups, textsOfOtherRidersAreBoundedAndPlain) {
  struct Row {
    const char* name;
    std::string text, shown;
  };
  const Row rows[] = {
      {"line ends", "a\nb\tc", "a b c"},
      {"control characters", "a\x01\x1B[31m\x7F\xC2\x85z", "a[31mz"},
      {"turned writing",
       "a\xE2\x80\xAE"
       "b\xE2\x81\xA6"
       "c",
       "abc"},
      {"other scripts stay", "Zoë 東京 🚴", "Zoë 東京 🚴"},
      {"cut between characters", "123456789é", "123456789"},
      {"invalid bytes", "a\xFF", "a\xEF\xBF\xBD"},
  };
  support::forEachRow(rows, [](const Row& row) {
    // The limit counts bytes. "123456789é" has 11, since the last letter takes two, so a cut at 10
    // would split it; the whole letter goes and nine characters stay.
    const std::size_t limit = row.text == "123456789é" ? 10 : 40;
    EXPECT_EQ(shownText(row.text, limit), row.shown);
  });
}

TEST(groups, aGroupsAnswerIsSorted) {
  // A post is feedback only with exactly that kind; one without a kind and one with an unknown
  // kind both land among the announcements.
  const GroupView view = readGroupView(pv::Json::parse(R"({
    "group": {"id": "g", "visibility": "Private", "members": 2.9, "owner": "yes"},
    "posts": [{"text": "1"}, {"text": "2", "kind": "feedback"}, {"text": "3", "kind": "new"}],
    "rides": [{"id": "late", "startsAt": 3e12, "world": "w"}, {"id": "a", "startsAt": 2e12}, {"id": "b", "startsAt": 2e12}],
    "creations": [{"id": "", "ref": "w", "title": "old"}, {"id": "s", "ref": "w", "title": "Loop", "by": "Tavi"}],
    "members": [{"id": "me"}, {"id": "u", "name": 5}]})"),
                                       "me");
  // Neither value is taken on trust: "Private" with a capital doesn't make the group private, and
  // the text "yes" is no true. A count of 2.9 loses its fraction.
  EXPECT_FALSE(view.group.isPrivate || view.group.owner);
  EXPECT_EQ(view.group.members, 2);
  EXPECT_EQ(view.announcements.size(), 2u);
  EXPECT_EQ(view.feedback.size(), 1u);
  ASSERT_EQ(view.rides.size(), 3u);
  // Sorted by start, though "late" came first in the answer. The two rides with equal times keep
  // the order they arrived in.
  EXPECT_EQ(view.rides[0].id + view.rides[1].id, "ab");
  // The ride names only its world "w". Title, shared id and sharer come from the creation that
  // refers to the same world, and the one with an empty id is passed over although it stands
  // first.
  EXPECT_EQ(view.rides[2].worldName + "/" + view.rides[2].sharedId + "/" + view.rides[2].sharedBy,
            "Loop/s/Tavi");
  EXPECT_TRUE(view.members[0].you && !view.members[1].you);
  EXPECT_EQ(view.members[1].name, "Rider");
  EXPECT_TRUE(readGroupView(pv::Json::parse("[1]"), "").members.empty());
}

TEST(groups, theNextRideIsTheEarliestThatHasAStart) {
  const auto line = [](const char* rides) { return nextRideLines(pv::Json::parse(rides)); };
  EXPECT_EQ(line(R"({"rides": [{"title": "No time"}]})"), "");
  const std::string next = line(
      R"({"rides": [{"title": "B", "startsAt": 2e12}, {"title": "A", "startsAt": 1e12, "riding": 1}, {}]})");
  EXPECT_EQ(next, "Next ride: A\n" + pv::eventTimeText(1e12) + " · 1 riding now");
}

TEST(groups, aStandingSaysWhatModeratorsDecided) {
  struct Row {
    const char *name, *standing, *text;
  };
  // Warnings count from a whole one, so 0.9 says nothing. A moderator's words get a full stop only
  // if they lack an end of their own, and a suspension is told instead of the warnings.
  const Row rows[] = {
      {"nothing", "{}", ""},
      {"less than one", R"({"warnings": 0.9})", ""},
      {"warned", R"({"warnings": 2, "warning": ""})",
       "A moderator sent you a warning. Please keep to the community guidelines."},
      {"words without an end", R"({"warnings": 1, "warning": "Keep it about the ride"})",
       "A moderator sent you a warning: Keep it about the ride. Please keep to the community guidelines."},
      {"words with one", R"({"warnings": 1, "warning": "Be kind!"})",
       "A moderator sent you a warning: Be kind! Please keep to the community guidelines."},
      {"suspended", R"({"suspended": true, "warnings": 3})",
       "Your account is suspended, so you cannot post, host, share or join for now. If you think this is a "
       "mistake, "
       "contact support."},
  };
  support::forEachRow(
      rows, [](const Row& row) { EXPECT_EQ(readStanding(pv::Json::parse(row.standing)).text, row.text); });
}

TEST(groups, aTourWithoutDetailsHasItsDefaults) {
  const SocialTour tour =
      readSocialTour(pv::Json::parse(R"({"seed": 4294967295, "stages": [{"tt": true}, 3]})"));
  EXPECT_EQ(tour.title + "/" + tour.ownerName, "Tour/A rider");
  EXPECT_EQ(tour.seed, -1);
  EXPECT_TRUE(tour.stages.size() == 2 && tour.stages[0].timeTrial && !tour.stages[1].timeTrial);
}
