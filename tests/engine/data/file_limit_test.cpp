#include "engine/data/file_limit.hpp"

#include <gtest/gtest.h>

#include <filesystem>
#include <fstream>

#include "engine/device/files.hpp"

namespace fs = std::filesystem;

// `home` is itself a symlink, as after moving to another disk.
struct FileLimitTest : testing::Test {
  FileLimitTest() {
    for (const char* made : {"real/sub", "home2", "outside", "pictures/2026"})
      fs::create_directories(folder / made);
    fs::create_directory_symlink("real", folder / "home");
    fs::create_directory_symlink(folder / "outside", folder / "real/out");
    fs::create_symlink(folder / "outside/late", folder / "real/late");
    fs::create_symlink("sub/own", folder / "real/near");
    for (const char* made : {"outside/secret", "package", "real/sub/own", "pictures/2026/beach.jpg"})
      Files::Write(folder / made, made);
    FileLimit::Set({folder / "home"}, {folder / "package"}, {folder / "pictures"});
  }
  ~FileLimitTest() override {
    FileLimit::Lift();
    fs::remove_all(folder);
  }
  const fs::path folder = fs::path(testing::TempDir()) / Format("file_limit_{0}", getpid());
};

TEST_F(FileLimitTest, NoPathLeadsToFilesOutsideTheAllowedFolders) {
  const std::string here = folder.string();
  const std::string inside[] = {"/home/new", "/real/new/deep/file", "/home/sub/../x", "/home/near",
                                "//home/./a"};
  for (auto& path : inside) {
    SCOPED_TRACE(path);
    EXPECT_NO_THROW(Files::Write(here + path, path));
    EXPECT_EQ(Files::Read(here + path), path);
    EXPECT_TRUE(Files::Delete(here + path));
  }
  const std::string outside[] = {here + "/outside/secret",
                                 here + "/home/../outside/secret",
                                 here + "/home/out/secret",
                                 here + "/home/sub/../../outside/secret",
                                 here + "/home/missing/../../outside/secret",
                                 here + "/home/out/../outside/secret",
                                 "/proc/self/root" + here + "/outside/secret",
                                 here + "/home2/file",
                                 here + "/home/late",
                                 here + "/home/..",
                                 here + "/home/out",
                                 "file_limit_test"};
  for (auto& path : outside) {
    SCOPED_TRACE(path);
    EXPECT_FALSE(Files::Exists(path));
    EXPECT_THROW(Files::Read(path), std::runtime_error);
    EXPECT_THROW(Files::Append(path, "x"), std::runtime_error);
    EXPECT_THROW(Files::Copy(path, here + "/home/copy"), std::runtime_error);
    EXPECT_THROW(Files::List(path), std::runtime_error);
  }
  for (auto* path : {"/outside/secret", "/home/out/secret"}) {
    EXPECT_FALSE(Files::Delete(here + path));
    EXPECT_THROW(Files::Write(here + path, "x"), std::runtime_error);
    EXPECT_THROW(Files::Rename(here + path, here + "/home/taken"), std::runtime_error);
  }
  EXPECT_EQ(Files::Read(here + "/package"), "package");
  EXPECT_THROW(Files::Write(here + "/package", "x"), std::runtime_error);

  FileLimit::Lift();
  EXPECT_EQ(Files::Read(here + "/outside/secret"), "outside/secret");
  EXPECT_EQ(Files::List(here + "/outside"), std::vector<std::string>{"secret"});
}

TEST_F(FileLimitTest, WritingAndDeletingAffectLinksNotTheirTargets) {
  const std::string here = folder.string();
  Files::Write(here + "/home/late", "mine");
  EXPECT_EQ(Files::Read(here + "/home/late"), "mine");
  EXPECT_TRUE(Files::Delete(here + "/home/near"));
  EXPECT_EQ(Files::Read(here + "/home/sub/own"), "real/sub/own");
  EXPECT_FALSE(fs::exists(folder / "outside/late"));
}

TEST_F(FileLimitTest, PicturesCanBeAddedButNotChangedOrDeleted) {
  const std::string pictures = (folder / "pictures").string(), beach = pictures + "/2026/beach.jpg";
  for (const char* added : {"/screen.jpg", "/2026/screen.PNG"}) {
    Files::Write(pictures + added, "screen");
    EXPECT_EQ(Files::Read(pictures + added), "screen");
  }
  for (const char* hers : {"/2026/beach.jpg", "/plan.new", "/late.jpg.new"}) {
    const std::string path = pictures + hers;
    std::ofstream(path) << "hers";
    EXPECT_THROW(Files::Write(path, "x"), std::runtime_error) << path;
    EXPECT_THROW(Files::Append(path, "x"), std::runtime_error) << path;
    EXPECT_THROW(Files::Rename(path, folder / "home/taken"), std::runtime_error) << path;
    EXPECT_FALSE(Files::Delete(path)) << path;
    EXPECT_EQ(Files::Read(path), "hers");
  }
  EXPECT_THROW(Files::Write(pictures + "/late.jpg", "x"), std::runtime_error);
  EXPECT_EQ(Files::Read(pictures + "/late.jpg.new"), "hers");
  EXPECT_THROW(Files::Rename(pictures + "/2026", folder / "home/taken"), std::runtime_error);
  Files::Write(folder / "home/script", "x");
  for (const char* other : {"/run.sh", "/a.jpg.new", "/more/a.jpg", "/.git/a.jpg", "/-e sh a.jpg"}) {
    EXPECT_THROW(Files::Write(pictures + other, "x"), std::runtime_error) << other;
    EXPECT_THROW(Files::Rename(folder / "home/script", pictures + other), std::runtime_error) << other;
  }
  EXPECT_EQ(Files::List(pictures), (std::vector<std::string>{"late.jpg.new", "plan.new", "screen.jpg"}));

  fs::remove_all(pictures);
  Files::Write(pictures + "/first.jpg", "x");
  EXPECT_TRUE(fs::exists(pictures + "/first.jpg"));
}

TEST_F(FileLimitTest, NoFileCanMakeOtherProgramsRunCommands) {
  const std::string home = (folder / "home").string();
  Files::Write(home + "/own", "x");
  const std::string cut("/HEAD\0.txt", 10);
  for (const std::string& name :
       {std::string("/.git"), std::string("/sub/.envrc"), std::string("/HEAD"), std::string("/sub/head"),
        std::string("/Head. ."), cut, std::string("/--checkpoint-action=exec=sh x.jpg"),
        std::string("/\x1b[2J"), std::string("/x.jpg\n-rf")}) {
    EXPECT_THROW(Files::Write(home + name, "x"), std::runtime_error) << name;
    EXPECT_THROW(Files::Write(home + name + "/config", "x"), std::runtime_error) << name;
    EXPECT_THROW(Files::Append(home + name, "x"), std::runtime_error) << name;
    EXPECT_THROW(Files::MakeFolder(home + name), std::runtime_error) << name;
    EXPECT_THROW(Files::Copy(home + "/own", home + name), std::runtime_error) << name;
    EXPECT_THROW(Files::Rename(home + "/own", home + name), std::runtime_error) << name;
  }
  Files::Write(home + "/HEADS/a.git", "x");

  const auto before = fs::last_write_time(folder);
  EXPECT_THROW(Files::Write(home + "/sub/../", "x"), std::runtime_error);
  EXPECT_THROW(Files::Write(folder / "real/", "x"), std::runtime_error);
  EXPECT_EQ(fs::last_write_time(folder), before) << "nothing was written beside the folder";
}
