/*
 * Loads resources from an installed client in several ways: in the background, after a download,
 * as scenes, from an expansion file and as copies out of the package. Callbacks write their
 * results into one string, so a comparison shows both what was loaded and in which order. An empty
 * result after a name means that nothing was loaded. The last two tests cover the parsing of patch
 * lists and the cache of head pictures.
 */
#include "client/resources/resource_loader.hpp"

#include "client/core/local_texture_cache.hpp"
#include "client/resources/copy_streaming_assets.hpp"
#include "client/resources/patch_configs.hpp"
#include "client/resources/scene_loader.hpp"
#include "engine/data/zip.hpp"
#include "engine/device/phone.hpp"
#include "engine/script/script.hpp"
#include "tests/client/resources/installation.hpp"
#include "tests/errors.hpp"

using Common::ResourceLoader;
using Common::ResourceManager;
using Common::SceneLoader;

namespace {

struct Loader : testing::Test {
  Installation game{{{"Game.scene", "<scene/>"},
                     {"A.txt", "a"},
                     {"Optional/B.txt", "b"},
                     {"Optional/Unpackage/C.bin", "c"},
                     {"Town.scene", "<scene><object name=\"Sky\"/><object name=\"Ground\"/></scene>"}}};
  // Runs after the member `game` has been built, as the manager reads the package installed there.
  Loader() { ResourceManager::Instance().Init(); }
  // Returns a callback that appends its result to `heard`.
  Common::ParamCallBack RecordResultAs(std::string name) {
    // Holds the name by value, because the callback may run long after this call. A value of
    // another kind adds just the name, so a failed load reads "none= ".
    return [this, name](Value value) {
      heard += name + "=";
      if (value.Is<std::shared_ptr<TextAsset>>())
        heard += value.To<std::shared_ptr<TextAsset>>()->text;
      else if (value.Is<Bytes>())
        heard += value.To<Bytes>();
      heard += " ";
    };
  }
  std::string heard;
};

}  // namespace

TEST_F(Loader, LoadsAsyncResourcesInOrder) {
  ExpectErrors("Unpackage resource", "no asset None.txt");
  ResourceLoader::LoadAsync("None.txt", "TextAsset", RecordResultAs("none"));
  ResourceLoader::LoadAsync("Install/Unpackage/Lua.bin", "TextAsset", RecordResultAs("raw"));
  // Neither can be loaded this way, and both callbacks run within the call, so no frame is needed.
  EXPECT_EQ(heard, "none= raw= ") << "at once";
  heard.clear();
  ResourceLoader::LoadAsync("A.txt", "TextAsset", RecordResultAs("first"));
  // The same asset in another spelling. Both callbacks must run, in the order of the calls.
  ResourceLoader::LoadAsync("a.TXT", "TextAsset", RecordResultAs("second"));
  EXPECT_TRUE(ResourceLoader::IsAsyncLoading());
  // Freeing unused assets in the middle of a load must not take away what is being loaded.
  ResourceManager::UnloadUnusedAssets();
  EXPECT_TRUE(Installation::Until([&] { return heard == "first=a second=a "; }));
  EXPECT_TRUE(Installation::Until([] { return !ResourceLoader::IsAsyncLoading(); }));
  // The installation fills this file with its own path. The buffer call serves such raw files and
  // gives nothing for an ordinary asset.
  EXPECT_EQ(ResourceLoader::LoadUnpackageResBuffer("Install/Unpackage/Lua.bin"),
            Bytes("Install/Unpackage/Lua.bin"));
  EXPECT_FALSE(ResourceLoader::LoadUnpackageResBuffer("A.txt"));
}

