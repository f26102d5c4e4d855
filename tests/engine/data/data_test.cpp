#include <gtest/gtest.h>
#include <sys/resource.h>

#include <fstream>
#include <random>

#include "engine/data/base64.hpp"
#include "engine/data/checksum.hpp"
#include "engine/data/json.hpp"
#include "engine/data/lzma.hpp"
#include "engine/data/pattern.hpp"
#include "engine/data/rc4.hpp"
#include "engine/data/zip.hpp"
#include "tests/engine/data/mutated.hpp"

static std::string MakeCompressibleText(std::size_t size) {
  std::string text;
  for (std::uint32_t i = 0; text.size() < size; i += 7)
    text += "line " + std::to_string(i * i) + " of the song\n";
  text.resize(size);
  return text;
}

TEST(Data, CiphersAndChecksumsGiveTheKnownResults) {
  EXPECT_EQ(ToBase64(Rc4Text("Plaintext", "Key")), "u/MW6NlArwrT");
  EXPECT_THROW(Rc4Text("a", ""), std::invalid_argument);
  EXPECT_EQ(Crc32("123456789"), 0xCBF43926u);
  EXPECT_EQ(Crc32("6789", Crc32("12345")), 0xCBF43926u);
  EXPECT_EQ(Md5("abc"), "900150983cd24fb0d6963f7d28e17f72");
  auto path = testing::TempDir() + "checksum.txt";
  std::ofstream(path) << "abc";
  EXPECT_EQ(Md5OfFile(path), Md5("abc"));
  EXPECT_EQ(Crc32OfFile(path), Crc32("abc"));
  EXPECT_EQ(Crc32OfFile(path + "?"), std::nullopt);
}

TEST(Data, Base64EncodesAndDecodes) {
  for (auto [data, text] : std::initializer_list<std::pair<std::string, std::string>>{
           {"", ""}, {"f", "Zg=="}, {"fo", "Zm8="}, {"foo", "Zm9v"}, {"\xFF\xFE", "//4="}}) {
    EXPECT_EQ(ToBase64(data), text);
    EXPECT_EQ(FromBase64(text), data);
  }
  EXPECT_EQ(FromBase64("Zm\r\n9v"), "foo");
  for (auto* bad : {"Zg", "Zg=a", "Z===", "Zm9*"}) EXPECT_THROW(FromBase64(bad), std::runtime_error) << bad;
  ReadMutated(ToBase64(MakeCompressibleText(300)), [](const std::string& bad) { FromBase64(bad); });
}

