// Blessings received by the player's couple.
#include "client/media/media_log.hpp"
#include "client/model/chat/chat_text.hpp"
#include "client/protocol/messages/blessings.hpp"
#include "client/protocol/messages/couples.hpp"
#include "client/ui/ask_while_open.hpp"
#include "client/ui/lists/table_view.hpp"
#include "engine/base/held.hpp"
#include "engine/widgets/list_rows.hpp"

using namespace Qm;

using Blessing = std::shared_ptr<UserBlessInfo>;

// One blessing. List parameters: callbacks that return a row's record, and delete it.
class SelfBlessCell : public TableView::ElementBase {
 public:
  static std::string gethotContent(Blessing info);
  void setObject(Node* o) override;
  void reset() override;
  void update() override;
  void delClick();

 private:
  // Gathered once in setObject; reset would not anchor a widget that is added to the row later.
  std::vector<Ref<Widget>> _all;
};
CLASS(SelfBlessCell, TableView::ElementBase);

class BlessListViewWindow : public UIWindow {
 public:
  void OnInit() override;
  void OnOpen(Args pars) override;
  void OnClose() override;
  void SendMsg();
  void onOKClick(Node* go);
  void setBlessUI(bool save);  // true keeps the scroll position
  Blessing updateBlessCell(int slot);
  void BlessClick(int slot);
  void onBlessListRes(const Bytes& stream);
  void onBlessDelRes(const Bytes& stream);
  int GetreViewCellHeight(int slot);

  // Slots are indexes into this list, so each change to it is followed by setBlessUI.
  std::vector<Blessing> _UserBlessInfos;
  Held<MediaLogWindow::CalcHeight> reViewHeight;

 private:
  Held<TableView::TableScrollView<SelfBlessCell>> _blesscells;
};
CLASS(BlessListViewWindow, UIWindow);
FIELDS(BlessListViewWindow, _UserBlessInfos, reViewHeight);

namespace {

constexpr int kSaid = 9186;
const std::string kList = "mask/sc";

std::string Age(const UserBlessInfo& blessing) { return MediaLogWindow::GetTimeText(blessing.date); }

}  // namespace

// A blessing's row

std::string SelfBlessCell::gethotContent(Blessing info) {
  // Shared by update and GetreViewCellHeight, so a row is measured with the words it shows. Empty
  // content is replaced by a standard text.
  SCRIPTED_STATIC(SelfBlessCell, gethotContent, info);
  const std::string words = info->content.empty() ? Helper::GetLanguage("couple_wordless") : info->content;
  return Format(Helper::GetLanguage(kSaid), ChatText::Nick(info->nick), ChatText::Line(words));
}

void SelfBlessCell::setObject(Node* o) {
  SCRIPTED(SelfBlessCell, setObject, o);
  ElementBase::setObject(o);
  Listener::Get(o->Need("right/delButton"))->SetClick([row = Ref(this)](Node*) { row->delClick(); });
  const auto parts = o->AllInChildren<Widget>();
  _all.assign(parts.begin(), parts.end());
  reset();
}

// Updates the anchors, which depend on the text.
void SelfBlessCell::reset() {
  SCRIPTED(SelfBlessCell, reset);
  ElementBase::reset();
  for (auto& part : _all) part->AnchorNow();
}

// The age follows the text: its label repeats the text, invisibly.
void SelfBlessCell::update() {
  SCRIPTED(SelfBlessCell, update);
  // Parameter 0 looks up the record and 1 deletes it, in the order given by setBlessUI.
  auto blessing = extParam.Get<Callback<Blessing(int)>>(0)(slot);
  ListRows::Name(root.get(), std::to_string(blessing->id));
  const std::string words = gethotContent(blessing);
  auto label = [this](const char* name) { return root->Need(name)->Need<Label>(); };
  label("nameLabel")->SetText(ChatText::Nick(blessing->nick));
  label("contentLabel")->SetText(words);
  // Words of Good luck and an age of 2h give Good luck（2h）with the first part hidden, so the age
  // starts where the words of contentLabel end.
  label("timeLabel")->SetText(Format("[00]{0}[-a]（{1}）", words, Age(*blessing)));
  reset();
}

void SelfBlessCell::delClick() {
  SCRIPTED(SelfBlessCell, delClick);
  ListRows::Rest(&*root);
  extParam.Get<OnIntChange>(1)(slot);
}

// The list of blessings

void BlessListViewWindow::OnInit() {
  SCRIPTED(BlessListViewWindow, OnInit);
  UIWindow::OnInit();
  Listen<CS_PacketBlessInfoRes>({this, &BlessListViewWindow::onBlessListRes});
  Listen<CS_PacketBlessDelRes>({this, &BlessListViewWindow::onBlessDelRes});
  Listen<CS_PacketCoupleInfoRes>([this](const Bytes&) { SendMsg(); });  // sent with each blessing
}

