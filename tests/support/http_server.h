// A web server for tests, and what it answers.
#pragma once

#include <arpa/inet.h>
#include <gtest/gtest.h>
#include <sys/socket.h>
#include <unistd.h>

#include <cstdlib>
#include <functional>
#include <string>
#include <thread>
#include <vector>

// A server on this machine that gives each connection the next answer and keeps the requests.
class TestServer {
 public:
  // The answers are copied into the function. The count equals their number, so next never runs
  // past the last one.
  explicit TestServer(const std::vector<std::string>& answers)
      : TestServer(answers.size(),
                   [answers, next = 0u](const std::string&) mutable { return answers[next++]; }) {}
  // So many answers that depend on their requests.
  using Answerer = std::function<std::string(const std::string& request)>;
  TestServer(std::size_t count, Answerer answer_to) {
    // Keeps clients that heed this variable from sending local requests to a proxy.
    setenv("no_proxy", "127.0.0.1", 1);
    listener_ = socket(AF_INET, SOCK_STREAM, 0);
    sockaddr_in address = {};
    address.sin_family = AF_INET;
    address.sin_addr.s_addr = htonl(INADDR_LOOPBACK);
    socklen_t size = sizeof address;
    EXPECT_EQ(bind(listener_, reinterpret_cast<sockaddr*>(&address), size), 0);
    EXPECT_EQ(listen(listener_, 5), 0);
    // The port was left at 0, so the system chose a free one, and this asks which. Listening
    // starts before the thread does, so a client that connects at once waits in the queue instead
    // of being refused.
    getsockname(listener_, reinterpret_cast<sockaddr*>(&address), &size);
    url_ = "http://127.0.0.1:" + std::to_string(ntohs(address.sin_port));
    thread_ =
        std::thread([this, count, answer_to = std::move(answer_to)] { Run(count, answer_to); });
  }
  ~TestServer() { Stop(); }

  std::string Url(const std::string& path) const { return url_ + path; }
  // All that was asked; nobody is served any more.
  const std::vector<std::string>& Stop() {
    // Wakes a thread that waits in accept, which then fails and ends Run. The socket is closed
    // after the join, so its number can't be reused while the thread may still use it. The join
    // also makes requests_ ready to be read here.
    shutdown(listener_, SHUT_RDWR);
    if (thread_.joinable()) {
      thread_.join();
      close(listener_);
    }
    return requests_;
  }

 private:
  void Run(std::size_t count, const Answerer& answer_to) {
    while (requests_.size() < count) {
      const int connection = accept(listener_, nullptr, nullptr);
      if (connection < 0) return;
      requests_.push_back(ReadRequest(connection));
      const std::string answer = answer_to(requests_.back());
      // An empty answer: silence until the client gives up.
      if (answer.empty()) ReadRequest(connection);
      // Without MSG_NOSIGNAL, a client that has already gone would end the whole test program with
      // SIGPIPE.
      EXPECT_EQ(send(connection, answer.data(), answer.size(), MSG_NOSIGNAL),
                static_cast<ssize_t>(answer.size()));
      close(connection);
    }
  }

  // Reads until the head and the announced body are there: with the blank line at 60 and a length
  // of 5, that is 69 bytes. If the client closes early, what has come so far is returned.
  static std::string ReadRequest(int connection) {
    std::string request;
    char buffer[4096];
    while (true) {
      const std::size_t head = request.find("\r\n\r\n");
      const std::size_t field = request.find("Content-Length: ");
      // A match behind the head belongs to the body and doesn't count. The field is found in this
      // exact spelling; without it the body is taken as empty.
      const int body = field < head ? std::atoi(request.c_str() + field + 16) : 0;
      if (head != request.npos && request.size() >= head + 4 + static_cast<std::size_t>(body)) {
        return request;
      }
      const ssize_t got = recv(connection, buffer, sizeof buffer, 0);
      if (got <= 0) return request;
      request.append(buffer, static_cast<std::size_t>(got));
    }
  }

  int listener_ = -1;
  std::string url_;
  std::vector<std::string> requests_;
  std::thread thread_;
};

// Each line in fields must bring its own \r\n, as Content-Length follows directly. "Connection:
// close" fits a server that closes after one answer.
inline std::string MakeAnswer(const std::string& status, const std::string& fields,
                              const std::string& body) {
  return "HTTP/1.1 " + status + "\r\nConnection: close\r\n" + fields +
         "Content-Length: " + std::to_string(body.size()) + "\r\n\r\n" + body;
}
