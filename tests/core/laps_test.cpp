#include "pv/route/laps.h"

#include "support.h"

namespace {

TEST(laps, whatTheRiderIsTold) {
  struct Row {
    const char* name;
    const char* plan;
    double at;
    std::string banner, counter;  // empty: nothing is told
  };
  const char* const three = R"({"lines":[1000,2000,3000],"startD":0,"laps":1e999})";
  const char* const halfLap = R"({"lines":[400,1400,2400],"startD":0,"lapM":1000})";
  const Row rows[] = {
      {"first lap", three, 500, "3 LAPS TO GO", "LAP 1/3"},
      {"on a line", three, 1000, "2 LAPS TO GO", "LAP 2/3"},
      {"last lap", three, 2500, "FINAL LAP", "LAP 3/3"},
      {"a hair before the finish", three, 2999.9999995, "FINISH", "LAP 3/3"},
      {"a short first lap", halfLap, 0, "2½ LAPS TO GO", "LAP 1/3"},
      {"before the start", three, -0.5, "", ""},
      {"a line at the start is none", R"({"lines":[0,1000],"startD":0})", 10, "FINAL LAP", "LAP 1/1"},
      {"lines that go back", R"({"lines":[1000,900],"startD":0})", 10, "", ""},
      {"no lines", R"({"lines":[],"startD":0})", 10, "", ""},
      {"no start", R"({"lines":[1000]})", 10, "", ""},
  };
  support::forEachRow(rows, [](const Row& row) {
    const auto plan = pv::parseLapPlan(pv::Json::parse(std::string_view(row.plan)));
    const auto status = plan ? pv::lapStatus(*plan, row.at) : std::nullopt;
    EXPECT_EQ(status ? status->banner : "", row.banner);
    EXPECT_EQ(status ? status->counter : "", row.counter);
  });
}

}  // namespace
