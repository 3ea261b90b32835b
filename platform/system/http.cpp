/*
 * Sends HTTP requests through libcurl, whose functions are looked up at run time on the first
 * call. Both public functions block in Call, which sets up a handle of its own, lets Receiver
 * collect the body, and reports failures as text in the answer. A reply such as 404 is no failure
 * here: it comes with its status and body.
 */
#include "platform/system/http.h"

#include <curl/curl.h>

#include <memory>
#include <new>

#include "platform/system/shared_library.h"

namespace {

// The types come from curl's header, so the pointers match its declarations. They may be used only
// if ready is true.
struct Curl {
  decltype(&curl_global_init) global_init;
  decltype(&curl_easy_init) init;
  decltype(&curl_easy_cleanup) cleanup;
  decltype(&curl_easy_setopt) set;
  decltype(&curl_easy_perform) perform;
  decltype(&curl_easy_getinfo) get;
  decltype(&curl_easy_strerror) message;
  decltype(&curl_slist_append) append;
  decltype(&curl_slist_free_all) free_list;
  bool ready = true;

  Curl() {
    qvSharedLibrary library(FOLVANE_LIB_CURL);
    library.Find(global_init, "curl_global_init");
    library.Find(init, "curl_easy_init");
    library.Find(cleanup, "curl_easy_cleanup");
    library.Find(set, "curl_easy_setopt");
    library.Find(perform, "curl_easy_perform");
    library.Find(get, "curl_easy_getinfo");
    library.Find(message, "curl_easy_strerror");
    library.Find(append, "curl_slist_append");
    library.Find(free_list, "curl_slist_free_all");
    ready = library.IsComplete() && global_init(CURL_GLOBAL_DEFAULT) == CURLE_OK;
  }
};

struct Receiver {
  std::vector<std::uint8_t>& body;
  std::uint64_t largest;
  const char* error = nullptr;

  // Called by the library, which no exception may pass; fewer bytes than given end the call.
  static std::size_t Take(const char* data, std::size_t, std::size_t count, void* user) {
    Receiver& receiver = *static_cast<Receiver*>(user);
    // Subtracting avoids a sum that could overflow, and the body never grows past the limit, so
    // the difference can't wrap. With a limit of 1000 and 900 bytes held, 200 more are refused.
    if (count > receiver.largest - receiver.body.size()) {
      receiver.error = "The answer is too large";
      return 0;
    }
    try {
      receiver.body.insert(receiver.body.end(), data, data + count);
    } catch (const std::bad_alloc&) {
      receiver.error = "Out of memory";
      return 0;
    }
    return count;
  }
};

struct Post {
  std::span<const std::uint8_t> body;
  const std::string& content_type;
};

qvHttpAnswer Call(const std::string& url, const Post* post, const qvHttpOptions& options) {
  // Made once, even if several threads arrive together.
  static const Curl curl;
  qvHttpAnswer answer;
  // With a null handle the deleter isn't called, so a missing cleanup function does no harm.
  const std::unique_ptr<CURL, void (*)(CURL*)> call(curl.ready ? curl.init() : nullptr,
                                                    curl.cleanup);
  if (!call) {
    answer.error = "No HTTP client on this machine (" FOLVANE_LIB_CURL ")";
    return answer;
  }
  // The option call takes variable arguments and can't convert them, so numbers must come as
  // exactly long or curl_off_t; hence the casts below.
  const auto set = [&](CURLoption option, auto value) { curl.set(call.get(), option, value); };

  set(CURLOPT_URL, url.c_str());
  set(CURLOPT_PROTOCOLS_STR, "http,https");
  set(CURLOPT_REDIR_PROTOCOLS_STR, url.starts_with("https:") ? "https" : "http,https");
  set(CURLOPT_FOLLOWLOCATION, 1L);
  set(CURLOPT_MAXREDIRS, 10L);
  set(CURLOPT_NOSIGNAL, 1L);
  set(CURLOPT_CONNECTTIMEOUT_MS, static_cast<long>(options.connect_time.count()));
  set(CURLOPT_TIMEOUT_MS, static_cast<long>(options.time.count()));
  if (!options.user.empty()) {
    set(CURLOPT_HTTPAUTH, static_cast<long>(CURLAUTH_ANY));
    set(CURLOPT_USERNAME, options.user.c_str());
    set(CURLOPT_PASSWORD, options.password.c_str());
  }

  // Curl keeps only a pointer to this list and to the posted bytes, so both must last until
  // perform returns. The header's text is copied, so a temporary string will do.
  std::unique_ptr<curl_slist, void (*)(curl_slist*)> headers(nullptr, curl.free_list);
  if (post) {
    headers.reset(curl.append(nullptr, ("Content-Type: " + post->content_type).c_str()));
    set(CURLOPT_HTTPHEADER, headers.get());
    set(CURLOPT_POST, 1L);
    set(CURLOPT_POSTFIELDSIZE_LARGE, static_cast<curl_off_t>(post->body.size()));
    set(CURLOPT_POSTFIELDS, reinterpret_cast<const char*>(post->body.data()));
    // Else a moved upload would turn into a fetch, and its success into that of the upload.
    set(CURLOPT_POSTREDIR, static_cast<long>(CURL_REDIR_POST_301 | CURL_REDIR_POST_302));
  }

  Receiver receiver{answer.body, options.largest_answer};
  set(CURLOPT_WRITEFUNCTION, &Receiver::Take);
  set(CURLOPT_WRITEDATA, &receiver);

  const CURLcode result = curl.perform(call.get());
  if (result != CURLE_OK) {
    // The receiver's reason comes first, since curl would only report a failed write. The body may
    // already hold part of the answer.
    answer.error = receiver.error ? receiver.error : curl.message(result);
    return answer;
  }
  long status = 0;
  curl.get(call.get(), CURLINFO_RESPONSE_CODE, &status);
  answer.status = static_cast<int>(status);
  // The text belongs to the handle, so it is copied before that goes; it is null when the server
  // sent no type.
  const char* type = nullptr;
  curl.get(call.get(), CURLINFO_CONTENT_TYPE, &type);
  if (type) answer.content_type = type;
  return answer;
}

}  // namespace

qvHttpAnswer qvHttpGet(const std::string& url, const qvHttpOptions& options) {
  return Call(url, nullptr, options);
}

qvHttpAnswer qvHttpPost(const std::string& url, std::span<const std::uint8_t> body,
                        const std::string& content_type, const qvHttpOptions& options) {
  // Holds references to the caller's data, which is enough because Call returns only when the
  // transfer is over.
  const Post post{body, content_type};
  return Call(url, &post, options);
}
