/*
 * Runs the registered steps of a content build and keeps the stamps by which they skip work. Steps
 * register during static initialisation; Run then takes them stage by stage and saves the stamps
 * after each. A step asks Changed whether its inputs differ and writes assets straight into the
 * output, while files for the server wait in a folder of their own until the steps of the run have
 * succeeded. Write renames finished files into place, so a failed write leaves no partial file
 * under the final name.
 */
#include "tools/build/build.hpp"

#include <cstdio>
#include <fstream>
#include <map>

#include "engine/base/text.hpp"

namespace {

constexpr const char* kReady = "ready";  // folder below the output, with the files to release
constexpr char kCopiedTo = '\t';         // separates source and asset in the stamp of a copied file

struct NamedStep {
  std::string name;
  Build::Step run;
};

// The local static is created on first use, so steps can register from other files' static
// initialisers in whatever order these run. The array needs one list for each Stage.
std::vector<NamedStep>& Steps(Build::Stage stage) {
  static std::vector<NamedStep> steps[3];
  return steps[static_cast<int>(stage)];
}

}  // namespace

Build::Build(Path content, Path output) : content(std::move(content)), output(std::move(output)) {
  // Uses the member, since the parameter of the same name has been moved from. Without a stamps
  // file the list stays empty, and Changed reports every name as new.
  std::ifstream file(this->output / "stamps");
  for (std::string name, stamp; std::getline(file, name) && std::getline(file, stamp);)
    stamps.emplace_back(name, stamp);
}

// The result lets a static variable's initialiser make the call. The order of registration between
// source files is unspecified, so steps of one stage must not rely on each other's output.
bool Build::AddStep(Stage stage, std::string name, Step step) {
  Steps(stage).push_back({std::move(name), std::move(step)});
  return true;
}

void Build::Run(std::string_view only) {
  RemoveOrphanedCopies();
  for (Stage stage : {Stage::Assets, Stage::Check, Stage::Package})
    for (auto& step : Steps(stage)) {
      if (!only.empty() && step.name != only) continue;
      std::printf("  %s\n", step.name.c_str());
      std::fflush(stdout);
      step.run(*this);
      // Saved after each step: if a later one throws, finished work is not repeated, while the
      // failed step finds its old stamps and runs again.
      SaveStamps();
    }
  ReleaseAll();
}

std::vector<Build::Path> Build::Files(std::string_view folder, std::string_view suffix) const {
  std::vector<Path> files;
  if (!std::filesystem::is_directory(content / folder)) return files;
  for (auto& entry : std::filesystem::recursive_directory_iterator(content / folder))
    if (entry.is_regular_file() && entry.path().string().ends_with(suffix)) files.push_back(entry.path());
  // Directory order is unspecified; without sorting, the stamp of an unchanged list could differ
  // between builds.
  std::sort(files.begin(), files.end());
  return files;
}

// Hashes the recipe with the name, size and time of each input, so contents are not read. It also
// records the new hash at once: a second call with the same arguments returns false, so callers
// must do the work when it returns true.
bool Build::Changed(std::string_view name, const std::vector<Path>& inputs, std::string_view recipe) {
  std::string stamp(recipe);
  for (auto& input : inputs) {
    RequireFile(input);
    auto time = std::filesystem::last_write_time(input).time_since_epoch().count();
    stamp += Format(" {0}:{1}:{2}", input.filename().string(), std::filesystem::file_size(input), time);
  }
  std::string hash = std::to_string(std::hash<std::string>()(stamp));
  for (auto& [known, last] : stamps)
    if (known == name) return std::exchange(last, hash) != hash;
  stamps.emplace_back(name, hash);
  return true;
}

void Build::SaveStamps() const {
  std::string text;
  for (auto& [name, stamp] : stamps) text += name + "\n" + stamp + "\n";
  Write(output / "stamps", text);
}

void Build::WriteAsset(std::string_view path, std::string_view bytes) const {
  Write(output / "assets" / path, bytes);
}

