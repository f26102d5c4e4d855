#pragma once
// The content builder: turns `content/` into the files of the game. Each kind of content adds its step:
//
//   static const bool added = Build::AddStep(Build::Stage::Assets, "art", BuildArt);
//
// Steps call Changed() to skip outputs that are up to date.
#include <filesystem>
#include <functional>
#include <string>
#include <string_view>
#include <vector>

class Build {
 public:
  using Path = std::filesystem::path;
  // Assets are written under the paths by which the game loads them. The last stage packs them for the
  // package and the update server.
  enum class Stage { Assets, Check, Package };
  using Step = std::function<void(Build&)>;

  Build(Path content, Path output);
  const Path content;  // the folder of the sources
  const Path output;   // with `assets/` and `server/`

  static bool AddStep(Stage stage, std::string name, Step step);
  void Run(std::string_view only = {});  // all steps, or `only` one; errors name the file

  std::vector<Path> Files(std::string_view folder, std::string_view suffix) const;  // below content, sorted
  // True when an input, the list of inputs or the recipe differs from those of the last build of `name`.
  bool Changed(std::string_view name, const std::vector<Path>& inputs, std::string_view recipe = {});
  void WriteAsset(std::string_view path, std::string_view bytes) const;
  void Copy(const Path& file, const std::string& path);  // a later build deletes the copy if `file` is gone
  // Publishes a file to the server and its players, once all steps have passed.
  void Release(const Path& path, std::string_view bytes) const;

  std::string ErrorPrefix(const Path& file, int line) const;  // line 0 is the whole file
  static void RequireFile(const Path& file);                  // throws if missing
  static std::string Read(const Path& file);
  static std::string ReadText(const Path& file);  // for text files; throws unless in UTF-8
  static void Write(const Path& file, std::string_view bytes);
  static void RunWithErrorPrefix(const Path& file,
                                 const std::function<void()>& step);  // adds the file's name to errors

 private:
  void SaveStamps() const;
  void RemoveOrphanedCopies();
  void ReleaseAll() const;
  std::vector<std::pair<std::string, std::string>> stamps;
};
