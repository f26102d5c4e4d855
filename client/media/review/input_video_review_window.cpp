/*
 * Collects the words, pen and song time of a comment and sends them as one request. Opening
 * rebuilds the pen list and fills the input, first through setDefault and then with a kept draft;
 * from then on typing updates the draft. Sending asks whichever window runs over the song for its
 * time, and on success clears the draft, closes the window and calls back. The pen selected here
 * reaches the chat when the window closes, whether or not a comment was sent.
 */
#include "client/chat/skins/chat_goods.hpp"
#include "client/chat/skins/pen_cell.hpp"
#include "client/config/data_manager.hpp"
#include "client/model/chat/chat_manager.hpp"
#include "client/model/chat/pen_text.hpp"
#include "client/model/media/comments.hpp"
#include "client/model/media/museum_mgr.hpp"
#include "client/model/records/game_record_manager.hpp"
#include "client/protocol/messages/account.hpp"
#include "client/protocol/messages/chat_skins.hpp"
#include "client/protocol/messages/media.hpp"
#include "client/protocol/messages/rewards.hpp"
#include "client/ui/drafts.hpp"
#include "client/ui/overlay/top_ui.hpp"
#include "engine/base/sort.hpp"
#include "engine/widgets/widgets.hpp"

using namespace Qm;

// Writes a comment on a live or recorded performance and selects its pen, which the chat uses, too. Opened
// with [true to suggest a text, a callback after sending].
class InputVideoReviewWindow : public UIWindow {
 public:
  using Row = std::shared_ptr<ChatSettingInfo>;

  void OnInit() override;
  void OnOpen(Args pars) override;
  void OnClose() override;
  void InitUI();
  void setDefault();  // implemented in Lua
  void onPenCellClick(int id);
  void onLeftClick();
  void onRightClick();
  void onSendClick();
  void onCloseClick();
  void SendSetPenReq();
  void onBuyPenRes(const Bytes& _ms);
  void OnChargeM(bool _b);
  void OnChargeG(bool _b);

  Ref<Button> _closeButton, _sendButton, _leftButton, _rightButton;
  Ref<ScrollView> _scrollview;
  Ref<Grid> _grid;
  Ref<Node> _elementprab;
  Ref<InputField> _input;
  std::vector<std::shared_ptr<PenCell>> _penCells;
  std::vector<Row> _configs;
  // The pen selected in this window. It may differ from the chat's pen until the window closes.
  int _curusepenid = 0;
  // The suggested text. Input equal to it isn't kept as a draft and is marked as automatic when
  // sent.
  std::string _defaulttxt;
  // Keeps its previous value if the window is opened without the first argument.
  bool _needinitvalue = true;
  // Called after a successful send, not when the player just closes the window. May be null.
  MethodCallback1 _callback;
};

CLASS(InputVideoReviewWindow, UIWindow);
FIELDS(InputVideoReviewWindow, _closeButton, _sendButton, _leftButton, _rightButton, _scrollview, _grid,
       _elementprab, _input, _penCells, _configs, _curusepenid, _defaulttxt, _needinitvalue, _callback);

namespace {
constexpr int kPen = static_cast<int>(PENBG_TYPE::TYPE_COLOR_PEN), kNothingWritten = 2393;

// Also selects the draft, so an unfinished comment on one recording doesn't turn up at another.
std::uint64_t PlayedMediaId() {  // 0: live singing
  return GameRecordManager::Instance().IsReplay() ? MuseumMgr::Instance().playRecordMediaID : 0;
}
}  // namespace

void InputVideoReviewWindow::OnInit() {
  SCRIPTED(InputVideoReviewWindow, OnInit);
  UIWindow::OnInit();
  Listen<CS_PacketBuyPenRes>({this, &InputVideoReviewWindow::onBuyPenRes});
  Listen<CS_PacketUserinfoSelfRes>([this](const Bytes&) {  // the answer lists owned pens
    for (auto& cell : _penCells) cell->reset();
  });
}

