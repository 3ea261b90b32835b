#include "platform/system/http.h"

#include <gtest/gtest.h>

#include "tests/support/http_server.h"

namespace {

const std::vector<std::uint8_t> kBody = {'%', 'P', 'D', 'F', 0, 1};

}  // namespace

TEST(Http, PostsWithAPasswordWhereItIsSentTo) {
  TestServer server(
      {MakeAnswer("302 Found", "Location: /new\r\n", "moved"),
       MakeAnswer("401 Unauthorized", "WWW-Authenticate: Basic realm=\"r\"\r\n", "who?"),
       MakeAnswer("201 Created", "Content-Type: text/plain\r\n", "done")});
  qvHttpOptions options;
  options.user = "Aladdin";
  options.password = "open sesame";
  const auto answer = qvHttpPost(server.Url("/old"), kBody, "application/pdf", options);
  EXPECT_TRUE(answer.IsSuccess()) << answer.error;
  EXPECT_EQ(answer.status, 201);
  EXPECT_EQ(answer.content_type, "text/plain");
  EXPECT_EQ(std::string(answer.body.begin(), answer.body.end()), "done");

  const auto& requests = server.Stop();
  ASSERT_EQ(requests.size(), 3u);
  EXPECT_EQ(requests[0].find("Authorization"), std::string::npos);
  EXPECT_TRUE(requests[2].starts_with("POST /new "));
  EXPECT_NE(requests[2].find("Authorization: Basic QWxhZGRpbjpvcGVuIHNlc2FtZQ=="),
            std::string::npos);
  EXPECT_NE(requests[2].find("Content-Type: application/pdf\r\n"), std::string::npos);
  EXPECT_TRUE(requests[2].ends_with(std::string("\r\n\r\n%PDF\0\1", 10)));
}

TEST(Http, TellsWhatFailed) {
  TestServer server({MakeAnswer("500 Internal TestServer Error", "", "sorry"),
                     MakeAnswer("200 OK", "", "too long"),
                     MakeAnswer("302 Found", "Location: file:///etc/passwd\r\n", ""),
                     "HTTP/1.1 200 OK\r\nContent-Length: 100\r\n\r\ncut off", ""});
  qvHttpOptions options;
  options.largest_answer = 7;
  const auto refused = qvHttpGet(server.Url("/"), options);
  EXPECT_FALSE(refused.IsSuccess());
  EXPECT_EQ(refused.status, 500);
  for (const char* expected : {"too large", "protocol", "partial file", "Timeout"}) {
    if (expected == std::string_view("Timeout")) options.time = std::chrono::milliseconds(200);
    const auto answer = qvHttpGet(server.Url("/"), options);
    EXPECT_FALSE(answer.IsSuccess());
    EXPECT_NE(answer.error.find(expected), std::string::npos) << answer.error;
  }
  EXPECT_FALSE(qvHttpGet("file:///etc/passwd").IsSuccess());
  EXPECT_FALSE(qvHttpGet("").IsSuccess());
}
