/*
 * Runs a jigsaw whose pieces are lit by finished tasks, up to a daily limit. RequestPintuInfo asks
 * the server for the state, OnPintuInfoRes stores the answer, and UpdatePintuInfo redraws the
 * covers, the task slots and the count from it. A click on a finished task sends its id through
 * lighting, which stays pending until the next state arrives. InitElement has to run before any
 * drawing, because it finds the nodes that the other methods write to.
 */
#include "client/tasks/pin_tu_window.hpp"

#include "client/config/data_manager.hpp"
#include "client/pieces/picture.hpp"
#include "client/protocol/messages/quests.hpp"
#include "client/ui/ask_while_open.hpp"
#include "client/ui/lists/short_list.hpp"
#include "client/ui/overlay/top_ui.hpp"

CLASS(PinTuWindow, UIWindow);
FIELDS(PinTuWindow, rewardId, curLightCnt, lightLimitedCnt, desc, grid, labDescItem, labLimitedCount,
       labFinishCount, labRewardName, labRewardDesc, btnRewardOk, btnBack, btnPreview, targetIconArr,
       maskIconArr, effectArr, btnArr, itemTipGo, itemTipBtnGo, curLightInfo, completeIds, pinTuTaskProgress);
MAY_BE_NONE(PinTuWindow, GetPinTuInfoByPuznum, 0);
MAY_BE_NONE(PinTuWindow, GetPinTuInfoByTaskid, 0);

using namespace Qm;

namespace {
constexpr int kRules = 9643, kNoMoreToday = 9644;
constexpr int kPieces = 12, kSlots = 4;
const Color kGreen{0.32f, 0.83f, 0.32f, 1}, kRed{1, 0.49f, 0.33f, 1};  // readable on a dark plate
}  // namespace

void PinTuWindow::OnInit() {
  SCRIPTED(PinTuWindow, OnInit);
  Listen(MH_PinTu, MA_PinTu, {this, &PinTuWindow::OnRefreshPinTuTask});
  Listen<CS_PacketPicTaskInfoRes>({this, &PinTuWindow::OnPintuInfoRes});
  // The answer has the request's ids.
  Listen<CS_PacketPicTaskGetReq>({this, &PinTuWindow::OnGetPintuRewardRes});
  UIWindow::OnInit();
}

void PinTuWindow::OnDestroy() {
  SCRIPTED(PinTuWindow, OnDestroy);
  StopListening();
  UIWindow::OnDestroy();
}

void PinTuWindow::OnOpen(Args pars) {
  SCRIPTED(PinTuWindow, OnOpen, pars);
  UIWindow::OnOpen(pars);
  InitElement();
  TopUI::Instance().Show({TopName::Riches, TopName::Tip});
  AskWhileOpen::EachDay(Root, {this, &PinTuWindow::RequestPintuInfo});
  StartUpdate();
}

bool PinTuWindow::OnUpdate(float seconds) {
  SCRIPTED(PinTuWindow, OnUpdate, seconds);
  // A closed window leaves before the time check, so it sends no request when the day changes.
  if (!IsOpen()) return true;
  if (Client::Instance().ServerTime() > nextDay) RequestPintuInfo();
  return false;
}