// The order of the last steps matters: the change handler is removed, InitUI may set the suggested
// text, a draft replaces it, and only then is the new handler attached. Otherwise filling the
// input would count as typing and could overwrite the draft.
void InputVideoReviewWindow::OnOpen(Args pars) {
  SCRIPTED(InputVideoReviewWindow, OnOpen, pars);
  UIWindow::OnOpen(pars);
  _needinitvalue = pars.Get<bool>(0, _needinitvalue);
  _callback = pars.Get<MethodCallback1>(1, nullptr);
  _closeButton = GetChildComponent<Button>("bg/ButtonClose");
  _sendButton = GetChildComponent<Button>("bg/ButtonSend");
  _leftButton = GetChildComponent<Button>("bg/ButtonLeft");
  _rightButton = GetChildComponent<Button>("bg/ButtonRight");
  _scrollview = GetChildComponent<ScrollView>("bg/Scroll View");
  _grid = GetChildComponent<Grid>("bg/Scroll View/Grid");
  _elementprab = GetChild("bg/Scroll View/Grid/ElementItem");
  _input = GetChildComponent<InputField>("bg/Input");
  _input->onSubmit.Set({this, &InputVideoReviewWindow::onSendClick});
  OnTap("bg/ButtonClose", {this, &InputVideoReviewWindow::onCloseClick});
  OnTap("bg/ButtonSend", {this, &InputVideoReviewWindow::onSendClick});
  OnTap("bg/ButtonLeft", {this, &InputVideoReviewWindow::onLeftClick});
  OnTap("bg/ButtonRight", {this, &InputVideoReviewWindow::onRightClick});
  _elementprab->SetActive(false);
  // The window builds its cells at each opening, so those of the previous one have to go or the
  // pens would appear twice. The exchange empties the list before the nodes are destroyed.
  for (auto& cell : std::exchange(_penCells, {})) DestroyNow(cell->_root.get());
  _configs.clear();
  // The handler from an earlier opening still holds that performance's draft key.
  _input->onChange.Clear();
  InitUI();
  const std::string line = Comments::DraftOf(PlayedMediaId()), draft = Drafts::Instance().Of(line);
  if (!draft.empty()) _input->SetValue(draft);
  _input->SetChange({this, [this, line] {  // the suggested text is no draft
                       Drafts::Instance().Keep(line, _input->Value() == _defaulttxt ? "" : _input->Value());
                     }});
}

// Expects empty _configs and _penCells, which OnOpen provides, because it appends to both.
void InputVideoReviewWindow::InitUI() {
  SCRIPTED(InputVideoReviewWindow, InitUI);
  auto& chat = ChatManager::Instance();
  _curusepenid = chat.PencilID();
  for (auto [id, row] : DataManager::Instance()._chatSettingDatas->GetUnits())
    if (row->type == kPen) _configs.push_back(row);
  // False sorts before true, so default pens come first, then owned ones, then the rest, each
  // group by id. A default pen 9, an owned pen 5 and an unowned pen 2 appear as 9, 5, 2.
  const auto place = [&](const Row& row) {
    return std::tuple(!row->def, !chat.checkChatItemHold(row->id), row->id);
  };
  Sort(_configs, [&](auto& a, auto& b) { return place(a) < place(b) ? -1 : 0; });
  for (auto& row : _configs) {
    auto cell = std::make_shared<PenCell>(PrefabManager::Instantiate(_elementprab.get(), _grid->node), row,
                                          OnIntChange{this, &InputVideoReviewWindow::onPenCellClick});
    cell->setLight(row->id == _curusepenid);
    _penCells.push_back(cell);
  }
  _grid->Reposition();
  _scrollview->ResetPosition();
  // Comes last, so the script finds the pens and the selection in place.
  setDefault();
}

void InputVideoReviewWindow::setDefault() { SCRIPTED(InputVideoReviewWindow, setDefault); }
// The arrow taps end in these two handlers, which have no C++ code of their own besides the script
// hook.
void InputVideoReviewWindow::onLeftClick() { SCRIPTED(InputVideoReviewWindow, onLeftClick); }
void InputVideoReviewWindow::onRightClick() { SCRIPTED(InputVideoReviewWindow, onRightClick); }

