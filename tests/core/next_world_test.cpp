#include "pv/world/next_world.h"

#include "pv/world/world_list.h"
#include "support.h"

namespace {

TEST(next_world, followsTheNumbersInTitles) {
  pv::WorldList list;
  for (const char* title : {"Alps 1: Start", "Alps 2: Pass", "Alps 12: Down", "Coast 1: Only", "Alps: 3",
                            "Lone3: Road", "7: Odd", "Twice 1: Here", "Twice 2: There", "Twice 2: Again"}) {
    list.worlds.emplace_back();
    list.worlds.back().id = list.worlds.back().title = title;
  }
  const struct {
    const char *name, *next;
  } rows[] = {
      {"Alps 1: Start", "Alps 2: Pass"},
      {"Alps 12: Down", "Alps 1: Start"},
      {"Alps 2: Pass", "Alps 1: Start"},
      {"Coast 1: Only", ""},
      {"Alps: 3", ""},
      {"Lone3: Road", ""},
      {"7: Odd", ""},
      {"nowhere", ""},
      {"Twice 2: There", "Twice 1: Here"},
      {"Twice 1: Here", "Twice 2: There"},
  };
  support::forEachRow(rows, [&](const auto& row) {
    const pv::WorldEntry* next = pv::findNumberedWorld(list, row.name);
    EXPECT_EQ(next ? next->id : "", row.next);
  });
}

TEST(next_world, countsOnInNames) {
  const struct {
    const char *name, *next;
  } rows[] = {{"tour-9", "tour-10"}, {"tour-09", "tour-10"}, {"tour", ""}, {"12", ""}, {"", ""}};
  support::forEachRow(rows, [](const auto& row) { EXPECT_EQ(pv::nextNumberedName(row.name), row.next); });
}

}  // namespace