void PinTuWindow::InitElement() {
  SCRIPTED(PinTuWindow, InitElement);
  desc = Helper::GetLanguage(kRules);
  rewardId = Helper::GetGlobalConfig("PICTASK_GIFTID");
  lightLimitedCnt = Helper::GetGlobalConfig("PIC_DAILY_CNT");
  grid = GetChildComponent<Grid>("Mask/Board/labContainer/labGrid");
  labDescItem = GetChildComponent<Label>("Mask/Board/labContainer/labGrid/Label");
  labFinishCount = GetChildComponent<Label>("Mask/Board/labContainer/labTime");
  labLimitedCount = GetChildComponent<Label>("Mask/Board/labContainer/labTotal");
  btnPreview = GetChildComponent<Button>("Mask/Board/btnContener/btnRewardPreview");
  btnBack = GetChildComponent<Button>("Mask/Board/TopLeft/btn_close");
  labRewardName = GetChildComponent<Label>("ItemTip/Tip/Sprite/LabName");
  labRewardDesc = GetChildComponent<Label>("ItemTip/Tip/Sprite/LabTips");
  btnRewardOk = GetChild("ItemTip/Tip/Sprite/BtnOk");
  itemTipBtnGo = GetChild("ItemTip/Tip");
  itemTipGo = GetChild("ItemTip");
  // The window fills these lists on each opening, so they are emptied first. Otherwise a second
  // opening would leave 24 pictures and 8 buttons, and positions would no longer match piece
  // numbers.
  targetIconArr = {}, maskIconArr = {}, effectArr = {}, btnArr = {};
  for (int piece = 1; piece <= kPieces; ++piece) {
    auto picture = GetChildComponent<Image>(Format("Mask/Board/textTarget/{0}", piece));
    targetIconArr.emplace_back(picture);
    // The effect sits on the picture's own node. Entry 0 of all three lists belongs to piece 1,
    // entry 11 to piece 12.
    effectArr.emplace_back(picture->node);
    maskIconArr.emplace_back(&*GetChild(Format("Mask/Board/textMask/{0}", piece)));
  }
  for (int slot = 1; slot <= kSlots; ++slot) {  // by position: buttons are renamed after their tasks
    btnArr.emplace_back(GetChild(Format("Mask/Board/btnContener/{0}", slot))->Child(0)->Get<Button>());
    btnArr.back()->SetClick({this, &PinTuWindow::OnClickLight});
  }
  itemTipGo->SetActive(false);
  btnBack->SetClick({this, &PinTuWindow::OnClickClose});
  btnPreview->SetClick({this, &PinTuWindow::OnPreviewReward});
  for (auto* path : {"ItemTip/Tip", "ItemTip/Tip/Sprite/BtnOk"})
    OnTap(path, {this, &PinTuWindow::OnClickCloseTip});
  // The limit is written once, here; UpdatePintuInfo changes only the count in the label beside
  // it.
  labLimitedCount->SetText(Format("/{0}", lightLimitedCnt));
  labLimitedCount->SetColor(kGreen);
  FillDesc();
  FillTargetIcon();
}

void PinTuWindow::FillDesc() {
  SCRIPTED(PinTuWindow, FillDesc);
  // The character # separates the rules, so "a#b" makes two rows. The rows are modelled on the
  // label found in InitElement.
  FillRows(labDescItem->node, rules, Split(desc, '#'),
           [](Node* line, auto& rule) { line->Need<Label>()->SetText(std::string(rule)); });
}

void PinTuWindow::FillTargetIcon() {
  SCRIPTED(PinTuWindow, FillTargetIcon);
  int piece = 0;
  for (auto& image : targetIconArr) {
    // The number is raised before use, so the first image asks for piece 1. A piece without a
    // configured task keeps the picture it has.
    if (auto task = GetPinTuInfoByPuznum(++piece)) ShowPicture(*image, "PinTu", task->pic_puz);
  }
}

void PinTuWindow::RequestPintuInfo() {
  SCRIPTED(PinTuWindow, RequestPintuInfo);
  // Moving the time forward before sending keeps OnUpdate from asking again on every frame while
  // the answer is on its way. It starts at 0, so the first check would ask at once if nothing had
  // been requested before.
  nextDay = Client::Instance().Midnight(1);
  Client::Send<CS_PacketPicTaskInfoReq>();
}

void PinTuWindow::OnPintuInfoRes(const Bytes& ms) {
  SCRIPTED(PinTuWindow, OnPintuInfoRes, ms);
  auto info = Message::Read<CS_PacketPicTaskInfoRes>(ms);
  completeIds = info->completeid;
  pinTuTaskProgress = info->taskprocess;
  curLightCnt = info->todaycnt;
  // Any state answer ends the wait, whichever request it belongs to, and it does so even when
  // nothing can be drawn.
  lighting.End();
  // Listening starts in OnInit, so an answer may come before InitElement has found the nodes. The
  // state is then kept but not drawn.
  if (grid) UpdatePintuInfo();
}

void PinTuWindow::UpdatePintuInfo() {
  SCRIPTED(PinTuWindow, UpdatePintuInfo);
  int piece = 0;
  // A cover is hidden once its piece number is among the completed ones: with 1 and 3 completed,
  // those two go and ten remain.
  for (auto& cover : maskIconArr) cover->SetActive(!std::ranges::count(completeIds, ++piece));
  // There may be fewer tasks than slots. With two entries, the third and fourth slots get a null
  // pointer and ShowTask hides them.
  for (std::size_t slot = 0; slot < btnArr.size(); ++slot)
    ShowTask(*btnArr[slot], slot < pinTuTaskProgress.size() ? pinTuTaskProgress[slot].get() : nullptr);
  // The size is compared with the number of pieces, so completeIds must not contain duplicates.
  const bool isWhole = std::ssize(completeIds) >= kPieces;
  GetChild("Mask/Board/btnContener/Page/Caption")->SetActive(!isWhole);
  GetChild("Mask/Board/btnContener/Page/Whole")->SetActive(isWhole);
  labFinishCount->SetText(std::to_string(curLightCnt));
  labFinishCount->SetColor(curLightCnt == lightLimitedCnt ? kGreen : kRed);
}

