/*
 * Reads and steers the process it runs in: arguments, environment, output buffering, memory and
 * exit.
 */
#include "platform/process.h"

#include <malloc.h>
#include <unistd.h>

#include <cstdio>
#include <cstdlib>
#include <fstream>
#include <iostream>

namespace platform {

std::vector<std::string> arguments() {
  // The kernel ends each argument with a zero byte, so empty ones and ones with spaces stay whole,
  // and main's argv isn't needed.
  std::ifstream file("/proc/self/cmdline", std::ios::binary);
  std::vector<std::string> words;
  std::string word;
  while (std::getline(file, word, '\0')) words.push_back(word);
  if (!words.empty()) words.erase(words.begin());
  return words;
}

std::string joinedArguments() {
  std::string joined;
  for (const std::string& word : arguments()) {
    if (!joined.empty()) joined += ' ';
    joined += word;
  }
  return joined;
}

std::optional<std::string> environment(const std::string& name) {
  const char* value = std::getenv(name.c_str());
  // A variable that is set but empty counts as missing.
  if (!value || !*value) return std::nullopt;
  return value;
}

int processId() {
  return getpid();
}

void flushOutputByLine() {
  std::setvbuf(stdout, nullptr, _IOLBF, BUFSIZ);
}

void giveBackFreedMemory() {
  malloc_trim(0);
}

void exitNow(int code) {
  // _exit runs no destructors or exit handlers, so buffered output would be lost without these
  // flushes.
  std::cout.flush();
  std::fflush(nullptr);
  _exit(code);
}

}  // namespace platform
