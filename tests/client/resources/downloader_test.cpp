/*
 * Drives the downloader and its loaders against a local HTTP server and checks what lands on disk,
 * what was requested and which callbacks ran. A test puts bytes in the served folder, gets a
 * DownloadFile that points at them, starts a download and then runs frames until the finish
 * callback has counted up. The server's fault settings cut, slow, damage or refuse transfers, and
 * its transfer list shows how much was really fetched. The downloader's limits are static, so the
 * fixture's destructor sets them back for the next test.
 */
#include "client/resources/downloader.hpp"

#include "client/core/debugger.hpp"
#include "client/resources/file_downloader.hpp"
#include "client/resources/web_downloader.hpp"
#include "tests/client/resources/installation.hpp"
#include "tests/errors.hpp"

using Qm::Downloader;
using Qm::DownloadFile;

namespace {

// The bytes depend on the seed alone, so a test can compute the expected content again instead of
// keeping it. The unsigned product wraps around, and the top eight bits of each new state become a
// byte: seed 0 gives 1013904223 >> 24 = 60 first.
std::string RandomContent(std::size_t size, unsigned seed = 1) {
  std::string bytes(size, '\0');
  for (auto& byte : bytes) byte = static_cast<char>((seed = seed * 1664525 + 1013904223) >> 24);
  return bytes;
}

// Records downloads from a test server, with their progress reports.
class Download : public testing::Test {
 protected:
  Download() {
    folder = game.folder / "files";
    game.server.ServeFolder("/files/", folder.string());
  }
  // These are statics that outlive the fixture, so a limit set in one test would otherwise apply
  // to the following ones.
  ~Download() override {
    Downloader::downloadType = Downloader::retriesNum = 0;
    Downloader::maxDownloadCnt = 5;
    Downloader::downloaderTaskLimit = 10;
  }
  // Empty `bytes` write no file, so both addresses answer 404 unless the test puts something there
  // itself. The size is in units of 1024 bytes and is at least 1: 5000 bytes give 5, none give 1.
  // That lets missing files still carry weight in the progress. Unchecked files get the checksum
  // 0.
  std::shared_ptr<DownloadFile> ServeFile(const std::string& name, const std::string& bytes,
                                          bool isChecked = true) {
    if (!bytes.empty()) Files::Write((folder / name).string(), bytes);
    return std::make_shared<DownloadFile>(
        game.server.Url() + "files/" + name, game.server.Url() + "files/mirror/" + name, SavedPath(name),
        static_cast<int>(bytes.size() / 1024 + 1), isChecked ? Crc32(bytes) : 0, false);
  }
  std::string SavedPath(const std::string& name) const { return Device::persistentPath + "/saved/" + name; }

  // The callbacks write to the fixture's members, so these add up over several calls within one
  // test. `patch` chooses the entry point that can join parts of a large file into one request.
  std::shared_ptr<Downloader> Start(Downloader::DownloadList files, bool patch = false) {
    Common::ParamCallBack finish = [this](Value) { ++finished; };
    Common::ParamCallBack progress = [this](Value value) {
      shares.push_back(value.To<Args>().Get<float>(0));
    };
    Common::ParamCallBack single = [this](Value value) {
      std::lock_guard lock(mutex);
      arrived.insert(value.To<std::shared_ptr<DownloadFile>>()->savePath);
    };
    return patch ? Downloader::DownloadPatchFiles(files, finish, progress, single, Args{7})
                 : Downloader::DownloadFiles(files, finish, progress, single, Args{7});
  }
  // Waits for the first finish since `finished` was last 0, so a test that starts a second
  // download must reset the counter first. Returns false when the time runs out.
  bool WaitForEnd() {
    return Installation::Until([&] { return finished > 0; });
  }
  // Lists the requests since the server last forgot its transfers, repeated ones included, which
  // is how tests prove that something was not fetched.
  std::vector<std::string> RequestedPaths() const {
    std::vector<std::string> paths;
    for (auto& transfer : game.server.Transfers()) paths.push_back(transfer.path);
    return paths;
  }

  Installation game;
  std::filesystem::path folder;
  int finished = 0;
  std::vector<float> shares;
  std::mutex mutex;
  // A multiset, because a file listed twice is reported twice and both reports must count.
  std::multiset<std::string> arrived;
};

}  // namespace

