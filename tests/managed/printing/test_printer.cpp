#include "tests/managed/printing/test_printer.h"

#include <netinet/in.h>
#include <sys/socket.h>

#include <fstream>

#include "tests/support/background.h"

namespace {

std::string FindFreePort() {
  const int listener = socket(AF_INET, SOCK_STREAM, 0);
  sockaddr_in address{};
  address.sin_family = AF_INET;
  socklen_t size = sizeof address;
  EXPECT_EQ(bind(listener, reinterpret_cast<sockaddr*>(&address), size), 0);
  getsockname(listener, reinterpret_cast<sockaddr*>(&address), &size);
  close(listener);
  return std::to_string(ntohs(address.sin_port));
}

}  // namespace

TestPrinter::TestPrinter() {
  namespace fs = std::filesystem;
  const std::string here = folder_.Path().string();
  const auto start = [&](const std::string& command) {
    processes_.push_back(
        StartInBackground("env PATH=\"$PATH:/usr/sbin\" " + command + " >>" + here + "/log 2>&1"));
  };
  const auto wait_for_file = [&](const char* name) {
    return WaitFor([&] { return fs::exists(folder_ / name); });
  };
  fs::permissions(here, fs::perms(0755));
  for (const char* name : {"got", "spool", "cache", "state"})
    fs::create_directory(folder_ / name);

  // The printer wants a bus, although it announces nothing.
  start("dbus-daemon --session --nofork --address=unix:path=" + here + "/bus");
  if (!wait_for_file("bus")) return;
  WriteFileBytes(folder_ / "note", "#!/bin/sh\nenv > \"$1.env\"\n");
  fs::permissions(folder_ / "note", fs::perms(0755));
  const std::string port = FindFreePort();
  start("DBUS_SYSTEM_BUS_ADDRESS=unix:path=" + here + "/bus ippeveprinter -r off -n localhost -p " +
        port + " -d " + here + "/got -k -c " + here + "/note -f application/pdf -2 Test");

  // No filters are installed: PDF goes through as it is.
  WriteFileBytes(folder_ / "pass.convs", "application/pdf application/vnd.cups-pdf 0 -\n");
  WriteFileBytes(folder_ / "cupsd.conf", "Listen " + here +
                                             "/socket\nBrowsing No\n<Policy default>\n<Limit All>\n"
                                             "Order deny,allow\n</Limit>\n</Policy>\n");
  std::string files = "ServerRoot " + here + "\n";
  for (const char* place :
       {"RequestRoot spool", "TempDir spool", "CacheDir cache", "StateDir state", "ErrorLog errors",
        "AccessLog access", "PageLog pages", "Printcap printcap"}) {
    std::string line = place;
    files += line.insert(line.find(' ') + 1, here + "/") + "\n";
  }
  WriteFileBytes(folder_ / "files.conf", files);
  start("cupsd -f -c " + here + "/cupsd.conf -s " + here + "/files.conf");
  if (!wait_for_file("socket")) return;

  const std::string address = "ipp://localhost:" + port + "/ipp/print";
  is_ready_ = WaitFor([&] { return Run("ipptool " + address + " get-jobs.test").status == 0; }) &&
              Run("lpadmin -p Office -E -v " + address + " -m everywhere").status == 0 &&
              Run("lpadmin -d Office").status == 0 && WaitFor([&] {
                return Run("lpoptions -p Office -l").output.find("InputSlot") != std::string::npos;
              });
}

TestPrinter::~TestPrinter() {
  for (; !processes_.empty(); processes_.pop_back())
    StopInBackground(processes_.back());
}

void TestPrinter::Use(const std::function<void()>& work) const {
  setenv("CUPS_SERVER", (folder_ / "socket").c_str(), 1);
  std::thread(work).join();
  unsetenv("CUPS_SERVER");
}

CommandResult TestPrinter::Run(const std::string& command) const {
  return RunCommand("PATH=\"$PATH:/usr/sbin\" CUPS_SERVER=" + ShellQuote(folder_ / "socket") + " " +
                    command);
}

std::vector<ArrivedJob> TestPrinter::TakeJobs() {
  EXPECT_TRUE(WaitFor([&] { return Run("lpstat -o").output.empty(); }))
      << ReadFileText(folder_ / "errors");
  std::map<int, ArrivedJob> by_number;
  for (const auto& entry : std::filesystem::directory_iterator(folder_ / "got")) {
    const int number = std::atoi(entry.path().filename().c_str());
    if (entry.path().extension() != ".pdf" || number <= jobs_taken_) continue;
    ArrivedJob& job = by_number[number];
    job.file = entry.path();
    std::ifstream options(job.file.string() + ".env");
    for (std::string name, value; std::getline(options, name, '=') && std::getline(options, value);)
      job.options[name] = value;
  }
  std::vector<ArrivedJob> jobs;
  for (const auto& [number, job] : by_number) {
    jobs.push_back(job);
    jobs_taken_ = number;
  }
  return jobs;
}
