// Small jobs of the program, each in a process of its own: mostly what it costs to start. mutool
// does the same beside it. The time is the processor's.
#include <benchmark/benchmark.h>
#include <fcntl.h>
#include <spawn.h>
#include <sys/resource.h>
#include <sys/wait.h>

#include <filesystem>
#include <fstream>

#include "tests/support/make_pdf.h"

namespace {

// The processor's seconds; negative when it fails. What it says is dropped.
double Run(const std::vector<std::string>& command) {
  // These pointers lead into the strings of the command, so the loop has to go by reference;
  // copies would be gone before the spawn. A null pointer ends the list, as posix_spawnp requires.
  std::vector<char*> words;
  for (const std::string& word : command)
    words.push_back(const_cast<char*>(word.c_str()));
  words.push_back(nullptr);
  posix_spawn_file_actions_t quiet;
  posix_spawn_file_actions_init(&quiet);
  posix_spawn_file_actions_addopen(&quiet, 1, "/dev/null", O_WRONLY, 0);
  // The actions run in the order they were added: output already goes to /dev/null when errors are
  // sent to the same place.
  posix_spawn_file_actions_adddup2(&quiet, 1, 2);
  pid_t process = 0;
  const int error = posix_spawnp(&process, words[0], &quiet, nullptr, words.data(), environ);
  posix_spawn_file_actions_destroy(&quiet);
  int status = 0;
  rusage used{};
  // wait4 gives the usage of this one child. A status of 0 means that it exited with code 0;
  // another code and death by a signal both count as failure. If nothing was spawned, nothing is
  // waited for.
  if (error != 0 || wait4(process, &status, 0, &used) != process || status != 0) return -1;
  const auto seconds = [](const timeval& time) {
    return static_cast<double>(time.tv_sec) + static_cast<double>(time.tv_usec) / 1e6;
  };
  return seconds(used.ru_utime) + seconds(used.ru_stime);
}

void RunSmallJob(benchmark::State& state, std::vector<std::string> command, const char* font) {
  const auto folder = std::filesystem::temp_directory_path() / "folvane_bench_starting";
  std::filesystem::create_directory(folder);
  const std::string resources =
      "/MediaBox[0 0 612 792]/Resources<</Font<</F<</Type/Font"
      "/Subtype/Type1/BaseFont/" +
      std::string(font) + ">>>>>>";
  // The unnamed stream is closed at the end of this statement, so the file is complete before a
  // child reads it.
  std::ofstream(folder / "in.pdf")
      << MakeEqualPages("BT /F 12 Tf 72 700 Td (One page) Tj ET", resources, 1);
  for (std::string& word : command) {
    // The dot matters: "in.pdf" becomes a path in the folder, while the command "info" stays as it
    // is.
    if (word.starts_with("in.") || word.starts_with("out.")) word = folder / word;
  }
  for (auto _ : state) {
    const double seconds = Run(command);
    if (seconds < 0) {
      state.SkipWithError("doesn't run");
      break;
    }
    // Counts only because Compare registers with UseManualTime.
    state.SetIterationTime(seconds);
  }
  std::filesystem::remove_all(folder);
}

void Compare(const std::string& name, std::vector<std::string> ours, std::vector<std::string> peer,
             const char* font = "Helvetica") {
  ours.insert(ours.begin(), FOLVANE_PROGRAM);
  peer.insert(peer.begin(), "mutool");
  // The font stays a bare pointer until the benchmark runs, long after this function has returned,
  // so pass only string literals.
  for (const auto& [who, command] : {std::pair("ours", ours), std::pair("mutool", peer)}) {
    benchmark::RegisterBenchmark((name + "/" + who).c_str(), RunSmallJob, command, font)
        ->UseManualTime()
        ->Unit(benchmark::kMillisecond);
  }
}

// The value is there only for its initializer, which registers the benchmarks before main starts.
const bool registered = [] {
  const std::vector<std::string> text{"draw", "-q", "-o", "out.txt", "in.pdf"};
  Compare("info", {"info", "in.pdf"}, {"info", "in.pdf"});
  Compare("save", {"save", "in.pdf", "out.pdf"}, {"clean", "in.pdf", "out.pdf"});
  Compare("text", {"text", "in.pdf"}, text);
  Compare("text of an unusual font", {"text", "in.pdf"}, text, "Verdana");
  Compare("draw", {"draw", "in.pdf", "out.png"}, {"draw", "-q", "-o", "out.png", "in.pdf"});
  return true;
}();

}  // namespace