TEST_F(Download, FetchesEveryFileOnceAndReportsProgress) {
  // An empty list creates no task, yet the finish callback runs before the call returns. The
  // exchange checks that and resets the counter for the real download.
  EXPECT_EQ(Start({}), nullptr);
  EXPECT_EQ(std::exchange(finished, 0), 1);
  Downloader::DownloadList files;
  for (int i = 0; i < 40; ++i) files.push_back(ServeFile("a" + std::to_string(i), RandomContent(5000, i)));
  // This file is already in place with the right checksum, so it is reported as arrived without a
  // request.
  Files::Write(SavedPath("a3"), RandomContent(5000, 3));
  files.push_back(files[5]);  // lists a file twice
  auto task = Start(files);
  ASSERT_TRUE(WaitForEnd());
  // 40 files and one repeat make 41 reports. The repeat shares its request and a3 needs none,
  // which leaves 40 - 1 = 39 requests.
  EXPECT_EQ(arrived.size(), 41u);
  EXPECT_EQ(RequestedPaths().size(), 39u);
  EXPECT_TRUE(std::is_sorted(shares.begin(), shares.end()));
  EXPECT_EQ(shares.back(), 1);
  EXPECT_TRUE(task->IsDone());
  EXPECT_EQ(Downloader::downloadingCnt, 0);
  for (int i = 0; i < 40; ++i)
    EXPECT_TRUE(Files::Read(SavedPath("a" + std::to_string(i))) == RandomContent(5000, i));
  EXPECT_EQ(Files::List(Device::persistentPath + "/saved").size(), 40u) << "nothing else is left";
  // Runs one more frame, in which a second finish call would show.
  Installation::Until([] { return true; });
  EXPECT_EQ(finished, 1);
}

TEST_F(Download, RetriesThenTriesTheMirrorThenGivesUp) {
  ExpectErrors("download file", "404");
  // Neither file is at its main address. "moved" gets a copy under the mirror address below, while
  // "gone" is nowhere.
  auto file = ServeFile("gone", ""), moved = ServeFile("moved", "");
  Files::Write((folder / "mirror/moved").string(), "here");
  // The mirror's content differs from the empty content the checksum was made from, so the check
  // is turned off.
  moved->crc = 0;
  Files::Write(SavedPath("gone"), "old");
  Start({file, moved});
  ASSERT_TRUE(WaitForEnd());
  // The callback for single files reports successes only, while the finish callback runs even
  // though one file failed.
  EXPECT_EQ(arrived, std::multiset<std::string>{SavedPath("moved")});
  EXPECT_EQ(Files::Read(SavedPath("moved")), "here");
  EXPECT_EQ(Files::Read(SavedPath("gone")), "old") << "a failed download leaves the file as it was";
  EXPECT_EQ(shares.back(), 0.5f) << "one of two files of the same size";
}

TEST_F(Download, FromAMissingServerDoesNotFloodTheLog) {
  ExpectErrors("Could", "retry download", "fail!");
  Debugger::Start(Device::persistentPath, false);
  testing::internal::CaptureStderr();
  // Reading the captured text also ends the capture, so this can be called just once.
  auto said = [] {
    const std::string lines = testing::internal::GetCapturedStderr();
    return std::ranges::count(lines, '\n');
  };
  for (const char* name : {"a1", "b2", "b3"}) {
    const auto file = ServeFile(name, "");
    // Both addresses point to a local port where no server is expected, so the mirror cannot help.
    // The file name is kept, which makes the messages of the three downloads differ.
    file->url = file->url2 = "http://127.0.0.1:1/" + file->url.substr(file->url.rfind('/') + 1);
    finished = 0;
    Start({file});
    EXPECT_TRUE(WaitForEnd());
  }
  Debugger::Stop();
  // Three lines in total, not three for each of the three downloads: similar messages with other
  // file names are not printed again. The log file below keeps more, 18 lines.
  EXPECT_EQ(said(), 3) << "why, that it tries again, and that it has given up";
  const std::string kept = Files::Read(Device::persistentPath + "/error.txt").value_or("");
  EXPECT_EQ(std::ranges::count(kept, '\n'), 3 * 6);
}

