#include "engine/net/https_request.hpp"

#include <gtest/gtest.h>

#include "support/https_server.hpp"
#include "support/patience.hpp"

namespace tess {
namespace {

using Method = HttpsRequest::Method;

class HttpsRequestTest : public testing::Test {
 protected:
  static HttpReply answer(const HttpRequest& request) {
    if (request.path == "/far") return {302, "", "Location: /echo\r\n"};
    if (request.path == "/long") return {200, std::string(HttpsRequest::LONGEST_ANSWER, 'x')};
    if (request.path == "/longer") return {200, std::string(HttpsRequest::LONGEST_ANSWER + 1, 'x')};
    return {201, request.method + " " + request.path + " " + request.headers.at("Mark") + " " +
                     request.headers.at("Host") + " " + request.body};
  }

  HttpsRequest::Answer ask(HttpsRequest::Trust trust, Method method, const std::string& path,
                           const std::string& body = {}) {
    auto& request = tree.add<HttpsRequest>({}, std::move(trust));
    std::optional<HttpsRequest::Answer> answer;
    request.answered.connect(&request, [&](const HttpsRequest::Answer& given) { answer = given; });
    EXPECT_EQ(request.start(method, url(path), {"Mark: 7"}, body), HttpsRequest::Start::STARTED);
    EXPECT_EQ(request.start(method, url(path)), HttpsRequest::Start::BUSY);
    comes_true([&] { return answer.has_value(); }, [this] { tree.frame(0.001); });
    EXPECT_FALSE(request.is_busy());
    return answer.value_or(HttpsRequest::Answer{-1});
  }

  std::string url(const std::string& path) const {
    return "https://127.0.0.1:" + std::to_string(server.port()) + path;
  }

  SceneTree tree;
  TestCertificate certificate{"rooms.test"};
  HttpsServer server{certificate, answer};
  HttpsRequest::Trust trust{certificate.pem(), "rooms.test"};
};

TEST_F(HttpsRequestTest, SpeaksWithTheServerItKnows) {
  const std::string host = "127.0.0.1:" + std::to_string(server.port());
  EXPECT_EQ(ask(trust, Method::GET, "/a?b=c").body, "GET /a?b=c 7 " + host + " ");
  const auto posted = ask(trust, Method::POST, "/a", "{}");
  EXPECT_EQ(posted.status, 201);
  EXPECT_EQ(posted.body, "POST /a 7 " + host + " {}");
  EXPECT_EQ(ask(trust, Method::DELETE, "/a").body, "DELETE /a 7 " + host + " ");
  EXPECT_EQ(ask(trust, Method::GET, "/far").status, 302);
  EXPECT_EQ(ask(trust, Method::GET, "/long").body.size(), HttpsRequest::LONGEST_ANSWER);
  EXPECT_EQ(ask(trust, Method::GET, "/longer").status, 0);
}

TEST_F(HttpsRequestTest, TrustsNobodyElse) {
  EXPECT_EQ(ask({TestCertificate("rooms.test").pem(), "rooms.test"}, Method::GET, "/a").status, 0);
  EXPECT_EQ(ask({certificate.pem(), "other.test"}, Method::GET, "/a").status, 0);
  EXPECT_FALSE(
      HttpsRequest::is_certificate("-----BEGIN CERTIFICATE-----\nAAAA\n-----END CERTIFICATE-----\n"));
  EXPECT_TRUE(HttpsRequest::is_certificate(certificate.pem()));

  auto& request = tree.add<HttpsRequest>({}, trust);
  EXPECT_EQ(request.start(Method::GET, "http://127.0.0.1/"), HttpsRequest::Start::FAILED);
  int answers = 0;
  request.answered.connect(&request, [&](const HttpsRequest::Answer&) { ++answers; });
  EXPECT_EQ(request.start(Method::GET, url("/a")), HttpsRequest::Start::STARTED);
  request.cancel();
  EXPECT_FALSE(request.is_busy());
  ask(trust, Method::GET, "/a");
  EXPECT_EQ(answers, 0);
}

}  // namespace
}  // namespace tess
