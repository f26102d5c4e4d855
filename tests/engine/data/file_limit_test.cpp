#include "engine/data/file_limit.hpp"

#include <gtest/gtest.h>

#include <filesystem>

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
  Files::Write(pictures + "/screen.jpg", "screen");
  Files::Write(pictures + "/new/screen.jpg", "screen");
  EXPECT_EQ(Files::Read(pictures + "/screen.jpg"), "screen");
  EXPECT_THROW(Files::Write(beach, "x"), std::runtime_error);
  EXPECT_THROW(Files::Append(beach, "x"), std::runtime_error);
  for (const std::string& taken : {beach, pictures + "/2026"})
    EXPECT_THROW(Files::Rename(taken, folder / "home/taken"), std::runtime_error) << taken;
  EXPECT_FALSE(Files::Delete(beach));
  EXPECT_EQ(Files::List(pictures + "/2026"), std::vector<std::string>{"beach.jpg"});
  EXPECT_EQ(Files::Read(beach), "pictures/2026/beach.jpg");
}
