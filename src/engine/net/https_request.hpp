#pragma once

// One request at a time to a server that is known by its certificate, and trusted for
// nothing else. Other authorities, redirects and proxies don't count.
//
//   auto& request = add<HttpsRequest>("Listing", HttpsRequest::Trust{certificate, "rooms.example"});
//   request.answered.connect(this, &Directory::read);
//   if (request.start(HttpsRequest::Method::GET, url) == HttpsRequest::Start::FAILED) …

#include <atomic>

#include "engine/scene/node.hpp"

namespace tess {

class HttpsRequest : public Node {
 public:
  static constexpr int PATIENCE = 5000;                   // ms
  static constexpr std::size_t LONGEST_ANSWER = 393'216;  // bytes; a longer one counts as none

  struct Trust {
    std::string certificate;  // PEM
    std::string server_name;  // that it must be made out to, whatever address the server has
  };
  static bool is_certificate(const std::string& pem);

  enum class Method { GET, POST, DELETE };
  enum class Start { STARTED, BUSY, FAILED };

  struct Answer {
    int status = 0;  // 0: none came
    std::string body;
  };

  explicit HttpsRequest(Trust trust) : trust_(std::move(trust)) {}
  ~HttpsRequest() override { cancel(); }

  Start start(Method method, const std::string& url, const std::vector<std::string>& headers = {},
              const std::string& body = {});
  void cancel();  // nothing will be answered
  // For the end of the program: waits for the answer, which nobody hears, and gives up after so many ms.
  bool finish(int patience);
  bool is_busy() const { return transfer_ != nullptr; }

  Signal<const Answer&> answered;

 private:
  struct Transfer {
    std::atomic<bool> cancelled = false, over = false;
  };

  Trust trust_;
  std::shared_ptr<Transfer> transfer_;  // null: none runs
};

}  // namespace tess
