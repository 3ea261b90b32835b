/*
 * Checks that a child's output comes back whole and that a failing exit status gives no answer.
 */
#include "platform/system/process.h"

#include <gtest/gtest.h>

#include <csignal>

TEST(Process, AnswersAlsoWhereTheHostIgnoresItsChildren) {
  using Answer = std::optional<std::vector<std::uint8_t>>;
  const std::vector<std::uint8_t> question{'a', 0, 'b'};
  const auto ask = [&](const char* command) -> Answer {
    const std::string arguments[] = {"sh", "-c", command};
    return qvAskProgram(arguments, question, 1000);
  };
  // Under SIG_IGN the system reaps children itself, so waiting for one ends in ECHILD and yields
  // no exit status.
  for (const auto handler : {SIG_DFL, SIG_IGN}) {
    const auto usual = std::signal(SIGCHLD, handler);
    EXPECT_EQ(ask("cat"), Answer(question));
    EXPECT_EQ(ask("exit 1"), Answer());
    std::signal(SIGCHLD, usual);
  }
}
