#pragma once

// A server for one test, with a certificate made for it. It answers on a thread of its own.

#include <openssl/pem.h>
#include <openssl/ssl.h>
#include <openssl/x509v3.h>
#include <poll.h>
#include <signal.h>
#include <sys/socket.h>
#include <unistd.h>

#include <atomic>
#include <functional>
#include <map>
#include <memory>
#include <string>
#include <thread>

#include "engine/net/socket_address.hpp"

namespace tess {

// Signed by itself, as room servers are.
class TestCertificate {
 public:
  explicit TestCertificate(const std::string& server_name)
      : key_(EVP_EC_gen("P-256"), EVP_PKEY_free), certificate_(X509_new(), X509_free) {
    X509* x = certificate_.get();
    // The field counts from zero: 2 means version 3, the one that may carry extensions.
    X509_set_version(x, 2);
    ASN1_INTEGER_set(X509_get_serialNumber(x), 1);
    // Valid from an hour ago until an hour ahead.
    X509_gmtime_adj(X509_getm_notBefore(x), -3600);
    X509_gmtime_adj(X509_getm_notAfter(x), 3600);
    X509_set_pubkey(x, key_.get());
    X509_NAME* name = X509_get_subject_name(x);
    X509_NAME_add_entry_by_txt(name, "CN", MBSTRING_ASC, reinterpret_cast<const unsigned char*>("Test"), -1,
                               -1, 0);
    // Subject and issuer are the same, which is what makes it self-signed.
    X509_set_issuer_name(x, name);
    // Clients match the host against this extension; the common name is merely "Test".
    X509_EXTENSION* names =
        X509V3_EXT_conf_nid(nullptr, nullptr, NID_subject_alt_name, ("DNS:" + server_name).c_str());
    X509_add_ext(x, names, -1);
    X509_EXTENSION_free(names);
    // The signature covers all the fields above, so it has to come last.
    X509_sign(x, key_.get(), EVP_sha256());
  }

  // The bytes still belong to the BIO and have no terminating zero, so they are copied by size
  // before it is freed.
  std::string pem() const {
    BIO* text = BIO_new(BIO_s_mem());
    PEM_write_bio_X509(text, certificate_.get());
    char* start = nullptr;
    const long size = BIO_get_mem_data(text, &start);
    std::string pem(start, std::size_t(size));
    BIO_free(text);
    return pem;
  }
  // The context takes its own references, so it may outlive this object.
  void install(SSL_CTX* context) const {
    SSL_CTX_use_certificate(context, certificate_.get());
    SSL_CTX_use_PrivateKey(context, key_.get());
  }

 private:
  std::unique_ptr<EVP_PKEY, decltype(&EVP_PKEY_free)> key_;
  std::unique_ptr<X509, decltype(&X509_free)> certificate_;
};

struct HttpRequest {
  std::string method, path, body;
  std::map<std::string, std::string> headers;
};

// converse() writes Content-Length and Connection itself. Lines in headers are pasted in as they
// are, so each has to end in "\r\n".
struct HttpReply {
  int status = 200;
  std::string body = {};
  std::string headers = {};  // whole lines
};

// The answer function runs on the server's thread: what it shares with the test body needs a lock
// or an atomic.
class HttpsServer {
 public:
  using Answer = std::function<HttpReply(const HttpRequest&)>;

