/*
 * These helpers hold no state of their own: they fill named parts of a table row, open the rules,
 * and give a label a text that follows the server's clock.
 */
#include "client/guilds/battle/battle_parts.hpp"

#include "client/core/helper.hpp"
#include "client/net/client.hpp"
#include "client/ui/ui_manager.hpp"
#include "client/ui/widgets/timed_text.hpp"

void BattleParts::ShowRank(Node* row, int slot) {
  constexpr int kMedals = 3;
  row->name = Format("place_{0}", slot + 1);
  // Slot 1 shows part "2" and scales "1" and "3" to zero; slot 3 hides all three medals and writes
  // "4".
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

void BattleParts::CountDown(Ref<Label> label, std::int64_t end, const std::string& text) {
  // `[=]` copies the string, as the reference `text` may be gone when the lambda runs.
  TimedText::Show(label, [=] {
    const auto left = static_cast<float>(end - Client::Instance().ServerTime());
    return text + " " + Helper::CovertNumberToHHMMSS(left, true);
  });
}
