/*
 * Opens a window by name if something implements it, and otherwise shows a short tip. Open returns
 * false for an unbuilt window, and else whatever the UI manager reports.
 */
#include "client/ui/entrance.hpp"

#include "client/core/helper.hpp"
#include "client/ui/overlay/top_ui.hpp"
#include "client/ui/ui_manager.hpp"
#include "client/ui/window_rows.hpp"
#include "engine/base/missing.hpp"
#include "engine/script/script.hpp"

CLASS(Entrance, Object);

bool Entrance::Open(std::string window, Args pars) {
  SCRIPTED_STATIC(Entrance, Open, window, pars);
  if (IsBuilt(window)) return Qm::UIManager::OpenWindow(window, pars);
  ComingSoon();
  return false;
}

bool Entrance::IsBuilt(std::string window) {
  SCRIPTED_STATIC(Entrance, IsBuilt, window);
  auto row = FindWindowRow(window);
  if (!row) Missing::Report("window", window);  // the table knows those that are to come, too
  // A row in the table is not enough: it takes a registered class or, for a row marked for Lua,
  // running scripts with a global of that name.
  return row && (reflect::ClassInfo::Find(window) ||
                 (row->useInLua && Script::IsRunning() && !Script::Global(window).IsNone()));
}

void Entrance::ComingSoon() {
  SCRIPTED_STATIC(Entrance, ComingSoon);
  constexpr float kRest = 0.8f;
  TopUI::Instance().ShowTip(Helper::GetLanguage("coming_soon"), kRest);
}