TEST_F(Loader, FetchesOptionalResourcesWhenTheyAreNeeded) {
  ExpectErrors("is not Optional");
  // A null result means that there is nothing to wait for: the callback has already run, here
  // without an asset.
  EXPECT_EQ(ResourceLoader::LoadOptionalRes("A.txt", "TextAsset", RecordResultAs("not optional")), nullptr);
  EXPECT_EQ(ResourceLoader::LoadOptionalRes("Optional/Unpackage/C.bin", "TextAsset", RecordResultAs("raw")),
            nullptr);
  EXPECT_EQ(ResourceLoader::LoadOptionalRes("Optional/None.txt", "TextAsset", RecordResultAs("none")),
            nullptr);
  EXPECT_EQ(heard, "not optional= raw= none= ");
  heard.clear();
  // The file must be downloaded first, so a task comes back and the callback runs in a later
  // frame.
  EXPECT_NE(ResourceLoader::LoadOptionalRes("Optional/B.txt", "TextAsset", RecordResultAs("b")), nullptr);
  EXPECT_EQ(heard, "");
  EXPECT_TRUE(Installation::Until([&] { return heard == "b=b "; }));
  // Now the file is here, so null is returned again, but this time the callback has received the
  // asset.
  EXPECT_EQ(ResourceLoader::LoadOptionalRes("Optional/B.txt", "TextAsset", RecordResultAs("again")), nullptr);
  EXPECT_EQ(heard, "b=b again=b ");
  heard.clear();
  EXPECT_NE(ResourceLoader::LoadOptionalUnpackageResBuffer("Optional/Unpackage/C.bin", RecordResultAs("c")),
            nullptr);
  EXPECT_TRUE(Installation::Until([&] { return heard == "c=c "; }));
  ResourceLoader::LoadOptionalAsync("Optional/B.txt", "TextAsset", RecordResultAs("step by step"));
  EXPECT_TRUE(Installation::Until([&] { return heard == "c=c step by step=b "; }));
}

TEST_F(Loader, ScenesKeepTheirBundles) {
  auto& manager = ResourceManager::Instance();
  auto town = SceneLoader::LoadSceneAsync("Town");
  float before = 0;
  EXPECT_TRUE(Installation::Until([&] {
    ResourceManager::UnloadUnusedAssets();  // frees unused assets, as some windows do
    EXPECT_GE(town->Progress(), before);
    // Read before IsDone, so the last value kept is the one at the end, which must be 1.
    before = town->Progress();
    return town->IsDone();
  }));
  EXPECT_EQ(before, 1);
  for (int i = 0; i < 3; ++i) ResourceManager::UnloadUnusedAssets();
  // The scene still holds its bundle after repeated clearing.
  EXPECT_EQ(manager.LoadedAssetBundles(), 1);
  town->Dispose();
  EXPECT_FALSE(town->IsDone());
  SceneLoader::LoadScene("Game");
  EXPECT_TRUE(Installation::Until([] { return World::FindScene("Game") && !World::FindScene("Town"); }));
}

TEST_F(Loader, PackagedFilesComeFromTheExpansionFileFirst) {
  struct Stored : DesktopPhone {
    std::string ExternalStoragePath() override { return Device::persistentPath; }
  };
  Phone::Use(std::make_unique<Stored>());
  ZipWriter zip;
  // The stored name has a backslash and capitals, while the lookups below use other spellings
  // without the folder.
  zip.Add("GameResources\\Big.TXT", "big", false);
  EXPECT_EQ(GoogleObbPath::GetMainObbPath(),
            Device::persistentPath + "/Android/obb/game.desktop/main.1.game.desktop.obb");
  Files::Write(GoogleObbPath::GetMainObbPath(), zip.Finish());
  // Drops the earlier state, so that the expansion file just written is noticed.
  ObbAssetLoad::Release();
  EXPECT_TRUE(ResourceManager::HasStreamingFile("big.txt"));
  EXPECT_EQ(ResourceManager::GetStreamingFile("Big.txt")->ReadAll(), Bytes("big"));

  auto settings = StreamingAssetLoad::GetFile("Setting.txt");
  ASSERT_TRUE(settings);
  std::string path;
  std::int64_t offset = 0;
  // Gives the place of the file within the package. Reading the raw bytes there must yield the
  // content, so the file has to be stored uncompressed.
  ASSERT_TRUE(StreamingAssetLoad::GetFile("setting.txt", path, offset));
  EXPECT_EQ(Files::Read(path, offset, settings->Length()), settings->ReadAll());
  EXPECT_FALSE(StreamingAssetLoad::GetFile("none", path, offset));
  // The phone is global, so the usual one is put back for later tests.
  Phone::Use(std::make_unique<DesktopPhone>());
}

