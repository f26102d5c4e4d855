// Fonts. content/fonts/*.font are what the game loads; those with a `source` get the letters that it needs
// from a font of the system's packages: Latin, Greek, Cyrillic, signs, kana, and the characters of GB2312.
#include <hb-subset.h>

#include <pugixml.hpp>

#include "engine/base/text.hpp"
#include "tools/build/build.hpp"

namespace {

void AddLetters(hb_set_t* letters) {
  constexpr std::pair<hb_codepoint_t, hb_codepoint_t> kRanges[] = {
      {0x20, 0x17F},    {0x370, 0x45F},   {0x2000, 0x206F}, {0x20A0, 0x214F},
      {0x2160, 0x22FF}, {0x2460, 0x26FF}, {0x3000, 0x30FF}, {0xFF00, 0xFFEF}};
  for (auto& [first, last] : kRanges) hb_set_add_range(letters, first, last);
  for (int high = 0xB0; high <= 0xF7; ++high)
    for (int low = 0xA1; low <= 0xFE; ++low)
      for (char32_t character :
           Decode(FromGb2312(std::string{static_cast<char>(high), static_cast<char>(low)})))
        if (character != 0xFFFD) hb_set_add(letters, character);
}

std::string Subset(const char* file, unsigned index) {
  std::unique_ptr<hb_blob_t, void (*)(hb_blob_t*)> data(hb_blob_create_from_file_or_fail(file),
                                                        hb_blob_destroy);
  if (!data) throw std::runtime_error(std::string("there is no ") + file);
  std::unique_ptr<hb_face_t, void (*)(hb_face_t*)> face(hb_face_create(data.get(), index), hb_face_destroy);
  std::unique_ptr<hb_subset_input_t, void (*)(hb_subset_input_t*)> input(hb_subset_input_create_or_fail(),
                                                                         hb_subset_input_destroy);
  AddLetters(hb_subset_input_unicode_set(input.get()));
  for (const char* table : {"GSUB", "GPOS", "GDEF", "BASE"})  // labels lay their text out without them
    hb_set_add(hb_subset_input_set(input.get(), HB_SUBSET_SETS_DROP_TABLE_TAG), hb_tag_from_string(table, 4));
  std::unique_ptr<hb_face_t, void (*)(hb_face_t*)> part(hb_subset_or_fail(face.get(), input.get()),
                                                        hb_face_destroy);
  if (!part) throw std::runtime_error(std::string(file) + " cannot be parted");
  std::unique_ptr<hb_blob_t, void (*)(hb_blob_t*)> result(hb_face_reference_blob(part.get()),
                                                          hb_blob_destroy);
  unsigned size = 0;
  const char* bytes = hb_blob_get_data(result.get(), &size);
  return {bytes, size};
}

void PutFonts(Build& build) {
  for (auto& file : build.Files("fonts", ".font")) {
    if (!build.Changed("font " + file.filename().string(), {file}, "1")) continue;
    pugi::xml_document xml;
    if (!xml.load_file(file.c_str())) throw std::runtime_error(file.string() + ": is no XML");
    auto root = xml.document_element();
    if (auto source = root.attribute("source"))
      build.WriteAsset(root.attribute("file").value(),
                       Subset(source.value(), root.attribute("sourceFace").as_uint()));
    build.WriteAsset("UI/Fonts/" + file.filename().string(), Build::Read(file));
  }
}

const bool added = Build::AddStep(Build::Stage::Assets, "fonts", PutFonts);

}  // namespace
