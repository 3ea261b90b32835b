/*
 * Starts other programs with posix_spawnp and waits for them to end. qvRunProgram only wants the
 * status; qvAskProgram also lays the input into a file in memory and reads the output from a pipe.
 * Its steps depend on their order: the input is complete before the start, this side's writing end
 * is closed right after it, and the output is read before the wait.
 */
#include "platform/system/process.h"

#include <fcntl.h>
#include <spawn.h>
#include <sys/mman.h>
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
    // A quote begins a word too, so a pair with nothing in it gives an empty word, and quotes
    // within a word only join: a "b c"d gives the two words a and b cd.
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

namespace {

// The descriptors take the place of the standard input and output; -1 leaves them as they are.
std::optional<pid_t> Start(std::span<const std::string> arguments, int input, int output) {
  if (arguments.empty()) return std::nullopt;
  std::vector<char*> list;
  for (const std::string& argument : arguments)
    list.push_back(const_cast<char*>(argument.c_str()));
  list.push_back(nullptr);

  posix_spawn_file_actions_t actions;
  if (posix_spawn_file_actions_init(&actions) != 0) return std::nullopt;
  const auto replace = [&](int standard, int with) {
    return with < 0 || posix_spawn_file_actions_adddup2(&actions, with, standard) == 0;
  };
  pid_t child = 0;
  // The order counts: the descriptors are first copied to 0 and 1, and only then is all from 3
  // upwards closed. Closing first would take away the originals that are to be copied.
  const bool started = replace(STDIN_FILENO, input) && replace(STDOUT_FILENO, output) &&
                       posix_spawn_file_actions_addclosefrom_np(&actions, STDERR_FILENO + 1) == 0 &&
                       posix_spawnp(&child, list[0], &actions, nullptr, list.data(), environ) == 0;
  posix_spawn_file_actions_destroy(&actions);
  return started ? std::optional(child) : std::nullopt;
}

// Nothing when the host ignores its children, or has asked for this one's status itself.
std::optional<int> WaitFor(pid_t child) {
  int status = 0;
  while (waitpid(child, &status, 0) < 0) {
    if (errno != EINTR) return std::nullopt;
  }
  return WIFEXITED(status) ? WEXITSTATUS(status) : -1;
}

class Descriptor {
 public:
  explicit Descriptor(int number) : number_(number) {}
  ~Descriptor() { Close(); }
  Descriptor(const Descriptor&) = delete;
  Descriptor& operator=(const Descriptor&) = delete;

  int Get() const { return number_; }
  void Close() {
    if (number_ >= 0) close(number_);
    number_ = -1;
  }

 private:
  int number_;
};

bool WriteAll(int file, std::span<const std::uint8_t> bytes) {
  while (!bytes.empty()) {
    // write may take only a part, or be interrupted by a signal; the rest is tried again.
    const ssize_t put = write(file, bytes.data(), bytes.size());
    if (put < 0 && errno != EINTR) return false;
    if (put > 0) bytes = bytes.subspan(static_cast<std::size_t>(put));
  }
  return true;
}

}  // namespace

std::optional<int> qvRunProgram(std::span<const std::string> arguments) {
  const std::optional<pid_t> child = Start(arguments, -1, -1);
  return child ? std::optional(WaitFor(*child).value_or(-1)) : std::nullopt;
}

std::optional<std::vector<std::uint8_t>> qvAskProgram(std::span<const std::string> arguments,
                                                      std::span<const std::uint8_t> input,
                                                      std::size_t at_most) {
  // A file in memory: a pipe would have to be filled while the other one is emptied.
  const Descriptor question(memfd_create("question", MFD_CLOEXEC));
  int ends[2];
  // The program shares this descriptor's position; without going back to 0 it would start at the
  // end and read nothing.
  if (question.Get() < 0 || !WriteAll(question.Get(), input) ||
      lseek(question.Get(), 0, SEEK_SET) != 0 || pipe2(ends, O_CLOEXEC) != 0)
    return std::nullopt;
  Descriptor answer(ends[0]), its_end(ends[1]);
  const std::optional<pid_t> child = Start(arguments, question.Get(), its_end.Get());
  // As long as this process holds a writing end itself, read never reports the end of the output.
  its_end.Close();
  if (!child) return std::nullopt;

  std::vector<std::uint8_t> bytes;
  bool is_complete = false;
  // One read past the limit is enough to know: with at_most 10, exactly 10 bytes still lead to
  // another read that finds the end, while 11 leave the loop incomplete and give nothing.
  while (!is_complete && bytes.size() <= at_most) {
    std::uint8_t piece[1 << 16];
    const ssize_t got = read(answer.Get(), piece, sizeof piece);
    if (got > 0) bytes.insert(bytes.end(), piece, piece + got);
    if (got < 0 && errno != EINTR) break;
    is_complete = got == 0;
  }
  answer.Close();  // a program that goes on writing ends by that
  const std::optional<int> status = WaitFor(*child);
  const bool has_succeeded = status ? *status == 0 : !bytes.empty();
  if (!has_succeeded || !is_complete) return std::nullopt;
  return bytes;
}