// Changes just the selection in this window; SendSetPenReq passes it on later. Tapping the
// selected pen again does nothing.
void InputVideoReviewWindow::onPenCellClick(int id) {
  SCRIPTED(InputVideoReviewWindow, onPenCellClick, id);
  if (std::exchange(_curusepenid, id) == id) return;
  for (auto& cell : _penCells) cell->setLight(cell->penid() == id);
}

void InputVideoReviewWindow::onSendClick() {
  SCRIPTED(InputVideoReviewWindow, onSendClick);
  const std::string words = ChatManager::Instance().ValidateText(_input->Value());
  // Trimming serves only this test for blank input. The words are sent with their outer spaces.
  if (Trim(words).empty()) return TopUI::Instance().ShowTip(kNothingWritten);
  // The vector is both question and answer: its one entry is overwritten by the window that knows
  // the song time. The answer is read right after the dispatch, so a listener has to give it
  // during the call. Without one, the time stays 0.
  const Args question{std::vector<float>{0}};  // answered by the window over the song
  ClientMsgDispatcher::Instance().Dispatch(MH_PersonVideo, MA_GetInfo, question);
  const bool isSent = Comments::Instance().Send(words, [&](auto& request) {
    request.time = question.Get<std::vector<float>>(0).at(0);
    // Uses this window's pen, as the chat doesn't know the new selection before OnClose.
    request.content = PenText::Write(_curusepenid, words);
    request.bauto = words == _defaulttxt;
    request.mediaid = PlayedMediaId();
    if (GameRecordManager::Instance().IsReplay())
      request.media_type = MuseumMgr::Instance().playRecordMediaType;
  });
  if (!isSent) return;  // keeps the text until reconnected
  Drafts::Instance().Keep(Comments::DraftOf(PlayedMediaId()), "");
  // Copied first, so that the call below doesn't depend on the window's fields after closing.
  const auto callback = _callback;
  UIManager::CloseWindow(Name(), true);
  if (callback) callback();
}

void InputVideoReviewWindow::onCloseClick() {
  SCRIPTED(InputVideoReviewWindow, onCloseClick);
  UIManager::CloseWindow(Name(), true);
}

void InputVideoReviewWindow::OnClose() {
  SCRIPTED(InputVideoReviewWindow, OnClose);
  UIWindow::OnClose();
  // Closing by the button and closing after a send both come through here, so neither needs to
  // save the pen itself.
  SendSetPenReq();
}

void InputVideoReviewWindow::SendSetPenReq() {
  SCRIPTED(InputVideoReviewWindow, SendSetPenReq);
  auto& chat = ChatManager::Instance();
  // An unchanged pen causes no request.
  if (_curusepenid != chat.PencilID()) chat.SetPencilID(_curusepenid);
}

void InputVideoReviewWindow::onBuyPenRes(const Bytes& _ms) {
  SCRIPTED(InputVideoReviewWindow, onBuyPenRes, _ms);
  auto answer = Message::Read<CS_PacketBuyPenRes>(_ms);
  auto row = ChatManager::GetChatSettingInfoByID(answer->itemcode);
  // The row is null for an item that the chat settings don't know, and purchases of other kinds
  // don't concern the pen list.
  if (!Helper::CheckServerErrorCode(answer->res) || !row || row->type != kPen) return;
  // Recorded before the cells are reset, so that they can already find the pen among the owned
  // ones.
  ChatGoods::RecordPurchase(*row);
  for (auto& cell : _penCells) cell->reset();
}

// Both recharge callbacks act only on true; a refusal is just logged.
void InputVideoReviewWindow::OnChargeM(bool _b) {
  SCRIPTED(InputVideoReviewWindow, OnChargeM, _b);
  LogInfo(Format("recharge:{0}", _b));
  if (_b) UIManager::OpenWindow("RechargeWindow", {1});
}

void InputVideoReviewWindow::OnChargeG(bool _b) {
  SCRIPTED(InputVideoReviewWindow, OnChargeG, _b);
  LogInfo(Format("recharge:{0}", _b));
  if (_b) Client::Send<CS_PacketBuyMoneyReq>();
}
