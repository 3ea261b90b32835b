#include "platform/system/process.h"

#include <spawn.h>
#include <sys/wait.h>
#include <unistd.h>

#include <cerrno>

std::vector<std::string> qvSplitCommand(std::string_view command) {
  std::vector<std::string> words;
  bool is_in_word = false;
  char quote = 0;
  for (const char c : command) {
    if (!quote && (c == ' ' || c == '\t')) {
      is_in_word = false;
      continue;
    }
    if (!is_in_word) words.emplace_back();
    is_in_word = true;
    if (quote ? c == quote : c == '"' || c == '\'') {
      quote = quote ? 0 : c;
    } else {
      words.back() += c;
    }
  }
  return words;
}

std::vector<std::string> qvSystemOpener() {
  return {"xdg-open"};
}

std::optional<int> qvRunProgram(std::span<const std::string> arguments) {
  if (arguments.empty()) return std::nullopt;
  std::vector<char*> list;
  for (const std::string& argument : arguments)
    list.push_back(const_cast<char*>(argument.c_str()));
  list.push_back(nullptr);

  posix_spawn_file_actions_t actions;
  if (posix_spawn_file_actions_init(&actions) != 0) return std::nullopt;
  pid_t child = 0;
  const bool started = posix_spawn_file_actions_addclosefrom_np(&actions, STDERR_FILENO + 1) == 0 &&
                       posix_spawnp(&child, list[0], &actions, nullptr, list.data(), environ) == 0;
  posix_spawn_file_actions_destroy(&actions);
  if (!started) return std::nullopt;

  int status = 0;
  while (waitpid(child, &status, 0) < 0) {
    if (errno != EINTR) return -1;  // a host that ignores its children takes their status away
  }
  return WIFEXITED(status) ? WEXITSTATUS(status) : -1;
}