void BlessListViewWindow::OnOpen(Args pars) {
  SCRIPTED(BlessListViewWindow, OnOpen, pars);
  UIWindow::OnOpen(pars);
  OnTap("mask/ButtonOK", {this, &BlessListViewWindow::onOKClick});
  _blesscells =
      std::make_shared<TableView::TableScrollView<SelfBlessCell>>(GetChild(kList + "/board/element"));
  _blesscells->setProgressBar(GetChildComponent<ProgressBar>("mask/Scroll Bar"));
  _blesscells->setCellType(TableView::CellType::DiffHeight,
                           {this, &BlessListViewWindow::GetreViewCellHeight});
  // An id stays with its blessing when slots shift: with ids 5, 8 and 9, deleting 5 moves 8 from
  // slot 1 to slot 0.
  _blesscells->KnowEntriesBy({this, [this](int slot) { return updateBlessCell(slot)->id; }});
  reViewHeight =
      std::make_shared<MediaLogWindow::CalcHeight>(GetChildComponent<Widget>(kList + "/board/element"));
  // Hidden until the first answer, as the list is not yet known to be empty.
  GetChild("mask/no")->SetActive(false);
  // Comes last, so that the list and the measure for its rows exist when an answer arrives.
  AskWhileOpen::Now(Root, {this, &BlessListViewWindow::SendMsg});
}

void BlessListViewWindow::OnClose() {
  SCRIPTED(BlessListViewWindow, OnClose);
  UIWindow::OnClose();
  // If setBlessUI is called after this, it finds no list and returns.
  _blesscells = nullptr;
}

void BlessListViewWindow::SendMsg() {
  SCRIPTED(BlessListViewWindow, SendMsg);
  Client::Send<CS_PacketBlessInfoReq>();
}

void BlessListViewWindow::onOKClick(Node* go) {
  SCRIPTED(BlessListViewWindow, onOKClick, go);
  UIManager::CloseWindow(Name(), true);
}

int BlessListViewWindow::GetreViewCellHeight(int slot) {
  SCRIPTED(BlessListViewWindow, GetreViewCellHeight, slot);
  auto blessing = updateBlessCell(slot);
  // The age is measured along with the words, since it can push the last line over into a new one.
  return reViewHeight->getHeight(
      Format("{0}（{1}）", SelfBlessCell::gethotContent(blessing), Age(*blessing)));
}

void BlessListViewWindow::setBlessUI(bool save) {
  SCRIPTED(BlessListViewWindow, setBlessUI, save);
  if (!_blesscells) return;
  _blesscells->Refill(static_cast<int>(_UserBlessInfos.size()),
                      {Callback<Blessing(int)>(this, &BlessListViewWindow::updateBlessCell),
                       OnIntChange(this, &BlessListViewWindow::BlessClick)},
                      save);
  GetChild("mask/no")->SetActive(_UserBlessInfos.empty());
}

Blessing BlessListViewWindow::updateBlessCell(int slot) {
  SCRIPTED(BlessListViewWindow, updateBlessCell, slot);
  return _UserBlessInfos.at(static_cast<std::size_t>(slot));
}

void BlessListViewWindow::BlessClick(int slot) {
  SCRIPTED(BlessListViewWindow, BlessClick, slot);
  // The slot is turned into an id at the moment of the tap. The row stays until onBlessDelRes
  // confirms the deletion. The braces make a list of one id.
  Client::Send<CS_PacketBlessDelReq>([&](auto& request) { request.id = {updateBlessCell(slot)->id}; });
}

void BlessListViewWindow::onBlessListRes(const Bytes& stream) {
  SCRIPTED(BlessListViewWindow, onBlessListRes, stream);
  // When ListRows delays the update, this answer is dropped, and SendMsg is handed over to fetch a
  // fresh list later.
  if (ListRows::Delays(GetChild(kList), {this, &BlessListViewWindow::SendMsg})) return;
  // The old list is kept just to see whether it was empty: the first filling does not ask to keep
  // the scroll position, while later ones do.
  const auto before = std::exchange(_UserBlessInfos, Message::Read<CS_PacketBlessInfoRes>(stream)->blessinfo);
  setBlessUI(!before.empty());
}

void BlessListViewWindow::onBlessDelRes(const Bytes& stream) {
  SCRIPTED(BlessListViewWindow, onBlessDelRes, stream);
  auto answer = Message::Read<CS_PacketBlessDelRes>(stream);
  // The error check comes first, so a refused deletion never reaches Delays. A delayed one erases
  // nothing here, since the list will be fetched again.
  if (!Helper::CheckServerErrorCode(answer->res) ||
      ListRows::Delays(GetChild(kList), {this, &BlessListViewWindow::SendMsg}))
    return;
  for (int id : answer->id) {
    auto deleted = std::ranges::find(_UserBlessInfos, id, &UserBlessInfo::id);
    // An id that is no longer in the list is passed over: from 5, 8 and 9, an answer with 8 and 7
    // leaves 5 and 9.
    if (deleted != _UserBlessInfos.end()) _UserBlessInfos.erase(deleted);
  }
  setBlessUI(true);
}
