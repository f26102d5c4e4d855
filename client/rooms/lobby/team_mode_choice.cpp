/*
 * Offers the enabled team modes by their text and maps the chosen text back to a mode number,
 * which is its index in kModes.
 */
#include "client/rooms/lobby/team_mode_choice.hpp"

#include "client/core/helper.hpp"

CLASS(TeamModeChoice, Object);

namespace {

constexpr int kNoTeams = 8120, kRedAndBlue = 8121, kCouples = 8122;

struct TeamMode {
  int text;
  const char *sign, *opens;
};
constexpr TeamMode kModes[] = {{kNoTeams, "pic_xindong_moshi_putong", nullptr},
                               {kRedAndBlue, "pic_xindong_moshi_zudui", "TEAM_MODE_OPEN"},
                               {kCouples, "pic_xindong_moshi_xindong", "CARDIAC_MODE_OPEN"}};

}  // namespace

void TeamModeChoice::Fill(DropDown* list) {
  SCRIPTED_STATIC(TeamModeChoice, Fill, list);
  list->Clear();
  for (auto& mode : kModes)
    if (!mode.opens || Helper::GetGlobalConfig(mode.opens) == 1)
      list->AddItem(Helper::GetLanguage(mode.text));
  // The first mode has no config key, so the list can't be empty here.
  list->SetValue(list->Items().front());
}

int TeamModeChoice::Read(DropDown* list, Sprite* sign) {
  SCRIPTED_STATIC(TeamModeChoice, Read, list, sign);
  int chosen = 0;
  // Compares texts, as disabled modes shift list positions: without teams, couples comes second
  // but still returns 2.
  for (int i = 0; i < std::ssize(kModes); ++i)
    if (list->Value() == Helper::GetLanguage(kModes[i].text)) chosen = i;
  sign->SetSprite(kModes[chosen].sign);
  return chosen;
}
