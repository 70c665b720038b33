/*
 * Runs the finished program as a process of its own and judges it by its output and exit code.
 * Each test has a temporary home, and the tests that need a display get one from xvfb-run. Where
 * two things must happen in order, the shell scripts poll for a file or a log line instead of
 * sleeping for a fixed time.
 */
#include "gpu_support.h"
#include "standin/standin.h"
#include "support.h"
#include "toolbox/options.h"

namespace {

using support::Finished;
using support::run;

TEST(start, whatNeedsNoWindow) {
  const support::TemporaryHome home;
  // The name of a row is also its command line. An option that cannot be read prints the error and
  // the usage, and ends with 64.
  const struct {
    const char* name;
    std::string output;
    int code;
  } rows[] = {
      {"--version", "0.1.127\n\n", 0},
      {"--help", pvw::usageText() + "\n", 0},
      {"--size 800", "error: --size wants WxH\n\n" + pvw::usageText() + "\n", 64},
      {"--duduzod-updated 1.2.3", "", 0},
      {"--update-check",
       "{\"current\":\"0.1.127\",\"available\":\"\",\"state\":\"disabled\",\"installed\":false,"
       "\"applied\":false,\"feed\":\"\",\"error\":\"no update feed\"}\n\n",
       0},
  };
  support::forEachRow(rows, [](const auto& row) {
    const Finished result = run(support::programFolder() + "/pelvantir " + row.name);
    EXPECT_EQ(result.output, row.output);
    EXPECT_EQ(result.code, row.code);
  });
}

TEST(start, secondOneHandsItsLinkOver) {
  const support::TemporaryHome home;
  // The second start waits for the socket, or it could become the first one itself. The cat in the
  // loop does two jobs: it fails until the link file exists, then prints it into the output
  // searched below. Only then is the first one told to end.
  const Finished result = run(R"(xvfb-run -a sh -c '
      program=)" + support::programFolder() +
                              R"(/pelvantir
      $program >"$PELVANTIR_HOME/first" 2>&1 & first=$!
      while [ ! -e "$PELVANTIR_HOME/run/pelvantir.socket" ]; do sleep 0.05; done
      $program pelvantir://ride/six-gap; echo "second: $?"
      timeout 100 sh -c "until cat $PELVANTIR_HOME/config/Pelvantir/pending-link.json; do sleep 0.05; done" 2>/dev/null
      kill -TERM $first; wait $first; echo "first: $?"')");
  EXPECT_NE(result.output.find("\"world\":\"six-gap\""), std::string::npos) << result.output;
  EXPECT_NE(result.output.find("second: 0\n"), std::string::npos) << result.output;
  EXPECT_NE(result.output.find("first: 0\n"), std::string::npos) << result.output;
}

TEST(start, theDesktopFindsItAndItUnderstandsWhatTheDesktopSends) {
  const support::TemporaryHome home;
  for (const char* check : {"--assoc-check ", "--protocol-check "}) {
    const Finished result =
        run(support::programFolder() + "/pelvantir " + check + home.file("new/check.json"));
    // On a failure the report the program wrote is printed too.
    EXPECT_EQ(result.code, 0) << result.output << run("cat " + home.file("new/check.json")).output;
  }
}

TEST(start, leavesWhileAServerHangs) {
  const support::TemporaryHome home;
  support::StandIn server(home.path());
  // This delay outlasts the 40 seconds allowed below, so a program that waits for the answer
  // before it leaves fails the test.
  server.queue(R"([{"for": "GET /worlds", "delay": 60000, "times": 9}])");
  // The signal is sent only after the log shows that checking has begun, and the clock starts
  // after the signal, so a slow start does not count.
  const Finished result =
      run(R"(xvfb-run -a sh -c '
      )" + support::programFolder() +
          "/pelvantir --world x --base " + server.url() + R"sh( >"$PELVANTIR_HOME/log" 2>&1 & program=$!
      timeout 100 sh -c "until grep ^Checking $PELVANTIR_HOME/log; do sleep 0.05; done"
      kill -TERM $program; begun=$(date +%s); wait $program; echo "left: $?, seconds: $(($(date +%s) - begun))"')sh");
  const std::size_t seconds = result.output.find("seconds: ");
  ASSERT_NE(seconds, std::string::npos) << result.output;
  // 9 is the length of "seconds: ", so stoi starts at the number.
  EXPECT_LT(std::stoi(result.output.substr(seconds + 9)), 40);
  EXPECT_NE(result.output.find("Checking x…\nleft: 0,"), std::string::npos) << result.output;
}

TEST(start, worldThatCannotBeLoadedEndsARunWithoutInterface) {
  const support::TemporaryHome home;
  // Nothing sends a signal here: the program has to end by itself, with 3 and the reason in its
  // output.
  const Finished result =
      run("xvfb-run -a " + support::programFolder() + "/pelvantir --no-ui --offline --world no-such-world");
  EXPECT_NE(result.output.find("error: no manifest for world 'no-such-world'"), std::string::npos)
      << result.output;
  EXPECT_EQ(result.code, 3);
}

}  // namespace