TEST_F(Download, SurvivesABadConnection) {
  ExpectErrors("retry download", "crc not match", "140000 bytes");
  std::string bytes = RandomContent(300000);
  auto file = ServeFile("big", bytes);
  // The first attempt brings 160000 of 300000 bytes. The 140000 left fit into the second attempt,
  // but only if it resumes; starting over would be cut at the same place each time.
  game.server.faults.cutAfter = 160000;
  Start({file});
  ASSERT_TRUE(WaitForEnd());
  EXPECT_TRUE(Files::Read(SavedPath("big")) == bytes) << "each attempt went on where the last one ended";

  // The map runs its cases in the order of their names: busy, damaged, no ranges. Each fault is
  // switched off again at the end, so that the cases don't mix.
  for (auto& [what, fault] : std::map<std::string, std::function<void(bool)>>{
           {"damaged", [&](bool on) { game.server.faults.damageEvery = on ? 2 : 0; }},
           {"no ranges", [&](bool on) { game.server.faults.ignoreRanges = on; }},
           {"busy", [&](bool on) { game.server.faults.failEvery = on ? 2 : 0; }}}) {
    game.server.faults.cutAfter = -1;
    fault(true);
    // A complete file with the right checksum would be accepted without a request, so it has to
    // go. The partial file holds the true first 1000 bytes and makes the downloader ask for the
    // rest. A server that ignores ranges sends the whole file instead, which must not be appended
    // to those 1000 bytes.
    Files::Delete(SavedPath("big"));
    Files::Write(SavedPath("big") + ".temp", bytes.substr(0, 1000));
    finished = 0;
    Start({file});
    ASSERT_TRUE(WaitForEnd());
    EXPECT_TRUE(Files::Read(SavedPath("big")) == bytes) << what;
    fault(false);
  }
}

TEST_F(Download, CanBePausedStoppedAndQueued) {
  // With one place, the second download has to wait for the first. At 200000 bytes a second a file
  // of 100000 bytes needs at least half a second, which leaves time to pause it.
  Downloader::downloaderTaskLimit = 1;
  game.server.faults.bytesPerSecond = 200000;
  auto first = Start({ServeFile("one", RandomContent(100000)), ServeFile("two", RandomContent(100000, 2))});
  auto second = Start({ServeFile("three", RandomContent(1000))});
  auto song = Start({ServeFile("song.mp3", RandomContent(1000))});
  EXPECT_EQ(Downloader::downloadingCnt, 2) << "songs never wait";
  ASSERT_TRUE(Installation::Until([&] { return song->IsDone() && first->Progress() > 0.1f; }));
  EXPECT_EQ(second->Progress(), 0);
  first->PauseDownload(true);
  // The condition is never true, so this just runs frames for 0.8 seconds, longer than one of the
  // files needs at full speed.
  Installation::Until([] { return false; }, 0.8);
  EXPECT_EQ(arrived.count(SavedPath("one")) + arrived.count(SavedPath("two")), 0u);
  EXPECT_FALSE(first->IsDone());
  first->PauseDownload(false);
  // Three downloads finish, but they hold four files, as the first one has two.
  ASSERT_TRUE(Installation::Until([&] { return finished == 3; }));
  EXPECT_EQ(arrived.size(), 4u);

  finished = 0;
  auto running = Start({ServeFile("four", RandomContent(1000000))}),
       waiting = Start({ServeFile("five", RandomContent(1000))}),
       dropped = Start({ServeFile("six", RandomContent(1000))});
  // Stops one download that is still queued and one that is running. Both report their end within
  // the call, since no frame runs before the check. The repeated stop adds nothing, so the count
  // is 2 and not 3.
  waiting->StopDownload();
  running->StopDownload();
  running->StopDownload();
  EXPECT_EQ(finished, 2);
  EXPECT_EQ(Downloader::downloadingCnt, 1) << "the next one has taken its place";
  auto last = Start({ServeFile("seven", RandomContent(1000))});
  Downloader::ClearDownloadingTask();
  ASSERT_TRUE(Installation::Until([&] { return Downloader::downloadingCnt == 0; }));
  // Two downloads were left, one running and one queued, and clearing them brings just one more
  // finish call.
  EXPECT_EQ(finished, 3);
}

