#pragma once
// The content builder: `content/` in, the files that the game is given out. Each kind of content adds its
// step:
//
//   static const bool added = Build::AddStep(Build::Stage::Assets, "art", PackArt);
//
// A step asks Changed() for each thing that it makes and leaves the rest alone.
#include <filesystem>
#include <functional>
#include <string>
#include <string_view>
#include <vector>

class Build {
 public:
  using Path = std::filesystem::path;
  // Assets are written under the paths by which the game asks for them; the package is made of all of them.
  enum class Stage { Assets, Check, Package };
  using Step = std::function<void(Build&)>;

  Build(Path content, Path output);
  const Path content;  // the sources
  const Path output;   // `assets/` and `server/` below it

  static bool AddStep(Stage stage, std::string name, Step step);
  void Run(std::string_view only = {});  // throws an error that names file and line

  std::vector<Path> Files(std::string_view folder, std::string_view suffix) const;  // below content, in order
  // True when an input, the list of inputs or the recipe differs from those of the last build of `name`.
  bool Changed(std::string_view name, const std::vector<Path>& inputs, std::string_view recipe = {});
  void WriteAsset(std::string_view path, std::string_view bytes) const;
  void Copy(const Path& file, const std::string& path);  // is an asset for as long as the file is there
  // For the server and its players, who get it when all steps have passed: a mistake releases nothing.
  void Release(const Path& path, std::string_view bytes) const;

  std::string Place(const Path& file, int line) const;  // how a mistake begins; line 0 is the whole file
  static void Require(const Path& file);                // throws unless it is there
  static std::string Read(const Path& file);
  static std::string ReadText(const Path& file);  // what people write; throws unless it is in UTF-8
  static void Write(const Path& file, std::string_view bytes);
  static void For(const Path& file, const std::function<void()>& step);  // an error in it then names the file

 private:
  void Save() const;
  void RemoveOldCopies();
  void ReleaseAll() const;
  std::vector<std::pair<std::string, std::string>> stamps;
};
