/*
 * Follows a resource from its name to its loaded asset: the list that maps hashed keys to records,
 * the start from the package, the search for files to download, the lifetime of bundles, and the
 * record and LZMA formats on disk. Tests that need files construct an Installation first and,
 * where they load resources, then call Init on the shared manager, whose list the later lookups
 * use. The manager, the settings and the script hooks are global, so state left by one step is
 * seen by the next.
 */
#include "client/resources/resource_manager.hpp"

#include "client/core/local_csv.hpp"
#include "client/core/lua_manager.hpp"
#include "client/resources/seven_zip_helper.hpp"
#include "tests/client/resources/installation.hpp"
#include "tests/errors.hpp"

using Common::ResourceLoader;
using Common::ResourceManager;

namespace {
ResourceManager& Manager() { return ResourceManager::Instance(); }
std::string KeyOf(const char* path) { return Common::ResourceKey(path); }
}  // namespace

TEST(ResourceList, SkipsDuplicateAndUnsafeEntries) {
  ExpectErrors("has key", "a file that cannot be");
  auto entry = [](std::string key, std::string suffix = {}) {
    auto data = std::make_shared<Common::NewResourceData>();
    data->key = key;
    data->suffix = suffix;
    return data;
  };
  Common::NewResourceDatas list;
  std::string good = KeyOf("UI/LD/Install/LaunchWindow.tmpl"), other = KeyOf("b");
  EXPECT_EQ(good, KeyOf("ui/ld/install/launchwindow.tmpl"));
  // Two of these eight entries survive, good and other. The rest are a repeated key, a key made of
  // path steps, suffixes with a path or a lone dot, a key one character short, and an empty key.
  for (auto& data :
       {entry(good), entry(other, ".mp3"), entry(good, ".again"), entry("../../../../etc/passwd"),
        entry(KeyOf("c"), "/../x"), entry(KeyOf("d"), "."), entry(KeyOf("e").substr(1)), entry("")})
    list.resources.push_back(data);
  Common::ResourceTable table(list);
  EXPECT_EQ(table.Count(), 2);
  // The first of two entries with one key wins, so the later one with the suffix .again is
  // dropped.
  EXPECT_EQ(table.Find(good)->suffix, "");
  // Files are spread over folders named after the first two characters of the key, and an empty
  // suffix becomes .ab.
  EXPECT_EQ(ResourceManager::GetResourceFileName(good, ""), good.substr(0, 2) + "/" + good + ".ab");
  EXPECT_EQ(ResourceManager::GetResourceFileName(other, ".mp3"), other.substr(0, 2) + "/" + other + ".mp3");

  auto flags = entry(good);
  using Flags = Common::NewResourceDataExtension;
  EXPECT_FALSE(Flags::IsInstall(flags) || Flags::IsUnpackage(flags) || Flags::IsOptionalLevel(flags, 0));
  // The value is 36: the low 4 marks the entry as optional, and the 4 shifted by 3 is bit 2 of the
  // levels, which is level 3 when counted from one.
  flags->type = 4 | 4 << 3;
  EXPECT_TRUE(Flags::IsOptional(flags) && Flags::IsOptionalLevel(flags, 3) &&
              Flags::IsOptionalLevel(flags, 32));
  EXPECT_FALSE(Flags::IsOptionalLevel(flags, 2));
  Common::NewResourceDatas plain;
  plain.resources.push_back(std::make_shared<Common::NewResourceData>());
  // A record with default fields encodes to no bytes, so the list is just the tag of field 1 and
  // the length 0. The explicit length 2 keeps the zero byte, at which a C string would end.
  EXPECT_EQ(plain.Encode(), std::string("\x0a\0", 2));
}

