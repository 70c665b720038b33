// Whole programs under a rider's hands.
#include "program_driver.h"

namespace {

using support::ProgramDriver;

TEST(program, startsOnItsFrontPageAndLeaves) {
  const support::TemporaryHome home;
  ProgramDriver program;
  EXPECT_TRUE(program.sees("Pelvantir")) << program.canvas->texts();
  EXPECT_EQ(program.leave(), 0);
}

}  // namespace
