#include <cstdlib>
#include <filesystem>
#include <fstream>
#include <random>
#include <stdexcept>

#include "benchmarks/bench.hpp"
#include "engine/data/lzma.hpp"
#include "engine/http/http.hpp"
#include "server/http/http_server.hpp"

namespace {

void Run(const std::string& command) {
  if (std::system(command.c_str()) != 0) throw std::runtime_error(command);
}

// Returns how many times as fast `ours` is as `theirs`, by the fastest of 7 runs each.
// Alternates the runs, so that other programs slow both equally.
template <class Theirs, class Ours>
double Against(Theirs theirs, Ours ours) {
  double their = 1e9, our = 1e9;
  for (int i = 0; i < 7; ++i)
    their = std::min(their, SecondsOf(theirs, 1)), our = std::min(our, SecondsOf(ours, 1));
  return their / our;
}

struct Folder {
  std::filesystem::path path =
      std::filesystem::temp_directory_path() / ("bench" + std::to_string(std::random_device()()));
  Folder() { std::filesystem::create_directories(path); }
  ~Folder() { std::filesystem::remove_all(path); }
  std::string File(const char* name) const { return (path / name).string(); }
};

}  // namespace

// Compares the speed of unpacking 48 MiB of table text into a file to that of xz.
// Above 1, the game is faster.
BENCH(lzma_against_xz, "x") {
  Folder folder;
  std::string data;
  std::mt19937 chance(1);
  while (data.size() < 48u << 20)
    data +=
        "row " + std::to_string(chance() % 50'000) + " = { name = \"" + std::to_string(chance()) + "\" }\n";
  std::string framed = Lzma::Pack(data);
  std::string size(8, '\0');
  for (std::size_t i = 0; i < 8; ++i) size[i] = static_cast<char>(data.size() >> (8 * i));
  std::ofstream(folder.File("a.lzma"), std::ios::binary) << framed.substr(4, 5) << size << framed.substr(9);
  return Against([&] { Run("xz -dc " + folder.File("a.lzma") + " >" + folder.File("theirs")); },
                 [&] {
                   std::ofstream out(folder.File("ours"), std::ios::binary);
                   Lzma::Unpack(framed, [&](std::string_view part) {
                     out.write(part.data(), static_cast<std::streamsize>(part.size()));
                   });
                 });
}

// Compares the speed of downloading 389 MB of a larger file from a local server to that of curl.
// Above 1, the game is faster. Both write to /dev/null, since a disk would be slower than the transfer.
BENCH(download_against_curl, "x") {
  Folder folder;
  {
    std::ofstream file(folder.File("big"), std::ios::binary);
    std::string block(1 << 20, 'x');
    for (int i = 0; i < 400; ++i) file << block;
  }
  for (auto* name : {"theirs", "ours"}) std::filesystem::create_symlink("/dev/null", folder.File(name));
  HttpServer server;
  server.ServeFolder("/", folder.path.string());
  std::string address = server.Url() + "big";
  constexpr std::int64_t kFrom = 1'000'000, kTo = 390'000'000;
  return Against(
      [&] {
        Run("curl -sS -r " + std::to_string(kFrom) + "-" + std::to_string(kTo - 1) + " -o " +
            folder.File("theirs") + " " + address);
      },
      [&] {
        auto request = HttpRequest::Get(address);
        request.range = {kFrom, kTo};
        auto call = HttpCall::Start(request, folder.File("ours"));
        while (!call->IsDone()) std::this_thread::sleep_for(std::chrono::microseconds(100));
        if (!call->Error().empty()) throw std::runtime_error(call->Error());
      });
}