TEST(ResourceManager, StartsFromThePackageAndRepairsItself) {
  ExpectErrors("Init fail", "Run to fix", "a file that cannot be");
  Installation game;
  ASSERT_TRUE(Manager().Init());
  EXPECT_FLOAT_EQ(Settings::GetFloat("CLIENT_CODE_VERSION"), 18.1f);
  std::string list = ResourceManager::DataPath + "NewResourceList.ab";
  auto packaged = Files::Read(list);
  ASSERT_TRUE(packaged && !packaged->empty());

  // The values code and native go into the settings before Init, as if an earlier start had left
  // them; refreshed tells whether Init must then replace the stored list with the package's.
  struct Case {
    const char* what;
    float code;
    int native;
    bool refreshed;
  };
  // The package has version 18.1. A stored 18.105 still counts as the same and 18.12 does not, so
  // the comparison has to tolerate a small difference.
  for (auto [what, code, native, refreshed] : {Case{"unchanged", 18.105f, 1, false},
                                               {"new code", 18.12f, 1, true},
                                               {"new package", 18.1f, 2, true}}) {
    // The extra blank record makes the stored list differ from the packaged one, so equal bytes
    // after Init prove that it was written anew. Loading skips the record because its key is
    // empty.
    auto table = Common::NewResourceDatas();
    table.resources = Manager().ResourceList->GetUnits();
    table.resources.push_back(std::make_shared<Common::NewResourceData>());
    Files::Write(list, table.Encode());
    Settings::SetFloat("CLIENT_CODE_VERSION", code);
    Settings::SetInt("NATIVE_VERSION_CODE", native);
    EXPECT_TRUE(Manager().Init()) << what;
    EXPECT_EQ(Files::Read(list) == packaged, refreshed) << what;
  }
  // An empty list file counts as lost and is restored, even without a change of version.
  Files::Write(list, "");
  EXPECT_TRUE(Manager().Init());
  EXPECT_EQ(Files::Read(list), packaged);

  // A damaged start-up file: the first start fails, the next one reads the package alone.
  Files::Write(game.DataPathOf("Game.scene"), "damaged");
  EXPECT_FALSE(Manager().Init());
  // The failed start leaves this flag behind, and it is what makes the next Init pass over the
  // stored files.
  EXPECT_EQ(Settings::GetInt("FIX_GAME_CLIENT"), 1);
  EXPECT_TRUE(Manager().Init());
  EXPECT_EQ(ResourceManager::GetFilePath("Game.scene").rfind("GameResources/", 0), 0u);
  EXPECT_EQ(ResourceLoader::Load<TextAsset>("Game.scene")->text, "Game.scene");
}

TEST(ResourceManager, StartsWithAFullDisk) {
  ExpectErrors("cannot write");
  Installation game;
  // A plain file takes the name that a folder needs, so nothing can be stored below it until the
  // file is deleted.
  Files::Write(Device::persistentPath + "/files", "no folder can be made here");
  EXPECT_TRUE(Manager().Init());
  EXPECT_EQ(ResourceLoader::Load<TextAsset>("Game.scene")->text, "Game.scene");
  // The default of -1 comes back because no version was stored. Storing it after a failed copy
  // would make the next Init take the data folder for up to date.
  EXPECT_EQ(Settings::GetFloat("CLIENT_CODE_VERSION", -1), -1) << "the next start tries again";
  Files::Delete(Device::persistentPath + "/files");
  EXPECT_TRUE(Manager().Init());
  EXPECT_TRUE(Files::Exists(ResourceManager::DataPath + "NewResourceList.ab"));
}

TEST(ResourceManager, LooksUpUnlistedFilesInScripts) {
  Installation game;
  ASSERT_TRUE(Manager().Init());
  auto known = std::make_shared<Common::NewResourceData>();
  // A key that the list lacks is passed to this hook, and an empty Value means that the scripts do
  // not know it either. GetResourceKey depends on the same lookup, so it yields a key only for a
  // path that has a record.
  HostCallLuaFunctions::LuaHashConfigToCS = [&](std::string type, Value key) {
    return type == "Common.NewResourceData" && key.Text() == KeyOf("A.txt") ? Value(known) : Value();
  };
  EXPECT_EQ(Manager().GetResourceData(KeyOf("A.txt")), known);
  EXPECT_EQ(Manager().GetResourceKey("a.txt"), KeyOf("A.txt"));
  EXPECT_EQ(Manager().GetResourceKey("b.txt"), std::nullopt);
  // The global hook refers to a local variable, so it has to be cleared before that variable goes
  // away.
  HostCallLuaFunctions::LuaHashConfigToCS = nullptr;
}

