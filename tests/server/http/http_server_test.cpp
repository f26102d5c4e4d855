#include "server/http/http_server.hpp"

#include <arpa/inet.h>
#include <curl/curl.h>
#include <gtest/gtest.h>
#include <sys/resource.h>

#include <filesystem>
#include <fstream>
#include <thread>

#include "server/http/update_service.hpp"

namespace {

struct Reply {
  long status = 0;
  std::string body;
  CURLcode result = CURLE_OK;
};

Reply Get(const std::string& url, const char* range = nullptr) {
  Reply reply;
  CURL* curl = curl_easy_init();
  curl_easy_setopt(curl, CURLOPT_URL, url.c_str());
  if (range) curl_easy_setopt(curl, CURLOPT_RANGE, range);
  curl_easy_setopt(curl, CURLOPT_PATH_AS_IS, 1L);
  curl_easy_setopt(curl, CURLOPT_TIMEOUT, 60L);
  curl_easy_setopt(curl, CURLOPT_WRITEDATA, &reply.body);
  curl_easy_setopt(
      curl, CURLOPT_WRITEFUNCTION, +[](char* data, std::size_t, std::size_t size, std::string* to) {
        to->append(data, size);
        return size;
      });
  reply.result = curl_easy_perform(curl);
  curl_easy_getinfo(curl, CURLINFO_RESPONSE_CODE, &reply.status);
  curl_easy_cleanup(curl);
  return reply;
}

}  // namespace

TEST(HttpServer, ServesFilesRangesAndFaults) {
  auto folder = std::filesystem::temp_directory_path() / ("http_server_test" + std::to_string(getpid()));
  std::filesystem::create_directories(folder / "sub");
  std::ofstream(folder / "a.bin") << "0123456789";
  std::ofstream(folder / "sub/empty");
  HttpServer server;
  server.Serve("/", (folder / "sub").string());
  server.Serve("/files/", folder.string());
  server.Answers("/ask", [](const HttpServer::Request& asked) {
    return HttpServer::Answer{"you said " + asked.fields.at("word")};
  });
  auto url = server.Url();
  EXPECT_THROW(HttpServer(server.Port()), std::runtime_error) << "two servers never share a port";

  EXPECT_EQ(Get(url + "files/a.bin").body, "0123456789");
  EXPECT_EQ(Get(url + "empty").status, 200);
  EXPECT_EQ(Get(url + "files/none").status, 404);
  EXPECT_EQ(Get(url + "../a.bin").status, 404);
  EXPECT_EQ(Get(url + "ask?word=yes").body, "you said yes");
  struct Case {
    const char* range;
    long status;
    const char* body;
  };
  for (auto [range, status, body] :
       {Case{"2-4", 206, "234"}, {"8-99", 206, "89"}, {"-3", 206, "789"}, {"10-12", 416, ""}}) {
    auto reply = Get(url + "files/a.bin", range);
    EXPECT_EQ(reply.status, status) << range;
    if (status == 206) EXPECT_EQ(reply.body, body) << range;
  }

  server.faults.ignoreRanges = true;
  EXPECT_EQ(Get(url + "files/a.bin", "2-4").body, "0123456789");
  server.faults.damageEvery = 1;
  auto damaged = Get(url + "files/a.bin").body;
  EXPECT_EQ(damaged.size(), 10u);
  EXPECT_NE(damaged, "0123456789");
  server.faults.damageEvery = 0;
  server.Forget();
  server.faults.cutAfter = 4;
  auto cut = Get(url + "files/a.bin");
  EXPECT_NE(cut.result, CURLE_OK);
  EXPECT_EQ(cut.body, "0123");
  EXPECT_EQ(server.Transfers().at(0).sent, 4);
  server.faults.cutAfter = -1;
  server.faults.failEvery = 1;
  EXPECT_EQ(Get(url + "files/a.bin").status, 503);
  std::filesystem::remove_all(folder);
}

// More than there are threads, each sending a request without an end, a letter at a time.
TEST(HttpServer, SlowCallersKeepNobodyOut) {
  constexpr int kCallers = 300;
  rlimit files{};
  getrlimit(RLIMIT_NOFILE, &files);
  files.rlim_cur = files.rlim_max;
  setrlimit(RLIMIT_NOFILE, &files);
  HttpServer server;
  server.Answers("/ask", [](auto&) { return HttpServer::Answer{"yes"}; });
  sockaddr_in address{.sin_family = AF_INET, .sin_port = htons(static_cast<std::uint16_t>(server.Port()))};
  address.sin_addr.s_addr = htonl(INADDR_LOOPBACK);
  std::vector<int> callers(kCallers);
  for (int& caller : callers) {
    caller = socket(AF_INET, SOCK_STREAM, 0);
    ASSERT_EQ(connect(caller, reinterpret_cast<sockaddr*>(&address), sizeof address), 0);
    send(caller, "GET /", 5, MSG_NOSIGNAL);
  }
  std::jthread trickle([&](const std::stop_token& end) {
    for (; !end.stop_requested(); std::this_thread::sleep_for(std::chrono::milliseconds(200)))
      for (int caller : callers) send(caller, "a", 1, MSG_NOSIGNAL);
  });
  EXPECT_EQ(Get(server.Url() + "ask").body, "yes");
  trickle.request_stop();
  trickle.join();
  for (int caller : callers) close(caller);
}

TEST(HttpServer, GivesClientsTheirFilesAndNoneOfTheGameServers) {
  auto folder = std::filesystem::temp_directory_path() / ("updates_test" + std::to_string(getpid()));
  for (auto* part : {"patch", "tables"}) {
    std::filesystem::create_directories(folder / part);
    std::ofstream(folder / part / "file") << part;
  }
  HttpServer server;
  ServeUpdates(server, folder.string(), 1);
  EXPECT_EQ(Get(server.Url() + "patch/file").body, "patch");
  for (auto* path : {"tables/file", "./tables/file", "patch/../tables/file", "/tables/file"})
    EXPECT_EQ(Get(server.Url() + path).status, 404) << path;
  std::filesystem::remove_all(folder);
}
