#include "server/http/http_server.hpp"

#include <arpa/inet.h>
#include <curl/curl.h>
#include <gtest/gtest.h>
#include <sys/resource.h>

#include <array>
#include <filesystem>
#include <fstream>
#include <thread>

#include "server/http/pending_connections.hpp"
#include "server/http/update_service.hpp"

namespace {

struct Reply {
  long status = 0;
  std::string body;
  CURLcode result = CURLE_OK;
};

constexpr const char* kElsewhere = "127.0.0.2";

Reply Ask(const std::string& url, const std::function<void(CURL*)>& prepare) {
  Reply reply;
  CURL* curl = curl_easy_init();
  curl_easy_setopt(curl, CURLOPT_URL, url.c_str());
  curl_easy_setopt(curl, CURLOPT_PATH_AS_IS, 1L);
  curl_easy_setopt(curl, CURLOPT_TIMEOUT, 60L);
  curl_easy_setopt(curl, CURLOPT_WRITEDATA, &reply.body);
  curl_easy_setopt(
      curl, CURLOPT_WRITEFUNCTION, +[](char* data, std::size_t, std::size_t size, std::string* to) {
        to->append(data, size);
        return size;
      });
  prepare(curl);
  reply.result = curl_easy_perform(curl);
  curl_easy_getinfo(curl, CURLINFO_RESPONSE_CODE, &reply.status);
  curl_easy_cleanup(curl);
  return reply;
}

Reply Get(const std::string& url, const char* range = nullptr) {
  return Ask(url, [&](CURL* curl) { curl_easy_setopt(curl, CURLOPT_RANGE, range); });
}

Reply Post(const std::string& url, const std::string& form, const char* from) {  // sends a valid ticket
  curl_slist* headers = curl_slist_append(nullptr, "Authorization: Bearer known");
  const Reply reply = Ask(url, [&](CURL* curl) {
    curl_easy_setopt(curl, CURLOPT_HTTPHEADER, headers);
    curl_easy_setopt(curl, CURLOPT_INTERFACE, from);
    curl_easy_setopt(curl, CURLOPT_POSTFIELDSIZE, static_cast<long>(form.size()));
    curl_easy_setopt(curl, CURLOPT_POSTFIELDS, form.data());
  });
  curl_slist_free_all(headers);
  return reply;
}

}  // namespace