void Build::Release(const Path& path, std::string_view bytes) const { Write(output / kReady / path, bytes); }

// Leaves unchanged files alone, so that the server sees no empty release.
void Build::ReleaseAll() const {
  // Files that a failed build left here are still published by the next successful one, even
  // though their steps now count them as unchanged.
  const Path ready = output / kReady;
  std::vector<Path> files;
  if (std::filesystem::exists(ready))
    for (auto& entry : std::filesystem::recursive_directory_iterator(ready))
      if (entry.is_regular_file()) files.push_back(entry.path());
  std::ranges::sort(files);  // songs come before the tables that name them: the server may read meanwhile
  for (auto& file : files) {
    const Path place = output / "server" / file.lexically_relative(ready);
    if (std::filesystem::exists(place) && Read(place) == Read(file)) continue;
    std::filesystem::create_directories(place.parent_path());
    std::filesystem::rename(file, place);
  }
  std::filesystem::remove_all(ready);
}

void Build::Copy(const Path& file, const std::string& path) {
  const std::string source = file.lexically_relative(content).generic_string();
  if (Changed(source + kCopiedTo + path, {file})) WriteAsset(path, Read(file));
}

// Deletes copies whose source is gone: checks would still report their errors.
void Build::RemoveOrphanedCopies() {
  const auto gone = std::erase_if(stamps, [this](auto& entry) {
    // Only names made by Copy split in two at the tab, such as "a/b.png", tab, "UI/b.png"; stamps
    // of other steps are kept.
    const auto names = Split(entry.first, kCopiedTo);
    if (names.size() != 2 || std::filesystem::exists(content / names[0])) return false;
    std::filesystem::remove(output / "assets" / names[1]);
    return true;
  });
  if (gone) SaveStamps();  // a restored file is copied again, even if this build fails
}

std::string Build::ErrorPrefix(const Path& file, int line) const {
  const std::string name = file.lexically_relative(content.parent_path()).generic_string();
  return line ? Format("{0}:{1}: ", name, line) : name + ": ";
}

void Build::RequireFile(const Path& file) {
  if (!std::filesystem::exists(file))
    throw std::runtime_error(file.string() + ": it is not there, and the game needs it");
}

std::string Build::Read(const Path& file) {
  std::ifstream stream(file, std::ios::binary);
  if (!stream) throw std::runtime_error(file.string() + ": cannot be read");
  std::string bytes(std::filesystem::file_size(file), '\0');
  if (!stream.read(bytes.data(), static_cast<std::streamsize>(bytes.size())))
    throw std::runtime_error(file.string() + ": cannot be read");
  return bytes;
}

std::string Build::ReadText(const Path& file) {
  constexpr std::string_view kByteOrderMark = "\xEF\xBB\xBF";  // written by some editors
  std::string text = Read(file);
  if (text.starts_with(kByteOrderMark)) text.erase(0, kByteOrderMark.size());
  // Splits into lines just to report a line number, counted from 1. A line that the repair would
  // alter is not valid UTF-8.
  for (int line = 0; auto words : Split(text, '\n'))
    if (++line; RepairUtf8(words) != words)
      throw std::runtime_error(
          Format("{0}:{1}: this is not in UTF-8: save the file as such", file.string(), line));
  return text;
}

void Build::Write(const Path& file, std::string_view bytes) {
  std::filesystem::create_directories(file.parent_path());
  Path beside = file;
  beside += ".new";
  std::ofstream stream(beside, std::ios::binary);
  stream.write(bytes.data(), static_cast<std::streamsize>(bytes.size()));
  // Closing flushes the buffer, so the check below also catches errors such as a full disk before
  // the old file is replaced.
  stream.close();
  if (!stream) throw std::runtime_error(file.string() + ": cannot be written");
  std::filesystem::rename(beside, file);
}

void Build::RunWithErrorPrefix(const Path& file, const std::function<void()>& step) try {
  step();
} catch (const std::exception& error) {
  throw std::runtime_error(file.string() + ": " + error.what());
}