  HttpsServer(const TestCertificate& certificate, Answer answer)
      : answer_(std::move(answer)), context_(SSL_CTX_new(TLS_server_method()), SSL_CTX_free) {
    certificate.install(context_.get());
    // Port 0 lets the system choose a free one; getsockname() then tells which.
    SystemAddress here(*Address::from("127.0.0.1", 0)), bound;
    socket_ = socket(AF_INET, SOCK_STREAM | SOCK_CLOEXEC, 0);
    if (bind(socket_, here.get(), here.size) == 0 && ::listen(socket_, 8) == 0 &&
        getsockname(socket_, bound.get(), &bound.size) == 0)
      port_ = from_system(*bound.get())->port;
    // Started last, because serve() uses the context and the socket at once.
    thread_ = std::thread([this] { serve(); });
  }
  // The thread is joined before the socket closes, so it cannot poll a descriptor that is gone. A
  // conversation under way is finished first.
  ~HttpsServer() {
    over_ = true;
    thread_.join();
    ::close(socket_);
  }
  HttpsServer(const HttpsServer&) = delete;
  HttpsServer& operator=(const HttpsServer&) = delete;

  int port() const { return port_; }

 private:
  void serve() {
    sigset_t broken;  // a client that hangs up ends nothing
    sigemptyset(&broken);
    sigaddset(&broken, SIGPIPE);
    pthread_sigmask(SIG_BLOCK, &broken, nullptr);
    while (!over_) {
      // A short wait, so that over_ is looked at about every 10 ms even when no client comes.
      pollfd waiting{socket_, POLLIN, 0};
      if (::poll(&waiting, 1, 10) <= 0) continue;
      const int client = accept(socket_, nullptr, nullptr);
      // A client that falls silent fails the read after two seconds; otherwise the destructor
      // could wait for it forever.
      const timeval patience{2, 0};
      setsockopt(client, SOL_SOCKET, SO_RCVTIMEO, &patience, sizeof patience);
      const std::unique_ptr<SSL, decltype(&SSL_free)> line(SSL_new(context_.get()), SSL_free);
      SSL_set_fd(line.get(), client);
      if (SSL_accept(line.get()) == 1) converse(line.get());
      ::close(client);
    }
  }

  void converse(SSL* line) {
    std::string text;
    // False when the client has closed, failed or run out of time; the conversation then ends
    // without a reply.
    const auto more = [&] {
      char bytes[4096];
      const int size = SSL_read(line, bytes, sizeof bytes);
      if (size > 0) text.append(bytes, std::size_t(size));
      return size > 0;
    };
    std::size_t end;
    while ((end = text.find("\r\n\r\n")) == std::string::npos)
      if (!more()) return;
    HttpRequest request;
    // Two more characters keep the last header's line break, so the loop below finds one at the
    // end of each line.
    const std::string head = text.substr(0, end + 2);
    request.method = head.substr(0, head.find(' '));
    // For "GET /a HTTP/1.1" the method has 3 letters, the path starts at 4 and " HTTP/" at 6,
    // which leaves 6 - 3 - 1 = 2 letters: "/a".
    request.path = head.substr(request.method.size() + 1, head.find(" HTTP/") - request.method.size() - 1);
    for (std::size_t at = head.find("\r\n") + 2; at < head.size();) {
      const std::size_t colon = head.find(": ", at), next = head.find("\r\n", at);
      request.headers[head.substr(at, colon - at)] = head.substr(colon + 2, next - colon - 2);
      at = next + 2;
    }
    // What was read beyond the blank line is already the start of the body.
    text.erase(0, end + 4);
    // Without this header the body counts as empty.
    const std::string length = request.headers["Content-Length"];
    while (text.size() < (length.empty() ? 0 : std::stoul(length)))
      if (!more()) return;
    request.body = text;

    const HttpReply reply = answer_(request);
    const std::string answer = "HTTP/1.1 " + std::to_string(reply.status) + " .\r\nConnection: close\r\n" +
                               reply.headers + "Content-Length: " + std::to_string(reply.body.size()) +
                               "\r\n\r\n" + reply.body;
    SSL_write(line, answer.data(), int(answer.size()));
    SSL_shutdown(line);
  }

  Answer answer_;
  std::unique_ptr<SSL_CTX, decltype(&SSL_CTX_free)> context_;
  int socket_ = -1, port_ = 0;
  std::atomic<bool> over_ = false;
  std::thread thread_;
};

}  // namespace tess