TEST_F(Download, MayBeStoppedFromItsOwnCallbacks) {
  ExpectErrors("the transfer was aborted");
  Downloader::downloaderTaskLimit = 1;
  std::shared_ptr<Downloader> first, second;
  // The callbacks use `first` and `second` by reference, so they must not run before the
  // assignments are done. Stopping a download inside its own finish callback must not call that
  // callback again, and stopping it on a file's arrival must still end it once: two finish calls
  // in all.
  first =
      Downloader::DownloadFiles({ServeFile("one", "1")}, [&](Value) { ++finished, first->StopDownload(); });
  second = Downloader::DownloadFiles(
      {ServeFile("two", "2")}, [&](Value) { ++finished; }, [&](Value) { second->StopDownload(); });
  EXPECT_TRUE(Installation::Until([&] { return finished >= 2; }));
  EXPECT_EQ(finished, 2);
  EXPECT_EQ(Downloader::downloadingCnt, 0);
}

TEST_F(Download, TimesOutOnASlowServer) {
  ExpectErrors("download file", "timed out");
  auto file = ServeFile("slow", RandomContent(10000), false);
  // The mirror has no such file and would answer 404, so the slow address is used for both. 10000
  // bytes at 200 a second would take 50 seconds, far beyond the limit of 0.1.
  file->url2 = file->url;
  file->mostSeconds = 0.1;
  game.server.faults.bytesPerSecond = 200;
  Start({file});
  ASSERT_TRUE(WaitForEnd());
  EXPECT_TRUE(Files::List(Device::persistentPath + "/saved").empty());
}

TEST_F(Download, CanFetchPartOfALargeFile) {
  // The end of a range is exclusive: bytes 1000 to 6000 are the 5000 bytes from offset 1000. The
  // part is also served under its own name, so the request list proves that it came out of the
  // large file.
  const std::string packed = RandomContent(9000), part = packed.substr(1000, 5000);
  const std::string url = ServeFile("packed.bin", packed)->url;
  auto file = ServeFile("part", part, false);
  file->SetBigDownloadParam(url, "", 1000, 6000, true);
  Downloader::downloadType = 2;
  Start({file});
  ASSERT_TRUE(WaitForEnd());
  EXPECT_EQ(RequestedPaths(), std::vector<std::string>{"/files/packed.bin"});
  EXPECT_TRUE(Files::Read(SavedPath("part")) == part);

  // With 700 bytes already there, the request must start at 1000 + 700 = 1700 and still end at
  // 6000.
  Files::Write(SavedPath("again.temp"), part.substr(0, 700));
  Common::SmallDownloader loader;
  loader.DownloadFile(url, SavedPath("again"), 1000, 6000);
  ASSERT_TRUE(Installation::Until([&] { return loader.finish(); }));
  EXPECT_EQ(game.server.Transfers().back().from, 1700);
  EXPECT_TRUE(Files::Read(SavedPath("again")) == part);
}

TEST_F(Download, ALoaderFetchesWholeFilesOneAfterAnother) {
  const std::string bytes = RandomContent(9000), url = ServeFile("whole", bytes)->url;
  // The same loader is used for three transfers in a row, so the error of the first must be gone
  // when the second succeeds.
  Common::WebDownloader loader;
  auto failure = [&] {
    EXPECT_TRUE(Installation::Until([&] { return loader.finish(); }));
    return loader.error();
  };
  loader.DownloadFile(url + ".not", SavedPath("whole"), 0, 0);
  EXPECT_NE(failure().find("404"), std::string::npos);

  // This loader neither resumes nor fetches ranges: the foreign partial file and the range 1000 to
  // 2000 are both ignored, and all 9000 bytes arrive.
  Files::Write(SavedPath("whole.temp"), "left by another");
  loader.DownloadFile(url, SavedPath("whole"), 1000, 2000);
  EXPECT_EQ(failure(), "");
  EXPECT_EQ(loader.process(), 1);
  EXPECT_TRUE(Files::Read(SavedPath("whole")) == bytes);

  std::string given;
  // The bytes go to the callback and are not saved, so "whole" stays the one file in the folder.
  loader.DownloadData(url, SavedPath("data"), [&](Args answer) { given = answer.Get<Bytes>(0); }, 0, 0);
  EXPECT_EQ(failure(), "");
  EXPECT_TRUE(given == bytes);
  EXPECT_EQ(Files::List(Device::persistentPath + "/saved"), std::vector<std::string>{"whole"});
}

