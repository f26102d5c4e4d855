// Builds the update server's files below "adverts/" from content/adverts: the list, and a picture for each
// drawing. Clients fetch a picture again when its date in the list has changed.
#include "engine/base/text.hpp"
#include "engine/data/json.hpp"
#include "tools/art/svg.hpp"
#include "tools/build/build.hpp"

namespace {

void DrawAdverts(Build& build) {
  const auto list = build.content / "adverts/list.json";
  if (!std::filesystem::exists(list)) return;
  Build::RunWithErrorPrefix(list, [&] {
    for (const Json& advert : Json::Parse(Build::Read(list)).Items())
      if (auto drawing = list.parent_path() / advert["image"].Text();
          !std::filesystem::exists(drawing.replace_extension(".svg")))
        throw std::runtime_error(Format("there is no {0}", drawing.string()));
  });
  for (auto& drawing : build.Files("adverts", ".svg"))
    build.Release("adverts" / drawing.filename().replace_extension(".png"),
                  Svg(Build::Read(drawing)).Draw(1).Png());
  build.Release("adverts" / list.filename(), Build::Read(list));
}

const bool added = Build::AddStep(Build::Stage::Assets, "adverts", DrawAdverts);

}  // namespace