TEST(HttpServer, ServesFilesRangesAndFaults) {
  auto folder = std::filesystem::temp_directory_path() / ("http_server_test" + std::to_string(getpid()));
  std::filesystem::create_directories(folder / "sub");
  std::ofstream(folder / "a.bin") << "0123456789";
  std::ofstream(folder / "sub/empty");
  HttpServer server;
  server.ServeFolder("/", (folder / "sub").string());
  server.ServeFolder("/files/", folder.string());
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
  EXPECT_EQ(Get(url + "ask?word=yes", "0-,0-,0-").body, "you said yes") << "an answer comes once";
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
  server.ForgetTransfers();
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

namespace {

constexpr std::size_t kLarge = 30 << 20;
constexpr std::chrono::milliseconds kTurn{10};
// Seconds within which a caller is answered, unless other callers block the server.
constexpr double kSoon = 10;

std::string RequestFor(const std::string& page) { return "GET /" + page + " HTTP/1.1\r\nHost: town\r\n\r\n"; }

int ConnectAndSend(int port,
                   const std::string& request) {  // sends `request` from another address; returns the socket
  const int line = socket(AF_INET, SOCK_STREAM | SOCK_CLOEXEC, 0);
  const sockaddr_in here{AF_INET, 0, {inet_addr(kElsewhere)}};
  const sockaddr_in there{AF_INET, htons(static_cast<std::uint16_t>(port)), {htonl(INADDR_LOOPBACK)}};
  if (bind(line, reinterpret_cast<const sockaddr*>(&here), sizeof here) == 0 &&
      connect(line, reinterpret_cast<const sockaddr*>(&there), sizeof there) == 0)
    send(line, request.data(), request.size(), MSG_NOSIGNAL);
  return line;
}

void AllowManyConnections() {
  rlimit files{};
  getrlimit(RLIMIT_NOFILE, &files);
  files.rlim_cur = files.rlim_max;
  setrlimit(RLIMIT_NOFILE, &files);
}

// Callers at one address, with more connections than the server has threads for it. Each repeats its request
// after every answer.
class Strangers {
 public:
  Strangers(int port, const std::string& request) {
    AllowManyConnections();
    for (int i = 0; i < kLines; ++i) lines.push_back(ConnectAndSend(port, request));
    asking = std::jthread([this, port, request](const std::stop_token& end) {
      std::array<char, 4096> some;
      for (; !end.stop_requested(); std::this_thread::sleep_for(kTurn))
        for (int& line : lines) {
          const ssize_t got = recv(line, some.data(), some.size(), MSG_DONTWAIT);
          if (got == std::ssize(some) || (got < 0 && errno == EAGAIN)) continue;
          if (got > 0 && send(line, request.data(), request.size(), MSG_NOSIGNAL) > 0) continue;
          close(line);
          line = ConnectAndSend(port, request);
        }
    });
  }
  ~Strangers() {
    asking = {};
    for (int line : lines) close(line);
  }

 private:
  static constexpr int kLines = 300;
  std::vector<int> lines;
  std::jthread asking;
};

struct CrowdedServer : testing::Test {
  CrowdedServer() {
    std::filesystem::create_directories(folder);
    std::ofstream(folder / "small") << "yes";
    std::ofstream(folder / "large") << std::string(kLarge, 'x');
    server->ServeFolder("/", folder.string());
  }
  ~CrowdedServer() override { std::filesystem::remove_all(folder); }
  double SecondsToGet() const {
    const auto from = std::chrono::steady_clock::now();
    EXPECT_EQ(Get(server->Url() + "small").body, "yes");
    return std::chrono::duration<double>(std::chrono::steady_clock::now() - from).count();
  }
  const std::filesystem::path folder =
      std::filesystem::temp_directory_path() / ("town" + std::to_string(getpid()));
  std::unique_ptr<HttpServer> server = std::make_unique<HttpServer>();
};

}  // namespace

TEST_F(CrowdedServer, EndlessRequestsBlockNeitherOthersNorShutdown) {
  for (const char* page : {"large", "small"}) {
    Strangers strangers(server->Port(), RequestFor(page));
    EXPECT_LT(SecondsToGet(), kSoon) << page;
    if (page == std::string_view("small")) server = nullptr;
  }
}

TEST_F(CrowdedServer, ASlowDownloadFinishesDespiteACrowd) {
  const int line = ConnectAndSend(server->Port(), RequestFor("large"));
  Strangers strangers(server->Port(), RequestFor("small"));
  std::vector<char> some(10'000);
  std::size_t got = 0;
  for (int turn = 0; turn < 40; ++turn, std::this_thread::sleep_for(10 * kTurn))
    got += std::max<ssize_t>(0, recv(line, some.data(), some.size(), 0));
  for (ssize_t more = 1; more > 0; got += more)
    more = std::max<ssize_t>(0, recv(line, some.data(), some.size(), 0));
  EXPECT_GT(got, kLarge);
  close(line);
}

TEST_F(CrowdedServer, EndlessUploadsLeaveRoomForOthers) {
  server->Answers(
      "/form", [](auto&) { return HttpServer::Answer{"yes"}; },
      [](const HttpServer::Request& request) { return request.ticket == "known"; });
  for (bool areKnown : {false, true}) {
    const std::string form = Format(
        "POST /form HTTP/1.1\r\nAuthorization: Bearer {0}\r\nContent-Type: text/plain\r\n"
        "Content-Length: 17000000\r\n\r\n{1}",
        areKnown ? "known" : "guessed", std::string(16'900'000, 'x'));
    std::array<int, 33> lines{};
    {
      std::vector<std::jthread> strangers;
      for (int& line : lines) strangers.emplace_back([&] { line = ConnectAndSend(server->Port(), form); });
    }
    // Strangers without a valid ticket do not even block players at their own address.
    const auto reply =
        Post(server->Url() + "form", std::string(2 << 20, 'x'), areKnown ? "127.0.0.1" : kElsewhere);
    EXPECT_EQ(reply.body, "yes") << areKnown;
    for (int line : lines) close(line);
  }
}

TEST_F(CrowdedServer, ACallerIsServedWhenNoFurtherThreadCanStart) {
  pthread_attr_t usual, huge;
  pthread_getattr_default_np(&usual);
  pthread_attr_init(&huge);
  pthread_attr_setstacksize(&huge, std::size_t{1} << 47);
  pthread_setattr_default_np(&huge);
  const int line = ConnectAndSend(server->Port(), RequestFor("large"));
  recv(line, std::array<char, 1>().data(), 1, 0);  // the caller never reads the rest
  EXPECT_LT(SecondsToGet(), 8) << "less patience with him than while nobody waits";
  pthread_setattr_default_np(&usual);
  close(line);
}

// All callers share one address. Some send an endless request byte by byte, the others send nothing.
TEST(HttpServer, SlowAndSilentConnectionsDoNotBlockOthers) {
  constexpr int kCallers = 1000;
  AllowManyConnections();
  HttpServer server;
  server.Answers("/ask", [](auto&) { return HttpServer::Answer{"yes"}; });
  sockaddr_in address{.sin_family = AF_INET, .sin_port = htons(static_cast<std::uint16_t>(server.Port()))};
  address.sin_addr.s_addr = htonl(INADDR_LOOPBACK);
  std::vector<int> callers(kCallers);
  for (int& caller : callers) {
    caller = socket(AF_INET, SOCK_STREAM, 0);
    ASSERT_EQ(connect(caller, reinterpret_cast<sockaddr*>(&address), sizeof address), 0);
    if (caller % 2) send(caller, "GET /", 5, MSG_NOSIGNAL);
  }
  std::jthread trickle([&](const std::stop_token& end) {
    for (; !end.stop_requested(); std::this_thread::sleep_for(std::chrono::milliseconds(200)))
      for (int caller : callers)
        if (caller % 2) send(caller, "a", 1, MSG_NOSIGNAL);
  });
  const auto from = std::chrono::steady_clock::now();
  EXPECT_EQ(Get(server.Url() + "ask").body, "yes");
  EXPECT_LT(std::chrono::steady_clock::now() - from, std::chrono::duration<double>(kSoon));
  trickle.request_stop();
  trickle.join();
  for (int caller : callers) close(caller);
}

// Accepting new connections one at a time would delay all other callers.
TEST(NewCallersTest, AcceptsAllPendingConnectionsAtOnce) {
  constexpr int kCallers = 20;
  sockaddr_in address{.sin_family = AF_INET, .sin_addr = {htonl(INADDR_LOOPBACK)}};
  socklen_t size = sizeof address;
  const int outside = socket(AF_INET, SOCK_STREAM, 0);
  ASSERT_EQ(bind(outside, reinterpret_cast<sockaddr*>(&address), size), 0);
  ASSERT_EQ(listen(outside, kCallers), 0);
  getsockname(outside, reinterpret_cast<sockaddr*>(&address), &size);
  std::vector<int> callers(kCallers);
  for (int& caller : callers) {
    caller = socket(AF_INET, SOCK_STREAM, 0);
    ASSERT_EQ(connect(caller, reinterpret_cast<sockaddr*>(&address), size), 0);
    send(caller, "GET / HTTP/1.1\r\n\r\n", 18, MSG_NOSIGNAL);
  }
  int heard = 0;
  PendingConnections(outside, [&](const std::string&, int caller) { ++heard, close(caller); }).Poll();
  EXPECT_EQ(heard, kCallers);
  callers.push_back(outside);
  for (int each : callers) close(each);
}

TEST(HttpServer, ServesClientFilesButNotServerTables) {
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

// Old clients read gateway.txt whole or up to its first `[`. The last value of a name counts.
TEST(HttpServer, AsksOlderClientsToUpdate) {
  HttpServer server;
  ServeUpdates(server, "nowhere", 1);
  const std::string gateway = Get(server.Url() + "gateway.txt").body;
  for (const std::string& read : {gateway.substr(0, gateway.find('[')), gateway}) {
    auto last = [&](const std::string& name) {
      const auto from = read.rfind(name + " = ") + name.size() + 3;
      return read.substr(from, read.find('\n', from) - from);
    };
    EXPECT_GT(std::stod(Get(last("resourceUrl") + "Android/newversion.txt").body), 18.9);
    EXPECT_EQ(last("updateInGame"), "false");
  }
}