TEST(ResourceManager, ListsTheFilesThatNeedDownloading) {
  // Quoted names in a file's text become its dependencies. A needs B and C, and C needs A again,
  // which closes a circle.
  Installation game({{"A.txt", "\"B.txt\" \"C.txt\""},
                     {"B.txt", "b"},
                     {"C.txt", "\"A.txt\""},
                     {"Optional/D.txt", "\"B.txt\""}});
  ASSERT_TRUE(Manager().Init());
  // A save path holds the hashed name, so each download is turned back into its listed path by
  // searching for the entry's key in it.
  auto needed = [](std::vector<std::string> paths) {
    std::vector<std::string> found;
    for (auto& file : ResourceManager::NeedDownloadFiles(paths))
      for (auto& entry : Manager().ResourceList->GetUnits())
        if (file->savePath.find(entry->key) != std::string::npos) found.push_back(entry->path);
    return found;
  };
  using List = std::vector<std::string>;
  EXPECT_EQ(needed({"A.txt", "None.txt"}), List()) << "the package has them, and a circle ends";
  EXPECT_EQ(needed({"Optional/D.txt"}), List({"Optional/D.txt"}));
  Files::Write(game.DataPathOf("B.txt"), "another");
  // The changed copy of B no longer matches the list. Both requests need it, and it is reported
  // once for each: repeats are not dropped between requests.
  EXPECT_EQ(needed({"A.txt", "optional/d.TXT"}), List({"B.txt", "Optional/D.txt", "B.txt"}));
  EXPECT_EQ(ResourceManager::NeedDownloadFile("None.txt"), nullptr);
  EXPECT_EQ(ResourceManager::GetFilePath("None.txt"), Device::dataPath + "/ExportResources/None.txt");
  ResourceManager::SetOptionalResourveLevel(1);
  ResourceManager::SetOptionalResourveLevel(3);
  // Each call adds one bit, 1 << (level - 1), so levels 1 and 3 give 1 + 4 = 5.
  EXPECT_EQ(Settings::GetInt("RESOURCE_OPTIONAL_STATE"), 5);
}

// The two shapes defeat a simple walk. Forty levels of two have about 2^40 routes, so visited
// resources must be remembered; a chain of 20000 could exhaust the stack if each level were a
// nested call.
TEST(ResourceManager, ResolvesCircularAndDeepDependenciesOnce) {
  ExpectErrors("Load AssetBundle", "Resource path", "Read StreamingAssets", "no such file");
  Installation game;
  ASSERT_TRUE(Manager().Init());
  // The listed files do not exist, so the loads would flood the log; the sink is silenced for the
  // loop and put back after it.
  auto before = SetLogSink([](LogLevel, std::string_view) {});
  for (auto [levels, width] : {std::pair(40, 2), {20000, 1}}) {  // each resource needs all of the next level
    auto key = [](int level, int i) { return Md5(Format("{0} {1}", level, i)); };
    Common::NewResourceDatas list;
    for (int level = 0; level < levels; ++level)
      for (int i = 0; i < width; ++i) {
        auto& entry = *list.resources.emplace_back(std::make_shared<Common::NewResourceData>());
        entry.key = key(level, i);
        // The modulo leads the last level back to level 0, which makes the graph circular.
        for (int next = 0; next < width; ++next) entry.depends.push_back(key((level + 1) % levels, next));
      }
    Manager().ResourceList = std::make_shared<Common::ResourceTable>(list);
    // Each resource is counted once, the requested one included: 40 * 2 = 80, then 20000 * 1.
    EXPECT_EQ(Manager().GetOptionalNeedDownladList(key(0, 0)).size(), list.resources.size());
    EXPECT_EQ(Manager().LoadAssetBundle(key(0, 0)), nullptr);
  }
  SetLogSink(before);
}

TEST(LocalCsv, IsReadFromBesideThePackage) {
  Installation game;
  // Besides the opening lines, the row with too few fields and the one whose second field is no
  // number are dropped, and reading goes on to the last row. The \r before a line end must not
  // spoil the number.
  Files::Write((game.folder / "Steps.csv").string(),
               "three\nhead\nlines\nleft,1.5\r\nshort\nright,soon\nhop,2\n");
  std::vector<float> times;
  ReadLocalCsv("Steps.csv", 2, [&](auto& fields) { times.push_back(CsvNumber(fields[1])); });
  EXPECT_EQ(times, (std::vector{1.5f, 2.f}));
}

