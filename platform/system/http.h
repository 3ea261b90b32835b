// A client for the few things that documents need of the web: fetching a document, posting a
// saved one, asking a time-stamp server. Only http and https are spoken, and certificates are
// checked. The calls wait for the answer on the caller's thread.
#pragma once

#include <chrono>
#include <cstdint>
#include <span>
#include <string>
#include <vector>

struct qvHttpOptions {
  // Used when the server asks for them, in the safest way that it knows.
  std::string user;
  std::string password;
  std::chrono::milliseconds connect_time{30'000};
  std::chrono::milliseconds time{300'000};  // for the whole call
  std::uint64_t largest_answer = std::uint64_t{1} << 30;
};

struct qvHttpAnswer {
  int status = 0;  // 0 = there was no complete answer
  std::string error;
  std::string content_type;
  std::vector<std::uint8_t> body;

  // An answer that came in full and says that it worked (2xx).
  bool IsSuccess() const { return error.empty() && status / 100 == 2; }
};

// Redirections are followed, never from https to http; a post that moved is posted again.
qvHttpAnswer qvHttpGet(const std::string& url, const qvHttpOptions& options = {});
qvHttpAnswer qvHttpPost(const std::string& url, std::span<const std::uint8_t> body,
                        const std::string& content_type, const qvHttpOptions& options = {});