void PinTuWindow::ShowTask(Button& button, const PicTaskProcess* progress) {
  const auto slot = button.node->Parent();
  // A task that the configuration does not know is treated like a missing one: the slot is hidden.
  const Task task = progress ? GetPinTuInfoByTaskid(progress->taskid) : nullptr;
  slot->SetActive(task != nullptr);
  if (!task) return;
  const bool isFinished = progress->process >= task->values1;
  slot->Need("Texture")->Need<Image>()->SetTexture(LoadPicture("PinTu/" + task->pic_puz));
  slot->Need("labTaskDesc")->Need<Label>()->SetText(task->task_name);
  slot->Need("labTime")->Need<Label>()->SetText(Format("{0}/{1}", progress->process, task->values1));
  // A target of 0 would divide by zero, so at least 1 is used. Progress of 3 out of 4 sets the bar
  // to 0.75.
  slot->Need("labTime/Bar")
      ->Need<ProgressBar>()
      ->SetValue(static_cast<float>(progress->process) / static_cast<float>(std::max(1, task->values1)));
  // A slot shows either the description with the progress or the button, depending on whether the
  // task is finished.
  for (auto* label : {"labTaskDesc", "labTime"}) slot->Need(label)->SetActive(!isFinished);
  // The name carries the task id to OnClickLight, which turns it back into a number.
  button.node->name = std::to_string(task->id);
  button.node->SetActive(isFinished);
  // A finished task keeps its button in view, but it is disabled once today's limit is reached or
  // the whole picture is lit.
  button.SetIsEnabled(curLightCnt < lightLimitedCnt && std::ssize(completeIds) < kPieces);
}

void PinTuWindow::OnClickLight() {
  SCRIPTED(PinTuWindow, OnClickLight);
  Button* button = Button::Current();
  // There may be no current button if the call did not come from a click.
  if (!button || !button->IsEnabled()) return;
  if (curLightCnt >= lightLimitedCnt) return TopUI::Instance().ShowTip(kNoMoreToday);
  // The lambda refers to a local variable, so it must run before this method returns. A name that
  // is not a number would send task id 0.
  lighting.Ask([&] { RequestGetReward(ToNumber<int>(button->node->name).value_or(0)); });
}

void PinTuWindow::RequestGetReward(int taskid) {
  SCRIPTED(PinTuWindow, RequestGetReward, taskid);
  Client::Send<CS_PacketPicTaskGetReq>([&](auto& request) { request.taskid = taskid; });
}

void PinTuWindow::OnGetPintuRewardRes(const Bytes& ms) { SCRIPTED(PinTuWindow, OnGetPintuRewardRes, ms); }

void PinTuWindow::OnPreviewReward() {
  SCRIPTED(PinTuWindow, OnPreviewReward);
  PreviewPointReward(rewardId);
}

void PinTuWindow::PreviewPointReward(int giftId) { SCRIPTED(PinTuWindow, PreviewPointReward, giftId); }

void PinTuWindow::OnClickClose() {
  SCRIPTED(PinTuWindow, OnClickClose);
  UIManager::ReturnOpenWindow();
}

void PinTuWindow::OnClickCloseTip(Node* go) {
  SCRIPTED(PinTuWindow, OnClickCloseTip, go);
  itemTipGo->SetActive(false);
}

void PinTuWindow::OnRefreshPinTuTask(Args pars) {
  SCRIPTED(PinTuWindow, OnRefreshPinTuTask, pars);
  // Without a root node there is nothing to update, so the event sends no request.
  if (Root) RequestPintuInfo();
}

PinTuWindow::Task PinTuWindow::GetPinTuInfoByPuznum(int pNum) {
  SCRIPTED(PinTuWindow, GetPinTuInfoByPuznum, pNum);
  // Tasks are grouped by piece number. The first one found is returned, even if the piece has
  // several.
  if (auto tasks = DataManager::Instance()._pinTuTaskInfo->GetDictionary(pNum))
    for (auto [id, task] : *tasks) return task;
  return nullptr;
}

PinTuWindow::Task PinTuWindow::GetPinTuInfoByTaskid(int taskId) {
  SCRIPTED(PinTuWindow, GetPinTuInfoByTaskid, taskId);
  // The table needs a piece number as well as a task id, so with only the id known each piece is
  // tried in turn. A task stored under a number outside 1 to 12 is not found.
  for (int piece = 1; piece <= kPieces; ++piece)
    if (auto task = DataManager::Instance()._pinTuTaskInfo->GetUnit(piece, taskId)) return task;
  return nullptr;
}