TEST(ResourceManager, BundlesStayLoadedWhileTheirAssetsAreInUse) {
  ExpectErrors("no asset None.txt");
  Installation game(
      {{"A.txt", "\"B.txt\""}, {"B.txt", "b"}, {"Town.scene", "<scene><object name=\"Sky\"/></scene>"}});
  ASSERT_TRUE(Manager().Init());
  auto a = ResourceLoader::Load<TextAsset>("A.txt");
  ASSERT_TRUE(a);
  EXPECT_EQ(Manager().LoadedAssetBundles(), 2);
  EXPECT_EQ(Manager().LoadAssetBundle(KeyOf("a.txt")), Manager().LoadAssetBundle(KeyOf("A.txt")));
  // While a is alive its bundle stays open, and that bundle keeps B's open, although nothing holds
  // an asset of B.
  ResourceManager::UnloadUnusedAssets();
  EXPECT_EQ(Manager().LoadedAssetBundles(), 2);
  EXPECT_EQ(Manager().GetReferenceResources<TextAsset>(KeyOf("A.txt")),
            (std::vector<std::shared_ptr<TextAsset>>{a}));
  a.reset();
  ResourceManager::UnloadUnusedAssets();
  EXPECT_EQ(Manager().LoadedAssetBundles(), 1) << "what it needed closes one pass later";
  ResourceManager::UnloadUnusedAssets();
  EXPECT_EQ(Manager().LoadedAssetBundles(), 0);
  // Odd rounds load A together with B, even rounds B alone. Two passes must close everything each
  // time, so a count above zero afterwards means that loads pile up.
  for (int i = 0; i < 100; ++i) {
    EXPECT_TRUE(ResourceLoader::Load<TextAsset>(i % 2 ? "A.txt" : "B.txt"));
    ResourceManager::UnloadUnusedAssets();
    ResourceManager::UnloadUnusedAssets();
  }
  EXPECT_EQ(Manager().LoadedAssetBundles(), 0);
  EXPECT_EQ(ResourceLoader::Load<TextAsset>("None.txt"), nullptr);

  auto all = ResourceLoader::LoadAll("A.txt");
  ASSERT_TRUE(all);
  // The assets in all are still held here: unlike UnloadUnusedAssets, this call closes bundles
  // that are in use.
  Manager().ClearLoadedAssetBundles();
  EXPECT_EQ(Manager().LoadedAssetBundles(), 0);
}

TEST(ResourceManager, WritesRecordsWithAChecksum) {
  Installation game;
  std::string path = Device::persistentPath + "/serverfiles/sung.bytes";
  auto record = std::make_shared<Common::NewResourceData>();
  // A blank record encodes to nothing and the CRC-32 of nothing is 0, hence four zero bytes.
  ResourceManager::SaveProtoBin(path, record, false);
  EXPECT_EQ(Files::Read(path), std::string(4, '\0'));
  record->path = "a";
  // With true the file stays at its four bytes. With false it is replaced by 4 checksum bytes and
  // 3 of the record: tag, length and the letter.
  ResourceManager::SaveProtoBin(path, record, true);
  EXPECT_EQ(Files::Length(path), 4);
  ResourceManager::SaveProtoBin(path, record, false);
  auto bytes = Files::Read(path);
  ASSERT_TRUE(bytes && bytes->size() == 7);
  EXPECT_EQ(*bytes, "\xab\x7a\x35\xe9" + record->Encode()) << "the CRC-32 first, its low byte in front";
  // Just the record itself may remain in the folder, with no temporary file beside it.
  EXPECT_EQ(Files::List(Device::persistentPath + "/serverfiles").size(), 1u);
}

TEST(SevenZipHelper, RestoresTheFilesThatItCompressed) {
  ExpectErrors("LZMA data ends", "plainnone");
  Installation game;
  std::string plain = Device::persistentPath + "/plain", packed = plain + ".7z", back = plain + ".back";
  for (std::string text : {std::string(), std::string("tambourine"), std::string(100000, 'x')}) {
    Files::Write(plain, text);
    SevenZipHelper::CompressFile(plain, packed);
    auto framed = Files::Read(packed).value();
    // After a frame of 4 bytes come the LZMA properties: 0x5d is (2 * 5 + 0) * 9 + 3, for pb 2, lp
    // 0 and lc 3, and the dictionary size is little-endian, 0x00400000 or 4 MiB.
    EXPECT_EQ(framed.substr(4, 5), std::string("\x5d\0\0\x40\0", 5));
    EXPECT_TRUE(SevenZipHelper::DecompressFile(packed, back));
    EXPECT_EQ(Files::Read(back), text);
    EXPECT_EQ(SevenZipHelper::DecompressBuffer(Bytes(framed)), Bytes(text));
  }
  EXPECT_FALSE(SevenZipHelper::DecompressFile(plain + "none", back));
  // The file held the last text of the loop, so a failed call must not leave older output behind.
  EXPECT_EQ(Files::Length(back), 0);
  EXPECT_FALSE(SevenZipHelper::DecompressBuffer(Bytes("short")));
}
