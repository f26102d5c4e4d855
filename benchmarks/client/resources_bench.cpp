#include <filesystem>
#include <fstream>

#include "benchmarks/bench.hpp"
#include "client/core/timer_manager.hpp"
#include "client/resources/downloader.hpp"
#include "client/resources/resource_manager.hpp"
#include "client/resources/self_update_manager.hpp"
#include "engine/device/device.hpp"
#include "engine/device/files.hpp"
#include "engine/objects/world.hpp"
#include "server/http/http_server.hpp"

namespace {

namespace fs = std::filesystem;

// A temporary folder for the game's files, and a local server for its downloads.
struct Place {
  fs::path folder = fs::temp_directory_path() / ("resources_bench" + std::to_string(getpid()));
  HttpServer server;
  Place() {
    SetLogSink([](LogLevel, std::string_view) {});
    fs::remove_all(folder);
    fs::create_directories(folder / "served");
    fs::create_directories(folder / "got");
    Device::persistentPath = (folder / "home").string();
    server.ServeFolder("/", (folder / "served").string());
  }
  ~Place() {
    Singletons::Clear();
    World::Clear();
    SetLogSink(nullptr);
    fs::remove_all(folder);
  }
  static void Until(const bool& done) {
    while (!done) {
      World::Frame(0.001);
      TimerManager::Instance().Update();
      std::this_thread::sleep_for(std::chrono::microseconds(200));
    }
  }
};

// Returns the game's speed in downloading `count` files of `size` bytes, relative to curl with as many
// connections; above 1 is faster.
double AgainstCurl(int count, std::size_t size, int connections) {
  Place place;
  std::ofstream list(place.folder / "list");
  Qm::Downloader::DownloadList files;
  for (int i = 0; i < count; ++i) {
    std::string name = Common::ResourceManager::GetResourceFileName(Md5(std::to_string(i)), ""),
                bytes(size, static_cast<char>('a' + i % 26));
    Files::Write((place.folder / "served" / name).string(), bytes);
    list << "url = " << place.server.Url() << name << "\noutput = " << (place.folder / "got" / name).string()
         << "\n";
    files.push_back(std::make_shared<Qm::DownloadFile>(place.server.Url() + name, "",
                                                       (place.folder / "own" / name).string(),
                                                       static_cast<int>(size / 1024), Crc32(bytes), false));
  }
  list.close();
  std::string command = "curl -s --no-progress-meter --create-dirs --parallel --parallel-max " +
                        std::to_string(connections) + " -K " + (place.folder / "list").string();
  auto fetchWithCurl = [&] {
    if (std::system(command.c_str())) throw std::runtime_error("curl failed");
  };
  Qm::Downloader::maxDownloadCnt = connections;
  auto fetch = [&] {
    bool done = false;
    Qm::Downloader::DownloadFiles(files, [&](Value) { done = true; });
    Place::Until(done);
  };
  double curl = 1e9, own = 1e9;  // seconds of the fastest runs
  for (int i = 0; i < 7; ++i) {
    for (auto* folder : {"got", "own"}) {  // not timed: deleting takes longer than the transfers
      fs::remove_all(place.folder / folder);
      fs::copy(place.folder / "served", place.folder / folder,
               fs::copy_options::recursive | fs::copy_options::directories_only);
    }
    curl = std::min(curl, SecondsOf(fetchWithCurl, 1)), own = std::min(own, SecondsOf(fetch, 1));
  }
  for (auto& file : files)
    if (!Files::Exists(file->savePath)) throw std::runtime_error("files are missing");
  Qm::Downloader::maxDownloadCnt = 5;
  return curl / own;
}

}  // namespace

// Measures the time to read the server's list of 50,000 files and compare it with the installed list.
// Returns the fastest of 5 comparisons.
BENCH(list_compare, "s") {
  Place place;
  Common::NewResourceDatas list;
  for (int i = 0; i < 50000; ++i) {
    auto entry = std::make_shared<Common::NewResourceData>();
    entry->path = "UI/LD/Shop/Picture" + std::to_string(i) + ".png";
    entry->key = Common::ResourceKey(entry->path);
    entry->crc = static_cast<std::uint32_t>(i);
    entry->size = 10;
    if (i % 3 == 0) entry->depends.push_back(Common::ResourceKey("UI/shared.png"));
    list.resources.push_back(entry);
  }
  auto& manager = Common::ResourceManager::Instance();
  std::string local = Common::ResourceManager::DataPath + "NewResourceList.ab";
  Files::Write(local, list.Encode());
  manager.LoadResourceList();
  for (int i = 0; i < 50; ++i) ++list.resources[static_cast<std::size_t>(i * 900)]->crc;
  std::string bytes = list.Encode();
  bool done = false;
  auto& update = Common::SelfUpdateManager::Instance();
  Device::network = 0;  // offline, so that Start only stores the callbacks
  update.Start([&](auto step) { done = step->State == Common::UpdateState::DownloadServerResource; }, nullptr,
               nullptr);
  Device::network = 1;
  return SecondsOf([&] {
    Files::Write(Device::persistentPath + "/NewResourceList.ab", bytes);
    done = false;
    update.ChangeCurrentUpdateState(Common::UpdateState::ComparServerResource, true);
    Place::Until(done);
  });
}

// Measures the time from starting the game until the first window is drawn, with nothing to install.
// Returns the faster of 2 starts.
BENCH(cold_start, "s") {
  const fs::path game = fs::read_symlink("/proc/self/exe").parent_path() / "game";
  const fs::path home = fs::temp_directory_path() / ("cold_start" + std::to_string(getpid()));
  const std::string command = "'" + game.string() + "' --until LaunchWindow --home '" + home.string() + "'";
  auto start = [&] {
    if (std::system(command.c_str())) throw std::runtime_error("the game did not start");
  };
  start();                               // installs the package
  double seconds = SecondsOf(start, 2);  // a fourth start within five minutes would offer a repair
  fs::remove_all(home);
  return seconds;
}

// Compare the download speed to that of curl, with 2,000 files of 4 kB
// over 5 connections, and with one file of 200 MiB over one connection.
BENCH(small_files_against_curl, "x") { return AgainstCurl(2000, 4000, 5); }
BENCH(large_file_against_curl, "x") { return AgainstCurl(1, 200 << 20, 1); }
