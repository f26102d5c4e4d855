// Builds drawings and pictures.
//   content/art/shared/*.svg           the atlas "UI/shared.atlas"; likewise every other folder.
//                                      Its names.txt lists aliases of drawings.
//   content/art/pictures/a/b.svg       a single picture, "UI/LD/a/b.png"; also .png and .jpg
//   content/art/icons/Badge/1.svg      "UI/LD/Badge/1.png", and its opacity as "UI/LD/BadgeAlpha/1.png"
//   content/art/sources                is not built
#include "engine/base/math.hpp"
#include "engine/base/text.hpp"
#include "engine/graphics/packed_picture.hpp"
#include "tools/art/pack.hpp"
#include "tools/art/svg.hpp"
#include "tools/build/build.hpp"

namespace {

constexpr double kScale = 2;  // screens have up to twice the layout's pixels

// Adds a drawing to `pictures`: whole, under its file's name, or, if it has data-cells, cut into
// one entry for each word of data-names. Cells are taken from left to right, then row by row.
void AddDrawing(const Build::Path& file, std::vector<AtlasEntry>& pictures,
                std::map<std::string, std::string>& slices) {
  Svg svg(Build::Read(file));
  Picture whole = svg.Draw(kScale);
  std::string name = file.stem().string();
  // PackAtlas looks slices up by entry name, so a cell gets one only if it bears the file's name.
  slices[name] = svg.Attribute("data-slice");
  Vector2 cell;
  if (!ReadText(svg.Attribute("data-cells"), cell))
    return pictures.push_back({name, std::move(whole)}), void();
  // data-cells is in layout units: a cell of 32 by 24 becomes 64 by 48 pixels.
  int width = static_cast<int>(cell.x * kScale), height = static_cast<int>(cell.y * kScale), column = 0,
      row = 0;
  for (auto part : Words(svg.Attribute("data-names"))) {
    AtlasEntry& entry = pictures.emplace_back(AtlasEntry{std::string(part), Picture(width, height)});
    // Checked before the copy, which would otherwise read below the last row of the drawing.
    if ((row + 1) * height > whole.height) throw std::runtime_error("more names than cells");
    for (int y = 0; y < height; ++y)
      std::copy_n(whole.At(column * width, row * height + y), width * 4, entry.picture.At(0, y));
    // Starts a new row when the next cell would not fit whole. With cells of 64 in a width of 200,
    // columns 0 to 2 end at 192, and a fourth would end at 256.
    if (++column * width + width > whole.width) column = 0, ++row;
  }
}

// Reads names.txt: on each line an alias and its drawing.
std::string ReadAliases(const std::string& text, const std::vector<AtlasEntry>& pictures) {
  std::string list;
  for (auto line : Split(text, '\n')) {
    auto words = Words(Trim(line));
    if (words.empty() || words[0].starts_with('#')) continue;
    // An alias must name an entry of the atlas. That may be a cell of a sheet, but not another
    // alias, as aliases are not added to `pictures`.
    if (words.size() != 2 ||
        std::none_of(pictures.begin(), pictures.end(), [&](auto& entry) { return entry.name == words[1]; }))
      throw std::runtime_error("there is no drawing for \"" + std::string(line) + "\"");
    list += Format("  <sprite name=\"{0}\" as=\"{1}\"/>\n", words[0], words[1]);
  }
  return list;
}

void PackAtlas(Build& build, const std::string& folder) {
  auto drawings = build.Files("art/" + folder, ".svg"), inputs = drawings;
  Build::Path names = build.content / "art" / folder / "names.txt";
  // Counts as an input, so that a change of the aliases alone builds the atlas again.
  if (std::filesystem::exists(names)) inputs.push_back(names);
  if (drawings.empty() || !build.Changed("atlas " + folder, inputs, "3")) return;
  std::vector<AtlasEntry> pictures;
  std::map<std::string, std::string> slices;
  for (auto& file : drawings) Build::RunWithErrorPrefix(file, [&] { AddDrawing(file, pictures, slices); });
  std::string list = Format("<atlas texture=\"UI/{0}.png\" scale=\"{1}\">\n", folder, kScale);
  // Sets x and y of each entry, so it must run before the list is written.
  Picture all = PackPictures(pictures);
  for (auto& entry : pictures) {
    list += Format("  <sprite name=\"{0}\" at=\"{1} {2} {3} {4}\"", entry.name, entry.x, entry.y,
                   entry.picture.width, entry.picture.height);
    // For a name without a slice, [] adds an empty string, and the attribute is left out.
    if (!slices[entry.name].empty()) list += " slice=\"" + slices[entry.name] + "\"";
    list += "/>\n";
  }
  if (std::filesystem::exists(names))
    Build::RunWithErrorPrefix(names, [&] { list += ReadAliases(Build::Read(names), pictures); });
  build.WriteAsset("UI/" + folder + ".png", PackedPicture::Pack(all));
  build.WriteAsset("UI/" + folder + ".atlas", list + "</atlas>\n");
}

// Sets all colours to white, which compresses far better.
Picture OpacityOf(Picture picture) {
  // Four bytes make a pixel: the three colours are overwritten and the fourth, the opacity, stays.
  for (std::size_t i = 0; i < picture.pixels.size(); i += 4) std::fill_n(&picture.pixels[i], 3, 255);
  return picture;
}

void BuildPictures(Build& build, const std::string& folder, bool pairs) {
  for (auto* suffix : {".svg", ".png", ".jpg"})
    for (auto& file : build.Files("art/" + folder, suffix)) {
      auto path = std::filesystem::relative(file, build.content / "art" / folder);
      const bool isPhoto = suffix == std::string_view(".jpg");
      if (!build.Changed("picture " + file.string(), {file}, isPhoto && !pairs ? "2" : "3")) continue;
      Build::RunWithErrorPrefix(file, [&] {
        std::string bytes = Build::Read(file), name = path.filename().replace_extension(".png").string();
        std::string place = path.parent_path().generic_string();
        // Subfolders are kept; a file directly in the folder gets no extra slash, as in
        // "UI/LD/b.png".
        std::string asset = "UI/LD/" + (place.empty() ? "" : place + "/") + name;
        // With `pairs` a JPEG is decoded instead, since OpacityOf needs pixels.
        if (isPhoto && !pairs) return build.WriteAsset(asset, bytes);  // still a JPEG, though named .png
        // Only drawings are scaled; a .png or .jpg keeps the pixels it has.
        const Picture picture =
            suffix == std::string_view(".svg") ? Svg(std::move(bytes)).Draw(kScale) : Picture::Decode(bytes);
        build.WriteAsset(asset, PackedPicture::Pack(picture));
        if (pairs)
          build.WriteAsset("UI/LD/" + place + "Alpha/" + name, PackedPicture::Pack(OpacityOf(picture)));
      });
    }
}

void BuildArt(Build& build) {
  if (!std::filesystem::is_directory(build.content / "art")) return;
  // The set puts the folders in order by name, as a directory is listed in no fixed order.
  std::set<std::string> folders;
  for (auto& entry : std::filesystem::directory_iterator(build.content / "art"))
    if (entry.is_directory()) folders.insert(entry.path().filename().string());
  for (auto& folder : folders) {
    if (folder == "pictures" || folder == "icons")
      BuildPictures(build, folder, folder == "icons");
    else if (folder != "sources")
      PackAtlas(build, folder);
  }
}

// The initializer registers BuildArt when the program starts, so nothing has to call it by name.
const bool added = Build::AddStep(Build::Stage::Assets, "art", BuildArt);

}  // namespace
