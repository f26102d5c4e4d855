/*
 * Builds the cover's path from the song's number and checks that the file exists before loading,
 * so a missing cover falls back on cd_pic1.png.
 */
#include "client/pieces/song_cover.hpp"

#include "client/resources/resource_loader.hpp"
#include "engine/widgets/widgets.hpp"

CLASS(SongCover, Object);
MAY_BE_NONE(SongCover, Of, 0);

std::shared_ptr<Texture> SongCover::Of(int song) {
  SCRIPTED_STATIC(SongCover, Of, song);
  const std::string own = Format("UI/LD/MusicCover/{0}.png", song);
  return Common::ResourceLoader::Load<Texture>(
      Common::ResourceLoader::Exists(own) ? own : "UI/LD/MusicCover/cd_pic1.png");
}
