#include <fcntl.h>
#include <poll.h>
#include <signal.h>
#include <spawn.h>
#include <sys/wait.h>
#include <unistd.h>

#include "file_dialog.h"
#include "pv/base/text.h"

extern char** environ;

// A program that many desktops bring along; it prints the chosen paths.
namespace platform {
namespace {

std::vector<std::string> commandOf(const FileDialog& dialog) {
  std::vector<std::string> words = {"zenity", "--file-selection", "--separator=\n"};
  if (!dialog.title.empty()) words.push_back("--title=" + dialog.title);
  if (dialog.choose == Choose::many) words.push_back("--multiple");
  if (!dialog.saveAs.empty())
    words.insert(words.end(), {"--save", "--confirm-overwrite", "--filename=" + dialog.saveAs});
  for (const FileType& type : dialog.types) {
    std::string filter = "--file-filter=" + type.label + " |";
    for (const std::string& pattern : type.patterns) filter += " " + globIgnoringCase(pattern);
    words.push_back(filter);
  }
  return words;
}

// The process with its output in the pipe; 0 when there is no such program.
pid_t start(std::vector<std::string> words, int (&pipe)[2]) {
  if (pipe2(pipe, O_CLOEXEC) != 0) return 0;
  std::vector<char*> arguments;
  for (std::string& word : words) arguments.push_back(word.data());
  arguments.push_back(nullptr);
  posix_spawn_file_actions_t actions;
  posix_spawn_file_actions_init(&actions);
  posix_spawn_file_actions_adddup2(&actions, pipe[1], STDOUT_FILENO);
  pid_t process = 0;
  if (posix_spawnp(&process, arguments[0], &actions, nullptr, arguments.data(), environ) != 0) process = 0;
  posix_spawn_file_actions_destroy(&actions);
  close(pipe[1]);
  return process;
}

}  // namespace

std::optional<std::vector<std::string>> chooseByZenity(const FileDialog& dialog) {
  int pipe[2] = {-1, -1};
  const pid_t process = start(commandOf(dialog), pipe);
  std::string output;
  bool ended = process == 0;
  while (!ended) {
    pollfd readable = {pipe[0], POLLIN, 0};
    if (poll(&readable, 1, 5) > 0) {
      char piece[4096];
      const ssize_t count = read(pipe[0], piece, sizeof piece);
      if (count > 0) output.append(piece, static_cast<std::size_t>(count));
      ended = count <= 0;
    } else if (!dialog.owner.serve()) {
      kill(process, SIGTERM);
      output.clear();
      ended = true;
    }
  }
  if (pipe[0] >= 0) close(pipe[0]);
  if (process == 0) return std::nullopt;
  waitpid(process, nullptr, 0);
  std::vector<std::string> paths;
  for (std::string& path : pv::splitText(output, '\n'))
    if (path.starts_with('/')) paths.push_back(std::move(path));
  return paths;
}

}  // namespace platform
