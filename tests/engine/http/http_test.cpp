/*
 * Runs the HTTP client against a server in the same process and checks both ways of use:
 * HttpStream, which the caller reads piece by piece, and HttpCall, which works in the background
 * to memory or a file. Each path of the server provokes one situation, such as a redirect, a
 * missing answer or a body that breaks off. The server runs in its own thread, so what its
 * handlers share with a test is either fixed before the thread starts or atomic. The last test
 * sets up a second server with TLS.
 */
#include "engine/http/http.hpp"

#include <gtest/gtest.h>
#define CPPHTTPLIB_OPENSSL_SUPPORT  // the library was built with these options
#define CPPHTTPLIB_ZLIB_SUPPORT
#define CPPHTTPLIB_BROTLI_SUPPORT
#include <httplib.h>

#include <fstream>
#include <future>

namespace {

// A local test server.
class HttpTest : public testing::Test {
 protected:
  HttpTest() {
    // Gives 866,159 bytes. The numbers repeat every 2,821 bytes, so data read from a slightly
    // wrong offset does not match.
    for (int i = 0; i < 300'000; ++i) data += std::to_string(i % 977);
    server.Get("/file", [this](const httplib::Request&, httplib::Response& reply) {
      reply.set_content(data, "application/octet-stream");
    });
    server.Get("/moved",
               [](const httplib::Request&, httplib::Response& reply) { reply.set_redirect("/file"); });
    server.Get("/to-file", [](const httplib::Request&, httplib::Response& reply) {
      reply.set_redirect("file:///etc/hostname");
    });
    // Holds the request until the fixture ends, so a client gets away only by its own time limit
    // or by cancelling.
    server.Get("/slow", [this](const httplib::Request&, httplib::Response&) {
      while (!ending) std::this_thread::sleep_for(std::chrono::milliseconds(5));
    });
    server.Get("/short", [](const httplib::Request&, httplib::Response& reply) {
      // Promises 1000 bytes, sends 9 and gives up, which breaks the transfer off in the middle.
      reply.set_content_provider(1000, "text/plain", [](std::size_t, std::size_t, httplib::DataSink& sink) {
        sink.write("only this", 9);
        return false;
      });
    });
    server.Get("/large", [this](const httplib::Request&, httplib::Response& reply) {
      reply.set_content_provider(200 << 20, "text/plain",
                                 [this](std::size_t, std::size_t, httplib::DataSink& sink) {
                                   // Counted before the write, which may block, so `sent` includes
                                   // the block that is still waiting to go out.
                                   sent += static_cast<std::int64_t>(data.size());
                                   return sink.write(data.data(), data.size());
                                 });
    });
    server.Post("/form", [](const httplib::Request& request, httplib::Response& reply) {
      std::string seen;
      for (auto& [name, value] : request.params) seen += name + "=" + value + ";";
      // In a multipart form plain fields arrive here too, with an empty file name and type, which
      // gives "a|||1 & 2;".
      for (auto& [name, part] : request.files)
        seen += name + "|" + part.filename + "|" + part.content_type + "|" + part.content + ";";
      reply.set_content(seen, "text/plain");
    });
    // The port is bound before the thread starts, so the address is known and requests can be made
    // as soon as the constructor returns.
    int port = server.bind_to_any_port("127.0.0.1");
    address = "http://127.0.0.1:" + std::to_string(port);
    thread = std::thread([this] { server.listen_after_bind(); });
  }
  ~HttpTest() override {
    // Has to come first: the handler of /slow returns only once this is set, and the join would
    // otherwise wait for it without end.
    ending = true;
    Stop(server);
    thread.join();
  }
  // Waits until the server runs, as only then can it be stopped.
  static void Stop(httplib::Server& one) {
    while (!one.is_running()) std::this_thread::sleep_for(std::chrono::milliseconds(1));
    one.stop();
  }
  static void WaitFor(const HttpCall& call) {
    while (!call.IsDone()) std::this_thread::sleep_for(std::chrono::milliseconds(1));
  }

  httplib::Server server;
  std::thread thread;
  std::atomic<bool> ending = false;
  std::atomic<std::int64_t> sent = 0;
  std::string data, address;
};

}  // namespace

TEST_F(HttpTest, ReadsRangesHeadersAndRedirects) {
  HttpRequest request = HttpRequest::Get(address + "/file");
  // The end is exclusive, so this asks for 501,000 - 1,000 = 500,000 bytes.
  request.range = {1000, 501'000};
  HttpStream part(request);
  EXPECT_EQ(part.Status(), 206);
  EXPECT_EQ(part.Length(), 500'000);
  EXPECT_EQ(part.BodyOffset(), 1000);
  char first[7];
  ASSERT_EQ(part.Read(first, sizeof first), sizeof first);
  // ReadAll continues where Read stopped, so both pieces together give the range.
  EXPECT_EQ(std::string(first, sizeof first) + part.ReadAll(), data.substr(1000, 500'000));

  HttpStream head(HttpRequest::Head(address + "/file"));
  EXPECT_EQ(head.Length(), static_cast<std::int64_t>(data.size()));
  EXPECT_EQ(head.ReadAll(), "");
  EXPECT_EQ(HttpStream(HttpRequest::Get(address + "/moved")).ReadAll(), data);
}

TEST_F(HttpTest, CallsDownloadInTheBackgroundToMemoryOrAFile) {
  auto call = HttpCall::Start(HttpRequest::Get(address + "/file"));
  WaitFor(*call);
  EXPECT_EQ(call->Error(), "");
  EXPECT_EQ(call->Bytes(), data);
  EXPECT_EQ(call->Progress(), 1);

  std::string path = testing::TempDir() + "a 100% \xC3\xA9t\xC3\xA9 (1)#?.bin";
  std::atomic<int> ends = 0;
  auto saved = HttpCall::Start(HttpRequest::Get(address + "/file"), path, [&](HttpCall&) { ++ends; });
  WaitFor(*saved);
  saved.reset();
  // The call is dropped as soon as it is done, so the callback may not have been counted, but it
  // must not run twice.
  EXPECT_LE(ends, 1);
  std::ifstream file(path, std::ios::binary);
  EXPECT_EQ(std::string(std::istreambuf_iterator<char>(file), {}), data);

  HttpRequest local = HttpRequest::Get("file://" + path);
  // Local files are refused unless the request allows them.
  EXPECT_THROW(HttpStream(local).ReadAll(), HttpError);
  local.localFiles = true;
  EXPECT_EQ(HttpStream(local).ReadAll(), data);
}

TEST_F(HttpTest, BuffersOnlyALimitedAmountAheadOfTheReader) {
  HttpStream large(HttpRequest::Get(address + "/large"));
  std::string block(1 << 16, '\0');
  std::int64_t read = 0, most = 0;
  // Reads 100 of the 200 MiB, so the server still has data to send at the end and its lead over
  // the reader can be measured throughout.
  while (read < 100 << 20) {
    read += static_cast<std::int64_t>(large.Read(block.data(), block.size()));
    most = std::max(most, sent - read);
  }
  // The lead also includes what the system's socket buffers hold, so the limit is a generous 32
  // MiB.
  EXPECT_LT(most, 32 << 20) << "the rest waits in the player's memory";
}

TEST_F(HttpTest, SendsForms) {
  auto post = HttpRequest::Post(address + "/form", {{"a", "1 & 2"}, {"b", "é"}});
  EXPECT_EQ(HttpStream(post).ReadAll(), "a=1 & 2;b=é;");
  // The content has a zero byte, a line break and dashes, which also occur in the separators of a
  // multipart form. The length is given because the zero would end the string at once.
  post.file = HttpRequest::File{"upfile", "me.jpg", "image/jpg", std::string("\0\r\n--", 5)};
  auto call = HttpCall::Start(post);
  WaitFor(*call);
  EXPECT_EQ(call->Bytes(), "a|||1 & 2;b|||é;upfile|me.jpg|image/jpg|" + std::string("\0\r\n--", 5) + ";");
  EXPECT_EQ(call->UploadProgress(), 1);
}

TEST_F(HttpTest, ReportsEveryFailureAndKeepsNoPartialFile) {
  // Returns an empty text on success, so a check against "" demands a failure without fixing its
  // wording.
  auto errorOf = [](const HttpRequest& request) -> std::string {
    try {
      HttpStream(request).ReadAll();
      return "";
    } catch (const HttpError& error) {
      return error.what();
    }
  };
  EXPECT_EQ(errorOf(HttpRequest::Get(address + "/nothing")), "404 Not Found");
  EXPECT_NE(errorOf(HttpRequest::Get(address + "/short")), "");
  EXPECT_NE(errorOf(HttpRequest::Get(address + "/to-file")), "")
      << "a server must not reach the player's files";
  EXPECT_NE(errorOf(HttpRequest::Get("http://127.0.0.1:1/")), "");
  EXPECT_NE(errorOf(HttpRequest::Get("no address")), "");
  auto slow = HttpRequest::Get(address + "/slow");
  slow.responseSeconds = 0.1;
  EXPECT_EQ(errorOf(slow), "no answer within 0.1 seconds");

  std::string path = testing::TempDir() + "failed.bin";
  auto failed = HttpCall::Start(HttpRequest::Get(address + "/short"), path);
  WaitFor(*failed);
  // Nine bytes had arrived before the transfer broke off, and they must not stay behind as a file.
  EXPECT_FALSE(std::filesystem::exists(path));
}

TEST_F(HttpTest, EndsWhenItIsCancelledOrDropped) {
  auto call = HttpCall::Start(HttpRequest::Get(address + "/slow"));
  call->Cancel();
  // A cancelled call still has to become done, with an error, or this would wait for ever.
  WaitFor(*call);
  EXPECT_EQ(call->Error(), "the transfer was aborted");

  std::shared_ptr<HttpCall> self;
  std::promise<void> released;
  std::mutex starting;
  {
    // The transfer may end before Start has returned. The lock makes the callback wait until
    // `self` is assigned; otherwise it could clear an empty pointer and the call would be stored
    // afterwards.
    std::scoped_lock lock(starting);
    self = HttpCall::Start(HttpRequest::Get(address + "/file"), "", [&](HttpCall&) {
      {
        std::scoped_lock started(starting);
        // Drops the test's hold on the call from within the call's own callback, which must
        // survive that.
        self.reset();
      }
      released.set_value();  // the test may end now, and destroy `starting`
    });
  }
  // The callback refers to local variables, so the test must not return before it has finished
  // with them.
  released.get_future().wait();
}

TEST_F(HttpTest, RefusesAnUntrustedCertificate) {
  std::unique_ptr<EVP_PKEY, decltype(&EVP_PKEY_free)> key(EVP_EC_gen("P-256"), EVP_PKEY_free);
  std::unique_ptr<X509, decltype(&X509_free)> certificate(X509_new(), X509_free);
  // Valid from a minute ago for an hour, so the refusal cannot be due to the dates.
  X509_gmtime_adj(X509_getm_notBefore(certificate.get()), -60);
  X509_gmtime_adj(X509_getm_notAfter(certificate.get()), 3600);
  X509_set_pubkey(certificate.get(), key.get());
  auto* name = X509_get_subject_name(certificate.get());
  X509_NAME_add_entry_by_txt(name, "CN", MBSTRING_ASC, reinterpret_cast<const unsigned char*>("127.0.0.1"),
                             -1, -1, 0);
  // Issuer and subject are the same, and the certificate is signed with its own key, so no known
  // authority vouches for it.
  X509_set_issuer_name(certificate.get(), name);
  // Signing comes last, as the signature covers the fields set above.
  X509_sign(certificate.get(), key.get(), EVP_sha256());
  httplib::SSLServer secure(certificate.get(), key.get());
  secure.Get("/", [](const httplib::Request&, httplib::Response& reply) {
    reply.set_content("stolen", "text/plain");
  });
  int port = secure.bind_to_any_port("127.0.0.1");
  std::thread running([&] { secure.listen_after_bind(); });
  try {
    HttpStream(HttpRequest::Get("https://127.0.0.1:" + std::to_string(port) + "/")).ReadAll();
    // Records the failure without leaving the function, so the server is still stopped and its
    // thread joined below.
    ADD_FAILURE() << "an unknown certificate was accepted";
  } catch (const HttpError& error) {
    EXPECT_NE(std::string(error.what()).find("certificate"), std::string::npos) << error.what();
  }
  Stop(secure);
  running.join();
}