TEST(Lzma, PacksAndUnpacksAndRefusesDamagedData) {
  std::string data = MakeCompressibleText(300'000), framed = Lzma::Pack(data);
  EXPECT_EQ(framed.substr(0, 9), std::string("\xE0\x93\x04\x00\x5D\x00\x00\x40\x00", 9));
  EXPECT_LT(framed.size(), data.size() / 4);
  EXPECT_EQ(Lzma::Unpack(framed), data);
  EXPECT_EQ(Lzma::Unpack(Lzma::Pack("")), "");
  std::string properties, stream = Lzma::PackRaw(data, properties);
  EXPECT_EQ(Lzma::UnpackRaw(properties, stream, data.size()), data);
  EXPECT_THROW(Lzma::Unpack(framed, 1000), std::runtime_error);
  EXPECT_THROW(Lzma::Unpack(framed.substr(0, framed.size() / 2)), std::runtime_error);
  std::string claims = framed;
  claims[3] = 0x7F, claims[8] = '\xFF';  // the header claims nearly 2 GiB of data and a 4 GiB window
  EXPECT_THROW(Lzma::Unpack(claims), std::runtime_error);
  ReadMutated(Lzma::Pack(MakeCompressibleText(3000)),
              [](const std::string& bad) { Lzma::Unpack(bad, 1 << 20); });
}

TEST(Zip, ReadsArchivesFromMemoryAndFiles) {
  std::string data = MakeCompressibleText(200'000);
  ZipWriter writer;
  writer.Add("Scripts\\Main.lua", data);
  writer.Add("music/", "");
  writer.Add("music/1.mp3", data, false);
  std::string bytes = writer.Finish();

  auto path = testing::TempDir() + "archive.zip";
  std::ofstream(path, std::ios::binary) << bytes;
  for (auto& archive : {ZipArchive::FromMemory(bytes), ZipArchive::Open(path)}) {
    ASSERT_EQ(archive->Entries().size(), 3u);
    EXPECT_TRUE(archive->Entries()[1].isFolder);
    EXPECT_LT(archive->Entries()[2].name.capacity(), 100u) << "an archive may have very many names";
    EXPECT_EQ(archive->Read("scripts/main.lua"), data);
    EXPECT_EQ(archive->Read("nothing"), std::nullopt);
    std::size_t song = archive->Find("music/1.mp3").value();
    EXPECT_EQ(bytes.substr(archive->DataOffset(song), data.size()), data);

    auto stored = archive->Open(song), packed = archive->Open(0);  // reads both files alternately
    stored->Seek(150'000);
    char some[1000];
    packed->Read(some, sizeof some);
    EXPECT_EQ(stored->ReadAll(), data.substr(150'000));
    EXPECT_EQ(std::string(some, sizeof some) + packed->ReadAll(), data);
    EXPECT_THROW(packed->Seek(0), std::logic_error);
  }
  EXPECT_THROW(ZipArchive::Open(path + "?"), std::runtime_error);

  ZipWriter small;
  small.Add("a", MakeCompressibleText(500));
  small.Add("b", "stored", false);
  ReadMutated(small.Finish(), [](const std::string& bad) {
    auto archive = ZipArchive::FromMemory(bad);
    for (std::size_t i = 0; i < archive->Entries().size(); ++i) archive->Read(i);
  });
}

TEST(Zip, AnEntrysFalseSizeAllocatesNoMemory) {
  std::string noise(1 << 20, '\0');
  std::minstd_rand random;
  for (char& c : noise) c = static_cast<char>(random() >> 8);
  ZipWriter writer;
  writer.Add("noise", noise);
  std::string bytes = writer.Finish();
  constexpr std::size_t kSizeInEntry = 22, kSizeInList = 24;
  for (std::size_t at : {kSizeInEntry, bytes.rfind("PK\1\2") + kSizeInList})
    bytes[at + 3] = '\x30';  // the entry claims 769 MiB
  auto archive = ZipArchive::FromMemory(bytes);
  auto most = [] {
    rusage used{};
    getrusage(RUSAGE_SELF, &used);
    return used.ru_maxrss / 1024;
  };
  const auto before = most();
  EXPECT_THROW(archive->Read(0), std::runtime_error);
  EXPECT_LT(most() - before, 100) << "MiB";
}

TEST(Json, ReadsAndWritesTrees) {
  Json json = Json::Parse(
      R"({"z":5,"a":"x\"\u00e9\n","big":9007199254740993,"f":2.75,"list":[true,null,{}],"n":"12"})");
  EXPECT_EQ(json["z"].Text(), "5");
  EXPECT_EQ(json["a"].Text(), "x\"é\n");
  EXPECT_EQ(json["big"].Int64(), 9007199254740993);
  EXPECT_EQ(json["big"].Int(), INT32_MAX);
  EXPECT_EQ(json["f"].Int(), 2);
  EXPECT_EQ(json["n"].Int(), 12);
  EXPECT_TRUE(json["list"][0].Bool());
  EXPECT_TRUE(json["list"][1].Is(Json::Kind::Null));
  EXPECT_TRUE(json["list"][9]["b"].Is(Json::Kind::Missing));
  EXPECT_EQ(Json::Parse(json.Write()), json) << json.Write();
  EXPECT_THROW(json["z"].AllMembers(), std::runtime_error);

  Json command = Json::Object({{"type", "Login"}, {"opid", 2}, {"rate", 3.0}, {"half", 0.5}});
  command.Set("inner", Json::Object({{"k", "\x01\xFF"}}).Write());
  command.Set("opid", 3);
  EXPECT_EQ(command.Write(),
            R"({"type":"Login","opid":3,"rate":3,"half":0.5,"inner":"{\"k\":\"\\u0001�\"}"})");

  for (auto* bad : {"", "{", "[1,]", "{\"a\":1}x", "'a'"})
    EXPECT_THROW(Json::Parse(bad), std::runtime_error) << bad;
  EXPECT_THROW(Json::Parse(std::string(1'000'000, '[')), std::runtime_error);
  ReadMutated(json.Write(), [](const std::string& bad) { Json::Parse(bad).Write(); });
}

TEST(Pattern, FindsGroups) {
  Pattern pattern(R"((\w+)\((\d+)(?:,(\d+))?\))");
  auto found = pattern.Find("go Click(12) now");
  ASSERT_TRUE(found);
  EXPECT_EQ((*found)[1], "Click");
  EXPECT_EQ((*found)[2], "12");
  EXPECT_EQ((*found)[3], "");
  EXPECT_EQ(found->position, 3u);
  EXPECT_EQ(pattern.All("a(1)b(2,3)").size(), 2u);
  EXPECT_EQ(Pattern("é*").Replace("aéb", [](auto& match) { return "<" + std::string(match[0]) + ">"; }),
            "<>a<é><>b<>");
  EXPECT_EQ(Pattern("B", true)
                .All("abé\xFF"
                     "b")
                .size(),
            2u);
  EXPECT_THROW(Pattern("("), std::runtime_error);
  EXPECT_THROW(Pattern("(a+)+$").Find(std::string(60, 'a') + "b"), std::runtime_error);
}
