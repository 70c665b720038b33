#include <array>
#include <cstdio>

#include "support.h"

namespace {

struct Finished {
  std::string output;
  int code = -1;
};

Finished runProgram(const std::string& arguments) {
  Finished result;
  std::FILE* pipe = popen((support::programFolder() + "/pelvantir " + arguments + " 2>&1").c_str(), "r");
  if (!pipe) return result;
  std::array<char, 4096> piece;
  while (std::size_t count = std::fread(piece.data(), 1, piece.size(), pipe))
    result.output.append(piece.data(), count);
  const int status = pclose(pipe);
  result.code = WIFEXITED(status) ? WEXITSTATUS(status) : -1;
  return result;
}

TEST(start, saysItsVersion) {
  const Finished result = runProgram("--version");
  EXPECT_EQ(result.output, "0.1.127\n\n");
  EXPECT_EQ(result.code, 0);
}

}  // namespace
