#include "diagnostics/client_log.h"

#include "support.h"

namespace {

TEST(client_log, recordsWhatHappenedAndWhere) {
  pvw::ClientLog log;
  log.setRide("old-hill", "high");
  log.event("tap", pv::Json::object().set("t", 5).set("label", "Ride"));
  EXPECT_EQ(log.events().dump(), R"([{"t":5,"k":"tap","p":"/ride/old-hill","label":"Ride"}])");
}

TEST(client_log, aLongSessionStaysSmall) {
  pvw::ClientLog log;
  for (int i = 0; i < 1600; ++i) log.error("again");
  EXPECT_EQ(log.events().size(), 1500u);
}

}  // namespace
