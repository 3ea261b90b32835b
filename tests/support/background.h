// Programs that run beside a test: a screen, a spooler.
#pragma once

#include <signal.h>
#include <sys/prctl.h>
#include <sys/wait.h>
#include <unistd.h>

#include <chrono>
#include <functional>
#include <string>
#include <thread>

// A command of the shell. It ends with this thread at the latest.
inline pid_t StartInBackground(const std::string& command) {
  const std::string line = "exec " + command;
  const pid_t child = fork();
  if (child != 0) return child;
  prctl(PR_SET_PDEATHSIG, SIGTERM);
  execl("/bin/sh", "sh", "-c", line.c_str(), nullptr);
  _exit(127);
}

// Then it is forgotten, for its number may go to another process.
inline bool HasEnded(pid_t& process) {
  if (process > 0 && waitpid(process, nullptr, WNOHANG) == process) process = 0;
  return process <= 0;
}

inline void StopInBackground(pid_t process) {
  if (process <= 0) return;
  kill(process, SIGTERM);
  waitpid(process, nullptr, 0);
}

// False when it hasn't come about after a long time.
inline bool WaitFor(const std::function<bool()>& condition) {
  using namespace std::chrono;
  const auto end = steady_clock::now() + 60s;
  while (!condition()) {
    if (steady_clock::now() > end) return false;
    std::this_thread::sleep_for(30ms);
  }
  return true;
}
