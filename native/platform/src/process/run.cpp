/*
 * Starts a program with its standard streams on /dev/null and blocks until it has ended.
 */
#include "process/run.h"

#include <fcntl.h>
#include <spawn.h>
#include <sys/wait.h>
#include <unistd.h>

#include <cerrno>

namespace platform {

// The words are taken by value because argv wants writable pointers, which stay good until the
// return.
int runToEnd(std::vector<std::string> words) {
  std::vector<char*> arguments;
  for (std::string& word : words) arguments.push_back(word.data());
  arguments.push_back(nullptr);
  posix_spawn_file_actions_t actions;
  posix_spawn_file_actions_init(&actions);
  for (const int stream : {STDIN_FILENO, STDOUT_FILENO, STDERR_FILENO})
    posix_spawn_file_actions_addopen(&actions, stream, "/dev/null", O_RDWR, 0);
  pid_t process = 0;
  const bool started =
      posix_spawnp(&process, arguments[0], &actions, nullptr, arguments.data(), environ) == 0;
  posix_spawn_file_actions_destroy(&actions);
  int status = 0;
  // A signal can interrupt the wait; giving up then would leave a zombie.
  while (started && waitpid(process, &status, 0) < 0)
    if (errno != EINTR) return -1;
  // A program killed by a signal has no exit code and gives -1 too.
  return started && WIFEXITED(status) ? WEXITSTATUS(status) : -1;
}

}  // namespace platform
