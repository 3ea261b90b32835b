// A real spooler with the default printer "Office", behind which stands a real IPP printer on
// loopback. Both live in a folder of their own, and need no service of the machine.
#pragma once

#include <functional>
#include <map>

#include "tests/managed/host.h"

struct ArrivedJob {
  std::filesystem::path file;
  std::map<std::string, std::string> options;  // "IPP_SIDES" and the like
};

class TestPrinter {
 public:
  TestPrinter();
  ~TestPrinter();

  bool IsReady() const { return is_ready_; }
  // CUPS remembers its server for each thread, so the work gets one of its own.
  void Use(const std::function<void()>& work) const;
  // A tool of CUPS, on this spooler.
  CommandResult Run(const std::string& command) const;
  // Waits for all that was sent since the last call.
  std::vector<ArrivedJob> TakeJobs();

 private:
  pid_t Start(const std::string& command);
  bool StartSpooler();
  std::string StartPrinter();  // answers its address
  bool AddQueue(const std::string& printer);
  // Whether a line of what the printer or queue says about itself has the pattern.
  bool Tells(const std::string& address, const std::string& pattern) const;

  TemporaryFolder folder_;
  std::vector<pid_t> processes_;
  bool is_ready_ = false;
  int jobs_taken_ = 0;
};
