/*
 * Keeps one player's chart record and shows it: the name and score go into labels, and RoleData is
 * asked for the head picture by the player's ID.
 */
#include "client/core/lua_behaviour.hpp"
#include "client/model/player/role_data.hpp"
#include "engine/widgets/image.hpp"
#include "engine/widgets/label.hpp"

struct SongPlayerChartData {
  std::uint32_t ID = 0;
  std::string Name;
  int Score = 0;
};

// A row with one player's name and score. Filled by scripts.
class SongPlayerChartInfo : public LuaBehaviour {
 public:
  void SetData(SongPlayerChartData data);

  Ref<Label> nameLabel, scoreLabel;
  Ref<Image> headTexture;
  SongPlayerChartData Data;
};

RECORD(SongPlayerChartData);
FIELDS(SongPlayerChartData, ID, Name, Score);
CLASS(SongPlayerChartInfo, LuaBehaviour);
FIELDS(SongPlayerChartInfo, nameLabel, scoreLabel, headTexture, Data);

// Both labels must be assigned before this is called, because they are used without a test.
void SongPlayerChartInfo::SetData(SongPlayerChartData data) {
  SCRIPTED(SongPlayerChartInfo, SetData, data);
  constexpr int kDefaultIcon = 2;
  Data = data;
  nameLabel->SetText(data.Name);
  scoreLabel->SetText(std::to_string(data.Score));
  RoleData::GetHeadIcon(static_cast<int>(data.ID), headTexture.get(), kDefaultIcon, "", "");
}