TEST_F(Loader, CopiesFilesOutOfThePackage) {
  ExpectErrors("none not find", "file : none");
  CopyStreamingAssets::Files files;
  int sizes[] = {5, 1, 1, 1, 1, 1};
  CopyStreamingAssets::mMaxCopyThread = 4;
  for (int size : sizes)
    files.push_back(std::make_shared<CopyStreamingAssetFile>(
        "info.dat", size, Device::persistentPath + "/copies/", false, "copy" + std::to_string(files.size())));
  // One of the six files doesn't exist. The others must still be copied and the end reported,
  // which leaves five copies.
  files[3]->name = "none";
  // Atomic, so that the callback may set it from another thread.
  std::atomic<bool> finished = false;
  CopyStreamingAssets::CopyStreamingAssetsFiles(
      files, [&](Value args) { finished = args.To<Args>().Get<int>(0) == 7; }, nullptr, Args{7});
  std::vector<int> shares;
  for (auto& worker : CopyStreamingAssets::mCopyingThreads) shares.push_back(worker->mTotalSize);
  // The shares fit giving each file to the worker with the least so far: 5 goes to the first,
  // three files of 1 to the others, and the last two to the second and third.
  EXPECT_EQ(shares, (std::vector<int>{5, 2, 2, 1}));
  EXPECT_TRUE(Installation::Until([&] { return finished.load(); }));
  EXPECT_EQ(Files::List(Device::persistentPath + "/copies").size(), 5u);
  CopyStreamingAssets::mMaxCopyThread = 0;
}

TEST(PatchConfigs, KeepTheValidPartsOfADamagedList) {
  // The list holds a good channel, a second one with the same name and a number in place of a
  // channel. Three entries remain, and a search by name finds the first match.
  ExpectErrors("is no object", "no channle", "is no number", "JSON", "two channels");
  auto configs = PatchConfigs::Parse(R"({"newVersion": "19.0", "channels": [
      {"name": "a", "md5_all": "x", "md5_mini": "y", "size_all": 2048.9, "size_mini": 1, "patchs": [{"oldVersion": "18.1", "patch_all": "p"}]},
      {"name": "a"}, 5]})");
  ASSERT_TRUE(configs);
  ASSERT_EQ(configs->channels.size(), 3u);
  auto first = configs->GetChannel("a");
  // The fraction is cut off, so 2048.9 becomes 2048. A size that is missing, as in the patch
  // below, reads as 0.
  EXPECT_EQ(first->size_all, 2048);
  EXPECT_EQ(first->patchs.at(0)->patch_all, "p");
  EXPECT_EQ(first->patchs.at(0)->size_all, 0);
  // Writing the parsed list and reading it again must change nothing more, even though the input
  // was damaged.
  EXPECT_EQ(PatchConfigs::Parse(configs->ToJson())->ToJson(), configs->ToJson());
  EXPECT_FALSE(PatchConfigs::Parse("{}"));
  EXPECT_FALSE(PatchConfigs::Parse("no list"));

  auto pages = VersionUrlConfigs::Parse(
      R"({"channels": [{"name": "a", "url": "u"}, {"name": "a"}, {"name": "b", "url": "v"}]})");
  EXPECT_EQ(pages->GetChannelUpdateUrl("a"), "u");
  // Channel "b" comes after the repeated "a" and is not found, so a repeated name ends the list of
  // pages.
  EXPECT_EQ(pages->GetChannelUpdateUrl("b"), "");
}

TEST(LocalTextureCache, KeepsLoadedPicturesUntilItIsCleared) {
  Installation game({{"UI/LD/HeadPreview/2.png", Picture(2, 2).Png()}});
  ASSERT_TRUE(Common::ResourceManager::Instance().Init());
  auto& cache = LocalTextureCache::Instance();
  EXPECT_TRUE(cache.LoadDefaultHeadIcon(2));
  EXPECT_FALSE(cache.LoadDefaultHeadIcon(3));

  const std::string file = Device::persistentPath + "/head.png";
  // Neither a missing nor a damaged file may be remembered under the checksum, or the good picture
  // written next would never be loaded.
  EXPECT_FALSE(cache.LoadLocalImage(file, "sum"));
  Files::Write(file, "half a picture");
  EXPECT_FALSE(cache.LoadLocalImage(file, "sum"));
  Files::Write(file, Picture(4, 4).Png());
  auto head = cache.LoadLocalImage(file, "sum");
  ASSERT_TRUE(head);
  // With the file gone, the same texture can only come from the cache.
  Files::Delete(file);
  EXPECT_EQ(cache.LoadLocalImage(file, "sum"), head);
  cache.CleanAllImage();
  EXPECT_FALSE(cache.GetTextureByMd5("sum"));
}
