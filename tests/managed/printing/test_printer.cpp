/*
 * Runs a CUPS spooler and an IPP printer in a temporary folder and collects what the printer
 * receives. The constructor starts the spooler, then the printer, then makes the queue between
 * them, and each step needs the one before. The printer keeps its documents in "got", where a
 * small script writes the options of each beside it, and TakeJobs pairs the two. All background
 * processes are recorded and stopped in reverse, before the folder goes.
 */
#include "tests/managed/printing/test_printer.h"

#include <netinet/in.h>
#include <sys/socket.h>

#include <fstream>

#include "tests/support/background.h"

namespace {

// Binding to port 0 lets the system choose a free one, which getsockname then reports. The socket
// is closed again so that the printer can bind to it.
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
  // Others may enter too, because a cupsd that runs as root starts helper programs under another
  // user.
  std::filesystem::permissions(folder_.Path(), std::filesystem::perms(0755));
  for (const char* name : {"got", "spool", "cache", "state"})
    std::filesystem::create_directory(folder_ / name);
  // The printer isn't started without a spooler, and the queue is made last because it asks the
  // printer what it can do.
  is_ready_ = StartSpooler() && AddQueue(StartPrinter());
  EXPECT_TRUE(is_ready_)
      << Run("tail " + ShellQuote(folder_ / "log") + " " + ShellQuote(folder_ / "errors")).output;
}

pid_t TestPrinter::Start(const std::string& command) {
  // The program env accepts further assignments, so a command may begin with one, as the printer's
  // does. Output is appended because the processes share the log.
  return processes_.emplace_back(StartInBackground("env PATH=\"$PATH:/usr/sbin\" " + command +
                                                   " >>" + ShellQuote(folder_ / "log") + " 2>&1"));
}

bool TestPrinter::StartSpooler() {
  const std::string here = folder_.Path().string();
  // No filters are installed: PDF goes through as it is.
  WriteFileBytes(folder_ / "pass.convs", "application/pdf application/vnd.cups-pdf 0 -\n");
  // The policy lets operations through without a password, which lpadmin needs here.
  WriteFileBytes(folder_ / "cupsd.conf", "Listen " + here +
                                             "/socket\nBrowsing No\n<Policy default>\n<Limit All>\n"
                                             "Order deny,allow\n</Limit>\n</Policy>\n");
  std::string files = "ServerRoot " + here + "\n";
  for (const char* place :
       {"RequestRoot spool", "TempDir spool", "CacheDir cache", "StateDir state", "ErrorLog errors",
        "AccessLog access", "PageLog pages", "Printcap printcap"}) {
    // The folder goes in after the first space: "TempDir spool" becomes "TempDir", a space, and
    // the full path of "spool".
    std::string line = place;
    files += line.insert(line.find(' ') + 1, here + "/") + "\n";
  }
  WriteFileBytes(folder_ / "files.conf", files);
  Start("cupsd -f -c " + here + "/cupsd.conf -s " + here + "/files.conf");
  // The answer is compared word for word, which works because Run sets the C locale.
  return WaitFor([&] { return Run("lpstat -r").output == "scheduler is running\n"; });
}

std::string TestPrinter::StartPrinter() {
  const std::string here = folder_.Path().string();
  // The printer wants a bus, although it announces nothing.
  Start("dbus-daemon --session --nofork --address=unix:path=" + here + "/bus");
  // The printer calls this with the path of each document, so the options of "got/x.pdf" land in
  // "got/x.pdf.env".
  WriteFileBytes(folder_ / "note", "#!/bin/sh\nenv > \"$1.env\"\n");
  std::filesystem::permissions(folder_ / "note", std::filesystem::perms(0755));

  // It ends when the bus isn't there yet, or when another program has taken the port meanwhile; and
  // it is told from the printer of another test by its name.
  const std::string name = folder_.Path().filename().string();
  std::string address;
  pid_t printer = 0;
  const bool answers = WaitFor([&] {
    // On the first round the last process is still the bus, so zero is tested first. Later the
    // last one is the printer, and each new start takes a new port.
    if (printer == 0 || HasEnded(processes_.back())) {
      const std::string port = FindFreePort();
      address = "ipp://localhost:" + port + "/ipp/print";
      // The option -k keeps the documents, -c names the script to run on each, and -2 lets the
      // printer offer two sides.
      printer = Start("DBUS_SYSTEM_BUS_ADDRESS=unix:path=" + here +
                      "/bus ippeveprinter -r off -n localhost -p " + port + " -d " + here +
                      "/got -k -c " + here + "/note -f application/pdf -2 " + name);
    }
    return Tells(address, "printer-name .* = " + name);
  });
  return answers ? address : std::string();
}

// The queue learns what its printer has a moment after it was made.
bool TestPrinter::AddQueue(const std::string& printer) {
  std::string queue = "ipp://";
  for (const char letter : (folder_ / "socket").string())
    queue += letter == '/' ? "%2F" : std::string(1, letter);
  return Run("lpadmin -p Office -E -v " + printer + " -m everywhere").status == 0 &&
         WaitFor([&] { return Tells(queue + "/printers/Office", "source-supported .*manual"); }) &&
         Run("lpadmin -d Office").status == 0;
}

// The status is that of grep, the last in the pipe, so a printer that doesn't answer counts as one
// without the pattern. The pattern stands in single quotes and must not contain any.
bool TestPrinter::Tells(const std::string& address, const std::string& pattern) const {
  return Run("ipptool -tv -T 10 " + address + " get-printer-attributes.test 2>&1 | grep -q '" +
             pattern + "'")
             .status == 0;
}

TestPrinter::~TestPrinter() {
  // The printer ends before the bus it uses, and the spooler last.
  for (; !processes_.empty(); processes_.pop_back())
    StopInBackground(processes_.back());
}

void TestPrinter::Use(const std::function<void()>& work) const {
  // The variable holds for the whole process, so it is set before the thread starts and removed
  // after it has ended. Commands run by the work inherit it.
  setenv("CUPS_SERVER", (folder_ / "socket").c_str(), 1);
  std::thread(work).join();
  unsetenv("CUPS_SERVER");
}

CommandResult TestPrinter::Run(const std::string& command) const {
  return RunCommand("LC_ALL=C PATH=\"$PATH:/usr/sbin\" CUPS_SERVER=" +
                    ShellQuote(folder_ / "socket") + " " + command);
}

std::vector<ArrivedJob> TestPrinter::TakeJobs() {
  EXPECT_TRUE(WaitFor([&] { return Run("lpstat -o").output.empty(); }))
      << ReadFileText(folder_ / "errors");
  // A folder is listed in no certain order. The map sorts by number, so that job 10 comes after
  // job 9.
  std::map<int, ArrivedJob> by_number;
  for (const auto& entry : std::filesystem::directory_iterator(folder_ / "got")) {
    // The file names begin with the number of the job, and atoi stops at the first character that
    // is no digit.
    const int number = std::atoi(entry.path().filename().c_str());
    if (entry.path().extension() != ".pdf" || number <= jobs_taken_) continue;
    ArrivedJob& job = by_number[number];
    job.file = entry.path();
    std::ifstream options(job.file.string() + ".env");
    // The name ends at the first equals sign, so a value may contain more of them.
    for (std::string name, value; std::getline(options, name, '=') && std::getline(options, value);)
      job.options[name] = value;
  }
  std::vector<ArrivedJob> jobs;
  for (const auto& [number, job] : by_number) {
    jobs.push_back(job);
    // The numbers rise, so the last one stored is the highest, and the next call skips everything
    // up to it.
    jobs_taken_ = number;
  }
  return jobs;
}
