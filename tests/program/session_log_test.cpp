#include "program/session_log.h"

#include "platform/clock.h"
#include "program/app.h"
#include "pv/base/file.h"
#include "standin/standin.h"
#include "wait.h"

namespace {

// A run that stayed offline, or got an error, used to lose the crash for good.
TEST(session_log, aCrashStaysUntilTheServerHasTakenIt) {
  const support::TemporaryHome home;
  support::StandIn server("");
  server.queue(R"([{"for":"POST /api/client-log","status":500}])");
  const std::string record = pv::joinPath(pvw::crashesDirectory(), "crash-1.json");
  ASSERT_TRUE(pv::writeFileAtomically(record, R"({"code":"0xC0000005"})"));

  const auto app = std::make_unique<pvw::App>();
  app->log.enabled = true;
  app->log.sender.connect(server.url(), false);
  app->sessionLog.crashes = pvw::logCrashReports(app->log);
  pvw::sendLog(*app, "crash");
  EXPECT_TRUE(app->log.sender.waitIdle(support::patience));
  pvw::sendLog(*app, "interval");
  EXPECT_TRUE(pv::isFile(record)) << "the first answer was an error";
  pvw::endSessionLog(*app, platform::nowSeconds() + 20);
  EXPECT_FALSE(pv::isFile(record));

  const std::vector<pv::Json> requests = server.takeLog();
  ASSERT_EQ(requests.size(), 2u);
  EXPECT_EQ(requests[1]["json"]["events"].at(0)["code"].asString(), "0xC0000005");
}

}  // namespace
