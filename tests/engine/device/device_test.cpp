#include <gtest/gtest.h>

#include "engine/device/files.hpp"
#include "engine/device/phone.hpp"
#include "engine/device/settings.hpp"
#include "engine/device/user_folders.hpp"
#include "tests/errors.hpp"

namespace {
const std::string folder = testing::TempDir() + Format("device_test_{0}", getpid());
}

TEST(Settings, ADamagedFileIsRenamedAndNewSettingsAreSaved) {
  ExpectErrors("are damaged");
  std::string file = folder + "/settings.json";
  Settings::Open(file);
  Settings::SetInt("SERVERID", 7);
  Settings::SetText("USERNAME", "Mia");
  Settings::SetFloat("MusicVolume", 0.5f);
  Settings::Save();
  Settings::Delete("SERVERID");
  Settings::Save();
  Settings::Open(file);
  EXPECT_FALSE(Settings::Has("SERVERID"));
  EXPECT_EQ(Settings::GetText("USERNAME"), "Mia");
  EXPECT_EQ(Settings::GetFloat("MusicVolume"), 0.5f);
  EXPECT_EQ(Settings::GetInt("USERNAME", 3), 3) << "another kind of value reads as none";

  std::string whole = *Files::Read(file);
  Files::Write(file, whole.substr(0, whole.size() / 2));
  Settings::Open(file);
  EXPECT_FALSE(Settings::Has("USERNAME"));
  EXPECT_TRUE(Files::Exists(file + ".damaged"));
  Settings::SetInt("SERVERID", 8);
  Settings::Save();
  Settings::Open(file);
  EXPECT_EQ(Settings::GetInt("SERVERID"), 8);
  Settings::Open("");
}

TEST(Settings, AreSavedOnceTheDiskHasRoomAgain) {
  const std::string file = folder + "/full/settings.json", blocks = file + ".new";
  std::vector<std::string> log;
  const LogSink before = SetLogSink([&](LogLevel, std::string_view line) { log.emplace_back(line); });
  ExpectErrors("could not be saved");
  Settings::Open(file);
  Files::MakeFolder(blocks);  // simulates the full disk
  Settings::SetText("USERNAME", "Mia");
  for (int tries = 0; tries < 3; ++tries) Settings::Save();
  SetLogSink(before);
  EXPECT_EQ(log.size(), 1u);
  std::filesystem::remove(blocks);
  Settings::Save();
  Settings::Open(file);
  EXPECT_EQ(Settings::GetText("USERNAME"), "Mia");
  Settings::Open("");
}

TEST(Files, AFailedWriteLeavesTheOldFile) {
  std::filesystem::remove_all(folder);
  std::string file = folder + "/list";
  Files::Write(file, "old");
  Files::MakeFolder(file + ".new");  // a folder blocks the temporary file
  EXPECT_THROW(Files::Write(file, "new"), std::runtime_error);
  EXPECT_EQ(Files::Read(file), "old");
  EXPECT_EQ(Files::Read(file, 1, 100), "ld");
  for (const char* name : {"", ".", "..", "a/b", "a\\b", "C:x"})
    EXPECT_FALSE(Files::IsBareName(name)) << name;
  EXPECT_TRUE(Files::IsBareName("levels.bytes"));
}

TEST(UserFolders, FollowTheDesktopsConfiguredPictureFolder) {
  const std::string home = folder + "/mia";
  const std::pair<std::string, std::string> cases[] = {
      {"# made by the desktop\nXDG_MUSIC_DIR=\"$HOME/Musik\"\n XDG_PICTURES_DIR=\"$HOME/Bilder\"\n",
       home + "/Bilder"},
      {R"(XDG_PICTURES_DIR="/data/Mias \"Bilder\"")", R"(/data/Mias "Bilder")"},
      {"XDG_PICTURES_DIR=\"Bilder\"", home + "/Pictures"},  // a relative path is ignored
      {"XDG_PICTURES_DIR=\"$HOME/\"", ""},                  // the whole home folder is never used
      {"", home + "/Pictures"}};
  const std::string before = std::getenv("HOME") ? std::getenv("HOME") : "";
  setenv("HOME", home.c_str(), true);
  for (auto& [list, pictures] : cases) {
    Files::Write(home + "/.config/user-dirs.dirs", list);
    EXPECT_EQ(UserFolders::Pictures(), pictures) << list;
  }
  setenv("XDG_PICTURES_DIR", "/photos", true);
  EXPECT_EQ(UserFolders::Pictures(), "/photos");
  unsetenv("XDG_PICTURES_DIR");
  setenv("HOME", before.c_str(), true);
}

TEST(Secrets, NeverReachALogInAnyForm) {
  for (const char* line :
       {R"({"type":"Login","password":"s3cr3t","res":"0"})", R"({"passwd" : "s3\"cr3t"})",
        "passwd: s3cr3t, name: Mia", "key=s3cr3t&name=Mia", R"({"receipt":s3cr3t})", "accessToken=s3cr3t",
        "pay_token: s3cr3t", R"({"key":[1, "]", s3cr3t]})", R"("json":{"a":{"c":1},"b":"s3cr3t"})",
        R"({"result":"{\"token\":\"a, \\\"s3cr3t\",\"name\":\"Mia\"}"})"})
    EXPECT_EQ(WithoutSecrets(line).find("cr3t"), std::string::npos) << WithoutSecrets(line);
  for (const char* line :
       {"the keyboard: open, the key", "Qm.SceneInfo has no key : 5", "Qm.SceneInfo has key:5"})
    EXPECT_EQ(WithoutSecrets(line), line);
  EXPECT_EQ(WithoutSecrets(R"({"r":"{\"token\":\"a\\\\\",\"name\":\"Mia\"}"})"),
            R"({"r":"{\"token\":***,\"name\":\"Mia\"}"})");
  EXPECT_EQ(WithoutSecrets("receipt=" + std::string(1 << 20, 'x') + " ok"), "receipt=*** ok")
      << "however long it is";
}
