#pragma once
#include "client/couples/wedding/wedding_cutscene.hpp"
#include "client/ui/ui_window.hpp"
#include "client/world/avatar/role.hpp"

class Grid;

// The rehearsal: a short wedding with the couple's own avatars. Opened with [first partner, second partner];
// scripts run the steps.
class WeddingWindow : public UIWindow {
 public:
  Ref<Node> m_Waiting, m_BottonRight, m_Board, m_Controller, m_MemberInfo, m_Wedding, m_NPC;
  Ref<Grid> mGrid;
  unsigned m_MaleID = 0, m_FemaleID = 0;
  Ref<Label> m_LabelText;
  int m_WeddingStep = 0;  // number of the next line
  Ref<Role> m_Male, m_Female;

  void OnOpen(Args pars) override;
  void OnClose() override;
  void UpdateUI();
  void UpdateMemberList();
  void ShowController();
  void OnMemberSwitch(Node* button);
  void OnReturn(Node* button);
  void LeaveCallBack(bool yes);
  void OnWeddingStart(Node* button);
  void OnInvite(Node* button);
  void invitePlayers(std::vector<int> players);

  void StartWedding();
  void OnNPCTalkFinish(int unread);  // shows the next line
  void OnTemp(int unread);           // plays the couple's next action

 private:
  WeddingCutscene stage;
  void Play(int clip);
  void ShowLine(int text, unsigned first, unsigned second);
};
