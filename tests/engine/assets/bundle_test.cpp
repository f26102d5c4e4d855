#include "engine/assets/bundle.hpp"

#include <gtest/gtest.h>

#include <filesystem>
#include <fstream>

TEST(Bundle, ReadsFromFileMemoryAndInPlace) {
  std::string written =
      Bundle::Write({{"Assets/A.png", "picture"}, {"Assets/empty", ""}, {"Assets/b.txt", "text"}});
  auto path = (std::filesystem::temp_directory_path() / ("bundle_test" + std::to_string(getpid()))).string();
  std::ofstream(path) << std::string(5000, 'x') << written << Rc4Text(written, "key") << "more";
  for (auto& bundle :
       {Bundle::FromMemory(written), Bundle::Open(MappedFile::Open(path), 5000, written.size()),
        Bundle::Open(MappedFile::Open(path), 5000 + written.size(), written.size(), "key")}) {
    ASSERT_TRUE(bundle);
    EXPECT_EQ(bundle->Names(), (std::vector<std::string>{"Assets/A.png", "Assets/empty", "Assets/b.txt"}));
    for (int again = 0; again < 2; ++again) {
      EXPECT_EQ(bundle->Read("Assets/b.txt"), "text");
      EXPECT_EQ(bundle->Read("assets/a.PNG"), "picture");
    }
    EXPECT_EQ(bundle->Read("Assets/empty"), "");
    EXPECT_EQ(bundle->Read("Assets/none"), std::nullopt);
  }
  auto kept = Bundle::Open(MappedFile::Open(path), 5000, written.size());
  std::filesystem::remove(path);
  EXPECT_EQ(kept->Read("Assets/b.txt"), "text") << "a replaced file stays what it was";
}

TEST(Bundle, RefusesDamagedData) {
  std::string written = Bundle::Write({{"a", "12345"}});
  for (std::size_t size = 0; size < written.size(); ++size)
    EXPECT_THROW(Bundle::FromMemory(written.substr(0, size)), std::runtime_error) << size;
  for (std::size_t at = 0; at < 29; ++at) {  // damages the directory: no read may be out of bounds
    std::string damaged = written;
    damaged[at] = static_cast<char>(0xff);
    try {
      Bundle::FromMemory(damaged)->Read("a");
    } catch (const std::runtime_error&) {
    }
  }
}