TEST_F(Download, GroupsNearbyPartsOfALargeFileIntoOneRequest) {
  ExpectErrors("CRC NOT MATCH");
  Downloader::downloadType = 1;
  Downloader::retriesNum = 1;
  std::string packed = RandomContent(600000);
  Files::Write((folder / "packed.bin").string(), packed);
  auto part = [&](const std::string& name, int from, int to) {
    auto bytes = packed.substr(static_cast<std::size_t>(from), static_cast<std::size_t>(to - from));
    auto file = ServeFile(name, bytes);
    // Replaces the size worked out from the bytes, so that parts as different as 1 byte and 449999
    // bytes count the same.
    file->size = 2000;
    file->SetBigDownloadParam(game.server.Url() + "files/packed.bin", "", from, to, true);
    return file;
  };
  struct Case {
    const char* what;
    int gap;
    std::size_t requests;
  };
  for (auto [what, gap, requests] :
       {Case{"a small gap is fetched along", 200000, 1}, {"a large one parts them", 50000, 2}}) {
    // "a" and "b" touch, while 100000 bytes lie between the end of "b" and the start of "c". A
    // limit of 200000 bridges that gap with one request; a limit of 50000 splits it into two.
    Downloader::maxBreakSize = gap;
    std::filesystem::remove_all(Device::persistentPath + "/saved");
    std::filesystem::create_directories(Device::persistentPath + "/saved");
    game.server.ForgetTransfers();
    finished = 0;
    Start({part("a", 1000, 50000), part("b", 50000, 50001), part("c", 150001, 600000)}, true);
    ASSERT_TRUE(WaitForEnd());
    EXPECT_EQ(RequestedPaths(), std::vector<std::string>(requests, "/files/packed.bin")) << what;
    EXPECT_TRUE(Files::Read(SavedPath("c")) == packed.substr(150001)) << what;
  }
  // A wrong file ends its group's download; it and later files are fetched singly.
  auto wrong = part("d", 2000, 3000);
  // The large file holds other bytes at this place than the checksum asks for, while the file
  // served under its own name is right. The group therefore fails at "d", and the single download
  // repairs it.
  Files::Write((folder / "d").string(), "right");
  wrong->crc = Crc32("right");
  finished = 0;
  Start({part("e", 0, 2000), wrong, part("f", 3000, 4000)}, true);
  ASSERT_TRUE(WaitForEnd());
  EXPECT_EQ(Files::Read(SavedPath("d")), "right");
  EXPECT_TRUE(Files::Read(SavedPath("f")) == packed.substr(3000, 1000));
  // The fixture's destructor does not set this limit, so the test does.
  Downloader::maxBreakSize = 512000;
}

TEST_F(Download, OfALargeFileRunsInPartsAndResumes) {
  struct Case {
    std::size_t size, parts;
  };
  for (auto [size, parts] : {Case{600000, 1}, {3500000, 4}}) {
    std::string bytes = RandomContent(size), name = "parts" + std::to_string(size);
    auto file = ServeFile(name, bytes);
    Qm::FileDownloader loader;
    // Shorter than the whole file of 600000 bytes and than an even quarter of 3500000, which is
    // 875000, so the first run fails in both cases.
    game.server.faults.cutAfter = 500000;
    game.server.ForgetTransfers();
    loader.DownloadFile(file->url, file->savePath, 0, 0);
    ASSERT_TRUE(Installation::Until([&] { return loader.finish(); }));
    EXPECT_FALSE(loader.error().empty());
    // The record of progress takes 8 bytes for each part, so 8 or 32 bytes here. It must outlive
    // the failure, as the second run continues from it.
    EXPECT_EQ(Files::Length(SavedPath(name) + ".downloadcfg"), static_cast<std::int64_t>(8 * parts));
    game.server.faults.cutAfter = -1;
    game.server.ForgetTransfers();
    loader.DownloadFile(file->url, file->savePath, 0, 0);
    ASSERT_TRUE(Installation::Until([&] { return loader.finish(); }));
    EXPECT_EQ(loader.error(), "");
    EXPECT_TRUE(Files::Read(SavedPath(name)) == bytes);
    EXPECT_FALSE(Files::Exists(SavedPath(name) + ".downloadcfg"));
    auto again = game.server.Transfers();
    again.erase(again.begin());  // ignores the first transfer, which only queries the length
    // Parts were cut after 500000 bytes, so a resumed transfer starts well inside the file. One
    // that began again at 0 would fail here.
    for (auto& transfer : again) EXPECT_GE(transfer.from, 400000);
  }
}
