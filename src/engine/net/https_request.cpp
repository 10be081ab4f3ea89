/*
 * Carries out one HTTPS request at a time on a worker and emits the answer, trusting the
 * certificate that the request was given. start() checks the address on the caller's side, then
 * hands the worker an Order and a shared Transfer. That Transfer carries the cancel flag one way
 * and the over flag the other, and its identity tells the callback whether the answer is still
 * wanted. A transfer that fails gives a default Answer, not an error.
 */
#include "engine/net/https_request.hpp"

#include <curl/curl.h>
#include <openssl/pem.h>
#include <signal.h>

#include <chrono>
#include <memory>
#include <optional>
#include <thread>

#include "engine/system/workers.hpp"

namespace tess {

namespace {

using Method = HttpsRequest::Method;
using Answer = HttpsRequest::Answer;

// Held by the worker's task itself, so that carry_out() does not reach into the HttpsRequest.
struct Order {
  HttpsRequest::Trust trust;
  Method method;
  std::string url;
  std::vector<std::string> headers;
  std::string body;
};

// libcurl passes 1 as the element size, so count is in bytes. A return other than count makes the
// transfer fail, so a body that is too long gives a default Answer and not a cut one.
std::size_t take_body(const char* bytes, std::size_t, std::size_t count, void* into) {
  std::string& body = *static_cast<std::string*>(into);
  if (body.size() + count > HttpsRequest::LONGEST_ANSWER) return 0;  // ends the transfer
  body.append(bytes, count);
  return count;
}

// Anything but zero makes libcurl abort the transfer.
int is_cancelled(void* cancelled, curl_off_t, curl_off_t, curl_off_t, curl_off_t) {
  return *static_cast<std::atomic<bool>*>(cancelled);
}

// Empty when the part is missing. A port that is not written comes back as the scheme's default,
// 443 for https.
std::string part(CURLU* url, CURLUPart which) {
  char* text = nullptr;
  if (curl_url_get(url, which, &text, CURLU_DEFAULT_PORT) != CURLUE_OK) return {};
  const std::string result = text;
  curl_free(text);
  return result;
}

// The library takes the name that it expects in the certificate from the address. So the
// address names that server, and the way to it is given apart.
struct Way {
  std::string url, host_header, detour;
};
std::optional<Way> way_to(const std::string& url, const std::string& server_name) {
  const std::unique_ptr<CURLU, decltype(&curl_url_cleanup)> parts(curl_url(), curl_url_cleanup);
  if (!parts || curl_url_set(parts.get(), CURLUPART_URL, url.c_str(), 0) != CURLUE_OK) return std::nullopt;
  if (part(parts.get(), CURLUPART_SCHEME) != "https") return std::nullopt;
  // Read before the host is replaced below, as this is the place to connect to.
  const std::string place = part(parts.get(), CURLUPART_HOST) + ":" + part(parts.get(), CURLUPART_PORT);
  if (!server_name.empty() && curl_url_set(parts.get(), CURLUPART_HOST, server_name.c_str(), 0) != CURLUE_OK)
    return std::nullopt;
  // With host a, port 8443 and server name b, the address names b:8443, the header says a:8443 and
  // the detour is "::a:8443". Its two empty fields match any host and port.
  return Way{part(parts.get(), CURLUPART_URL), "Host: " + place, "::" + place};
}

// A server that hangs up while we speak must not end the program.
void survive_broken_lines() {
  sigset_t broken;
  // The mask holds for the calling thread only and stays in place after the transfer. It is needed
  // because CURLOPT_NOSIGNAL below also keeps libcurl from dealing with SIGPIPE itself.
  sigemptyset(&broken);
  sigaddset(&broken, SIGPIPE);
  pthread_sigmask(SIG_BLOCK, &broken, nullptr);
}

// Runs on a worker.
Answer carry_out(const Order& order, std::atomic<bool>& cancelled) {
  survive_broken_lines();
  const std::unique_ptr<CURL, decltype(&curl_easy_cleanup)> curl(curl_easy_init(), curl_easy_cleanup);
  const std::optional<Way> way = way_to(order.url, order.trust.server_name);
  if (!curl || !way) return {};
  curl_slist* detour = curl_slist_append(nullptr, way->detour.c_str());
  curl_slist* headers = curl_slist_append(nullptr, way->host_header.c_str());
  for (const std::string& header : order.headers) headers = curl_slist_append(headers, header.c_str());
  // Not copied: the blob points into order, which outlives the transfer.
  curl_blob certificate{const_cast<char*>(order.trust.certificate.data()), order.trust.certificate.size(),
                        CURL_BLOB_NOCOPY};
  Answer answer;

  CURL* c = curl.get();
  curl_easy_setopt(c, CURLOPT_URL, way->url.c_str());
  curl_easy_setopt(c, CURLOPT_CONNECT_TO, detour);
  curl_easy_setopt(c, CURLOPT_HTTPHEADER, headers);
  curl_easy_setopt(c, CURLOPT_PROTOCOLS_STR, "https");
  // An empty text also switches off proxies named in environment variables.
  curl_easy_setopt(c, CURLOPT_PROXY, "");
  // A redirect is handed back as the answer, with its own status.
  curl_easy_setopt(c, CURLOPT_FOLLOWLOCATION, 0L);
  curl_easy_setopt(c, CURLOPT_NOSIGNAL, 1L);
  curl_easy_setopt(c, CURLOPT_TIMEOUT_MS, long(HttpsRequest::PATIENCE));
  // The folder and file of the system's authorities would count beside it.
  curl_easy_setopt(c, CURLOPT_CAINFO_BLOB, &certificate);
  curl_easy_setopt(c, CURLOPT_CAPATH, nullptr);
  curl_easy_setopt(c, CURLOPT_SSL_VERIFYPEER, 1L);
  curl_easy_setopt(c, CURLOPT_SSL_VERIFYHOST, 2L);
  curl_easy_setopt(c, CURLOPT_WRITEFUNCTION, take_body);
  curl_easy_setopt(c, CURLOPT_WRITEDATA, &answer.body);
  curl_easy_setopt(c, CURLOPT_XFERINFOFUNCTION, is_cancelled);
  curl_easy_setopt(c, CURLOPT_XFERINFODATA, &cancelled);
  // Without this libcurl does not call is_cancelled().
  curl_easy_setopt(c, CURLOPT_NOPROGRESS, 0L);
  if (order.method == Method::POST) {
    // The explicit size lets the body contain zero bytes. POSTFIELDS keeps only the pointer and
    // also makes the request a POST.
    curl_easy_setopt(c, CURLOPT_POSTFIELDSIZE, long(order.body.size()));
    curl_easy_setopt(c, CURLOPT_POSTFIELDS, order.body.c_str());
  }
  if (order.method == Method::DELETE) curl_easy_setopt(c, CURLOPT_CUSTOMREQUEST, "DELETE");

  std::int64_t status = 0;
  if (curl_easy_perform(c) == CURLE_OK) curl_easy_getinfo(c, CURLINFO_RESPONSE_CODE, &status);
  curl_slist_free_all(detour);
  curl_slist_free_all(headers);
  // Status 0 means that no answer came through; a body received in part is dropped with it.
  return status == 0 ? Answer() : Answer{int(status), std::move(answer.body)};
}

}  // namespace

// Tells only that a first certificate can be read from the text, not whether it is still valid or
// who signed it.
bool HttpsRequest::is_certificate(const std::string& pem) {
  BIO* text = BIO_new_mem_buf(pem.data(), int(pem.size()));
  X509* certificate = PEM_read_bio_X509(text, nullptr, nullptr, nullptr);
  BIO_free(text);
  X509_free(certificate);
  return certificate != nullptr;
}

HttpsRequest::Start HttpsRequest::start(Method method, const std::string& url,
                                        const std::vector<std::string>& headers, const std::string& body) {
  if (is_busy()) return Start::BUSY;
  // Runs at the first start; a failure is remembered and makes later starts fail too.
  static const bool ready = curl_global_init(CURL_GLOBAL_DEFAULT) == CURLE_OK;
  if (!ready || !in_tree() || !way_to(url, trust_.server_name)) return Start::FAILED;
  transfer_ = std::make_shared<Transfer>();
  // Both functions hold the Transfer, so its flags outlive a cancel() that lets go of transfer_.
  Workers::start(
      this,
      [order = Order{trust_, method, url, headers, body}, transfer = transfer_] {
        Answer answer = carry_out(order, transfer->cancelled);
        transfer->over = true;
        return answer;
      },
      [this, transfer = transfer_](const Answer& answer) {
        if (transfer != transfer_) return;  // it was cancelled, and perhaps another one was started
        transfer_.reset();
        answered.emit(answer);
      });
  return Start::STARTED;
}

// Does not wait: the worker sees the flag at libcurl's next progress call, and its late answer no
// longer matches transfer_, so it is not emitted.
void HttpsRequest::cancel() {
  if (transfer_) transfer_->cancelled = true;
  transfer_.reset();
}

// Blocks the caller for about patience milliseconds at most: with 3 it sleeps three times, then
// cancels and returns false. With nothing running it returns true at once.
bool HttpsRequest::finish(int patience) {
  for (; is_busy() && !transfer_->over; --patience) {
    if (patience <= 0) return cancel(), false;
    std::this_thread::sleep_for(std::chrono::milliseconds(1));
  }
  // The callback, if still to come, finds transfer_ changed, so the answer is not emitted.
  transfer_.reset();
  return true;
}

}  // namespace tess
