#include "client/guilds/battle/battle_parts.hpp"

#include "client/core/helper.hpp"
#include "client/ui/ui_manager.hpp"

void BattleParts::ShowPlace(Node* row, int slot) {
  constexpr int kMedals = 3;
  row->name = Format("place_{0}", slot + 1);
  for (int medal = 0; medal < kMedals; ++medal)
    row->Need(std::to_string(medal + 1))->SetLocalScale(Vector3(medal == slot ? 1 : 0));
  Write(row, "rank", slot < kMedals ? "" : std::to_string(slot + 1));
}

void BattleParts::Write(Node* row, const char* part, const std::string& text) {
  row->Need(part)->Need<Label>()->SetText(text);
}

void BattleParts::OpenRules() {
  constexpr int kTitle = 4250, kText = 4251;
  Qm::UIManager::OpenWindow("GuildBattleRuleWindow",
                            {Helper::GetLanguage(kTitle), Helper::GetLanguage(kText)});
}

std::shared_ptr<BattleParts::Tick> BattleParts::CountDown(Label* label, int seconds,
                                                          const std::string& text) {
  auto tick = std::make_shared<Tick>(1.f, nullptr, seconds);
  tick->fun = [label = Ref<Label>(label), seconds, text, counts = tick.get()] {
    const int left = std::max(seconds - 1 - counts->num(), 0);
    label->SetText(text + " " + Helper::CovertNumberToHHMMSS(static_cast<float>(left), true));
  };
  tick->fun();
  return tick;
}
