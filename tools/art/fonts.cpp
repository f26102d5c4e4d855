// Builds content/fonts/*.font, and the files that each names: subsets of system fonts. Its first file, which
// is read at each start, gets the usual letters and GB2312; the others get all glyphs of their `source` that
// the files above them lack.
#include <hb-subset.h>

#include <pugixml.hpp>

#include "engine/base/text.hpp"
#include "tools/build/build.hpp"

namespace {

template <auto destroy>
struct Destroyer {
  void operator()(auto* made) const { destroy(made); }
};
using Blob = std::unique_ptr<hb_blob_t, Destroyer<hb_blob_destroy>>;
using Face = std::unique_ptr<hb_face_t, Destroyer<hb_face_destroy>>;
using Letters = std::unique_ptr<hb_set_t, Destroyer<hb_set_destroy>>;

void AddCommonLetters(hb_set_t* letters) {
  constexpr std::pair<hb_codepoint_t, hb_codepoint_t> kRanges[] = {
      {0x20, 0xFF},     {0x2000, 0x206F}, {0x20A0, 0x214F}, {0x2160, 0x22FF},
      {0x2460, 0x26FF}, {0x3000, 0x30FF}, {0xFF00, 0xFFEF}};
  for (auto& [first, last] : kRanges) hb_set_add_range(letters, first, last);
  // Leaves signs to the European font that are as wide as Chinese characters in this one.
  for (char32_t wide : Decode("§±¶·÷‐‖‘’“”†‡•‥…‧‰")) hb_set_del(letters, wide);
  for (int high = 0xB0; high <= 0xF7; ++high)
    for (int low = 0xA1; low <= 0xFE; ++low)
      for (char32_t character :
           Decode(FromGb2312(std::string{static_cast<char>(high), static_cast<char>(low)})))
        if (character != 0xFFFD) hb_set_add(letters, character);
}

std::string MakeSubset(hb_face_t* face, const hb_set_t* letters, unsigned flags) {
  const std::unique_ptr<hb_subset_input_t, Destroyer<hb_subset_input_destroy>> input(
      hb_subset_input_create_or_fail());
  hb_set_set(hb_subset_input_unicode_set(input.get()), letters);
  hb_subset_input_set_flags(input.get(), flags);
  for (const char* table : {"GSUB", "GPOS", "GDEF", "BASE"})  // labels do not use these tables
    hb_set_add(hb_subset_input_set(input.get(), HB_SUBSET_SETS_DROP_TABLE_TAG), hb_tag_from_string(table, 4));
  constexpr hb_codepoint_t kLicence = 14;  // the last name record to keep, for redistribution
  hb_set_add_range(hb_subset_input_set(input.get(), HB_SUBSET_SETS_NAME_ID), 0, kLicence);
  const Face part(hb_subset_or_fail(face, input.get()));
  if (!part) throw std::runtime_error("a font cannot be parted");
  const Blob result(hb_face_reference_blob(part.get()));
  unsigned size = 0;
  const char* bytes = hb_blob_get_data(result.get(), &size);
  return {bytes, size};
}

void WriteSubsets(const Build& build, pugi::xml_node font) {
  const Letters wanted(hb_set_create()), drawn(hb_set_create());
  AddCommonLetters(wanted.get());
  auto put = [&](pugi::xml_node file, unsigned flags) {
    const char* source = file.attribute("source").value();
    const Blob data(hb_blob_create_from_file_or_fail(source));
    if (!data) throw std::runtime_error(std::string("there is no ") + source);
    const Face face(hb_face_create(data.get(), file.attribute("sourceFace").as_uint()));
    const Letters has(hb_set_create());
    hb_face_collect_unicodes(face.get(), has.get());
    if (hb_set_is_empty(drawn.get()))
      hb_set_intersect(has.get(), wanted.get());
    else
      hb_set_subtract(has.get(), drawn.get());
    build.WriteAsset(file.attribute("file").value(), MakeSubset(face.get(), has.get(), flags));
    hb_set_union(drawn.get(), has.get());
  };
  put(font, HB_SUBSET_FLAGS_DEFAULT);
  for (auto more : font.children("more"))
    if (more.attribute("source")) put(more, HB_SUBSET_FLAGS_NO_HINTING);
}

void BuildFonts(Build& build) {
  for (auto& file : build.Files("fonts", ".font")) {
    if (!build.Changed("font " + file.filename().string(), {file}, "4")) continue;
    pugi::xml_document xml;
    if (!xml.load_file(file.c_str())) throw std::runtime_error(file.string() + ": is no XML");
    auto root = xml.document_element();
    if (root.attribute("source")) WriteSubsets(build, root);
    build.WriteAsset("UI/Fonts/" + file.filename().string(), Build::Read(file));
  }
}

const bool added = Build::AddStep(Build::Stage::Assets, "fonts", BuildFonts);

}  // namespace
