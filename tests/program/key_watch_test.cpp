#include "program/key_watch.h"

#include "platform/window.h"
#include "support.h"

namespace {

struct Row {
  const char* name;
  bool secret, full, control, printable;
  bool character;      // arrived
  const char* after;   // the field's text at the end; null: another field has the keyboard
  const char* reason;  // null: nothing was lost
};

TEST(key_watch, tellsALostKeyFromOneThatTypesNothing) {
  const Row rows[] = {
      {"typed", false, false, false, true, true, "aé", nullptr},
      {"no character came", false, false, false, true, false, "a", "no-char"},
      {"no character, focus moved", false, false, false, true, false, nullptr, "no-char"},
      {"character, focus moved", false, false, false, true, true, nullptr, nullptr},
      {"the field ignored it", false, false, false, true, true, "a", "not-inserted"},
      {"a full field", false, true, false, true, true, "a", nullptr},
      {"a password", true, false, false, true, false, "a", nullptr},
      {"a shortcut", false, false, true, true, false, "a", nullptr},
      {"an arrow", false, false, false, false, false, "a", nullptr},
  };
  support::forEachRow(rows, [](const Row& row) {
    pvw::KeyWatch watch;
    std::string field = "a", other;
    const platform::WindowEvent key = {
        .kind = platform::WindowEvent::Kind::KeyDown, .key = 'E', .scanCode = 8, .control = row.control};
    watch.keyDown(key, {&field, row.secret, row.full}, row.printable);
    if (row.character) watch.character();
    if (row.after) field = row.after;
    watch.settle(row.after ? &field : &other);
    const auto records = watch.takeRecords();
    ASSERT_EQ(records.size(), row.reason ? 1u : 0u);
    if (!row.reason) return;
    EXPECT_EQ(records[0].dump(),
              std::string(R"({"vk":69,"scan":8,"flags":0,"reason":")") + row.reason + "\"}");
  });
}

TEST(key_watch, describesFiveAndCountsAll) {
  pvw::KeyWatch watch;
  const std::string field;
  for (int i = 0; i < 7; ++i) watch.keyDown({.key = 'A'}, {&field}, true);  // each settles the one before
  EXPECT_EQ(watch.takeRecords().size(), 5u);
  EXPECT_EQ(watch.dropped(), 6);
}

}  // namespace
