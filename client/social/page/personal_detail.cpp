/*
 * Connects the details tab to its Lua script: except for OnClose, the methods consist of their
 * SCRIPTED line, so a change to what the tab shows belongs in the script.
 */
#include "client/social/page/personal_detail.hpp"

CLASS(PersonalDetail, ChildWindow);
CONSTRUCTOR(PersonalDetail, Node*);
FIELDS(PersonalDetail, curSelectType);

void PersonalDetail::ShowInfo(std::shared_ptr<RoleData> data) { SCRIPTED(PersonalDetail, ShowInfo, data); }
void PersonalDetail::HideInfo() { SCRIPTED(PersonalDetail, HideInfo); }
void PersonalDetail::OnSelectToggle() { SCRIPTED(PersonalDetail, OnSelectToggle); }
void PersonalDetail::OnOpen() { SCRIPTED(PersonalDetail, OnOpen); }
void PersonalDetail::Destroy() { SCRIPTED(PersonalDetail, Destroy); }

// The one method with a C++ step of its own, the base class's closing.
void PersonalDetail::OnClose() {
  SCRIPTED(PersonalDetail, OnClose);
  ChildWindow::OnClose();
}
