/*
 * Builds a window's list of comments, loaded page by page and shown in rows whose height depends
 * on their text. Reaching the end of the list leads through `pages` to RequestReViewLog and
 * Log::Request; an answer enters through AddPage, and Show then refills the table. A row's height
 * is measured from the same text that the row will show, and is stored per record. Rows get two
 * callbacks from the window, one that fills them and one for the delete button.
 */
#include "client/media/media_log.hpp"

#include "client/core/spans.hpp"
#include "client/core/texts.hpp"
#include "client/model/chat/chat_manager.hpp"
#include "client/model/chat/chat_text.hpp"
#include "client/model/chat/pen_text.hpp"
#include "client/ui/ask_while_open.hpp"
#include "engine/base/release_later.hpp"
#include "engine/widgets/list_rows.hpp"
#include "engine/widgets/widgets.hpp"

using namespace Qm;

CLASS(MediaLogWindow, ListWindow);
FIELDS(MediaLogWindow, mediaId, reViewScrollView);
CLASS(MediaLogWindow::PraiseRecord, TableView::ElementBase);
KNOWN_AS(MediaLogWindow::PraiseRecord, "CommentAndPraiseLogWindow.PraiseRecord");
FIELDS(MediaLogWindow::PraiseRecord, _name, _content, _time, _all);
CLASS(MediaLogWindow::HotRecord, MediaLogWindow::PraiseRecord);
KNOWN_AS(MediaLogWindow::HotRecord, "CommentAndPraiseLogWindow.HotRecord");
CLASS(MediaLogWindow::ReViewRecord, MediaLogWindow::PraiseRecord);
KNOWN_AS(MediaLogWindow::ReViewRecord, "CommentAndPraiseLogWindow.ReViewRecord");
FIELDS(MediaLogWindow::ReViewRecord, _del);
RECORD(MediaLogWindow::CalcHeight);
KNOWN_AS(MediaLogWindow::CalcHeight, "CommentAndPraiseLogWindow.CalcHeight");
CONSTRUCTOR(MediaLogWindow::CalcHeight, Widget*);

namespace {

// Accesses a widget's anchor offsets.
struct Sides : Widget {
  // Naming the member through Sides works even if it is protected in Widget, and the resulting
  // pointer fits any Widget, not just a Sides.
  static float Above(const Widget& widget) { return OffsetOf(widget.*(&Sides::top)); }
  // Turns the sign round, so that an edge placed below its anchor by an offset of -6 counts as 6.
  static float Below(const Widget& widget) { return -OffsetOf(widget.*(&Sides::bottom)); }

 private:
  static float OffsetOf(const Anchor& side) { return side.set ? side.offset : 0; }
};

// Returns `name` as an invisible spacer.
std::string InvisibleSpacer(const std::string& name) { return Format("[00]{0}[-a]", name); }

}  // namespace

std::string MediaLogWindow::GetTimeText(int seconds) {
  SCRIPTED_STATIC(MediaLogWindow, GetTimeText, seconds);
  using namespace Spans;
  constexpr int kMonth = 31 * kDay;
  constexpr int kDaysAgo = 2312, kMonthsAgo = 2313;
  // The subtraction is done in 64 bits so that it can't overflow. A time in the future or less
  // than a minute ago counts as one minute, so the text never says 0.
  const auto age = static_cast<int>(
      std::clamp<std::int64_t>(std::int64_t{Client::Instance().ServerTime()} - seconds, kMinute, INT_MAX));
  // `<=` keeps a full unit in the smaller one: exactly one hour is 60 minutes, 31 days are 31
  // days, and 32 days are 32 / 31 = 1 month.
  if (age <= kHour) return Format(Helper::GetLanguage(Texts::kMinutesAgo), age / kMinute);
  if (age <= kDay) return Format(Helper::GetLanguage(Texts::kHoursAgo), age / kHour);
  if (age <= kMonth) return Format(Helper::GetLanguage(kDaysAgo), age / kDay);
  return Format(Helper::GetLanguage(kMonthsAgo), age / kMonth);
}

void MediaLogWindow::OnClose() {
  SCRIPTED(MediaLogWindow, OnClose);
  ReleaseLater(reViewScrollView);
  ListWindow::OnClose();
}

// The comments

void MediaLogWindow::CreateCommentList() {
  // Log copies `mediaId`, so it has to be set before this runs; a later change would not reach the
  // list.
  reViewScrollView = std::make_shared<TypedMediaLog<ReViewRecord>>(
      this, "Mask/Board/pinglun", MEDIA_RECORD_TYPE::MEDIA_RECORD_COMMENT,
      Log::Steps{{this, &MediaLogWindow::RequestReViewLog},
                 {this, &MediaLogWindow::reViewScrollToEnd},
                 {this, &MediaLogWindow::GetreViewCellHeight}});
  setreViewScrollView(true);
  AskWhileOpen::Again(Root, {this, &MediaLogWindow::AskAgain});
}

void MediaLogWindow::AskAgain() {
  for (auto* log : Logs()) log->AskAgain();
}

void MediaLogWindow::RequestReViewLog(int page) {
  SCRIPTED(MediaLogWindow, RequestReViewLog, page);
  reViewScrollView->Request(page);
}

void MediaLogWindow::reViewScrollToEnd() {
  SCRIPTED(MediaLogWindow, reViewScrollToEnd);
  reViewScrollView->pages.SendMsg();
}

void MediaLogWindow::setreViewScrollView(bool save) {
  SCRIPTED(MediaLogWindow, setreViewScrollView, save);
  // Rows read these by position: PraiseRecord::update takes the first, ReViewRecord::delClick the
  // second.
  reViewScrollView->Show({PraiseRecord::Fill(this, &MediaLogWindow::updatereViewCell),
                          OnIntChange(this, &MediaLogWindow::reViewCellDelClick)},
                         save);
}

int MediaLogWindow::GetreViewCellHeight(int slot) {
  SCRIPTED(MediaLogWindow, GetreViewCellHeight, slot);
  return reViewScrollView->HeightOf(slot, [this](Record info) { return getreViewContent(info); });
}

// Builds the text both for showing and for measuring, so the two agree. The unseen name leaves the
// first line to the separate name and time labels. For "Ann" and "Hi" with a pen, the result is
// the spacer for Ann, a line break, then [colour]Hi[-].
std::string MediaLogWindow::getreViewContent(Record info) {
  SCRIPTED(MediaLogWindow, getreViewContent, info);
  const std::string name = InvisibleSpacer(ChatText::Nick(info->name));
  if (!HasPenPerComment()) return Format("{0} \n{1}", name, ChatText::Line(info->content));
  const auto [pen, words] = PenText::Read(info->content);
  return Format("{0} \n[{2}]{1}[-]", name, words, ChatManager::TextColorOf(pen));
}

void MediaLogWindow::updatereViewCell(int slot, PraiseRecord* cell) {
  SCRIPTED(MediaLogWindow, updatereViewCell, slot, cell);
  auto& record = reViewScrollView->At(slot);
  ListRows::Name(cell->root.get(), std::to_string(record->id));
  cell->Show(*record, getreViewContent(record));
  if (auto* row = dynamic_cast<ReViewRecord*>(cell)) row->_del->SetActive(MayDelete());
}

void MediaLogWindow::reViewCellDelClick(int slot) {
  SCRIPTED(MediaLogWindow, reViewCellDelClick, slot);
  Client::Send<CS_PacketMediaRecordDelReq>(
      [&](auto& request) { request.id = reViewScrollView->At(slot)->id; });
}

// Rows

void MediaLogWindow::PraiseRecord::setObject(Node* _o) {
  SCRIPTED(PraiseRecord, setObject, _o);
  ElementBase::setObject(_o);
  _name = _o->Need("nameLabel")->Need<Label>();
  _content = _o->Need("contentLabel")->Need<Label>();
  _time = _o->Need("timeLabel")->Need<Label>();
  const auto parts = _o->AllInChildren<Widget>();
  _all.assign(parts.begin(), parts.end());
  reset();
}

void MediaLogWindow::PraiseRecord::reset() {
  SCRIPTED(PraiseRecord, reset);
  for (auto& part : _all) part->AnchorNow();
}

void MediaLogWindow::PraiseRecord::update() {
  SCRIPTED(PraiseRecord, update);
  extParam.Get<Fill>(0)(slot, this);
}

void MediaLogWindow::PraiseRecord::Show(const MediaComment& record, const std::string& words) {
  const std::string name = ChatText::Nick(record.name);
  _name->SetText(name);
  _content->SetText(words);
  // The same name, unseen, pushes the time to where the visible name in the other label ends.
  _time->SetText(InvisibleSpacer(name) + Format("（{0}）", GetTimeText(record.date)));
  reset();
}

void MediaLogWindow::ReViewRecord::setObject(Node* _o) {
  SCRIPTED(ReViewRecord, setObject, _o);
  PraiseRecord::setObject(_o);
  _del = _o->Need("right/delButton");
  _del->Need<Button>()->onClick.Set({this, &ReViewRecord::delClick});
}

void MediaLogWindow::ReViewRecord::delClick() {
  SCRIPTED(ReViewRecord, delClick);
  ListRows::Rest(&*root);
  extParam.Get<OnIntChange>(1)(slot);
}

MediaLogWindow::CalcHeight::CalcHeight(Widget* root)
    : _root(root), _content(root->node->Need("contentLabel")->Need<Label>()) {}

// Writes into the element's own label to measure it, so the text there changes. A label 40 high
// with offsets 10 and -6 gives 40 + 10 + 6 = 56; a fraction in the sum of the offsets is cut off.
int MediaLogWindow::CalcHeight::getHeight(std::string txt) {
  SCRIPTED(CalcHeight, getHeight, txt);
  _content->SetText(txt);
  return _content->Height() + static_cast<int>(Sides::Above(*_root) + Sides::Below(*_root));
}

// A list of reactions

MediaLogWindow::Log::Log(MediaLogWindow* window, const std::string& panel, MEDIA_RECORD_TYPE type,
                         Steps steps)
    : pages(steps.request, nullptr, [](const Record& record) { return record->id; }),
      mediaId(window->mediaId),
      type(type),
      empty(window->GetChild(panel + "/Empty")) {
  // Repeats the last part of the path: "Mask/Board/pinglun" gives "Mask/Board/pinglun/pinglun". A
  // `panel` without a slash would make substr throw.
  const std::string view = panel + panel.substr(panel.rfind('/'));
  const auto element = window->GetChildComponent<Widget>(view + "/board/element");
  InitOn(element->node, window);
  setCellType(TableView::CellType::DiffHeight, steps.height);
  KnowEntriesBy({this, [this](int slot) { return At(slot)->id; }});
  setProgressBar(window->GetChildComponent<ProgressBar>(panel + "/Scroll Bar"));
  measure = std::make_shared<CalcHeight>(element);
  enterbottomdownEvent = steps.atEnd;
}

void MediaLogWindow::Log::Request(int page) {
  Client::Send<CS_PacketMediaRecordReq>([&](auto& request) {
    request.type = type;
    request.media_id = static_cast<std::int64_t>(mediaId);
    request.pageno = page;
  });
}

void MediaLogWindow::Log::AskAgain() {
  // Page 0 means that no answer is awaited.
  if (pages.Awaited()) Request(pages.Awaited());
}

bool MediaLogWindow::Log::AddPage(const CS_PacketMediaRecordRes& answer) {
  // The id is turned back to unsigned, which undoes the cast in Request for ids beyond the signed
  // range. Answers for another medium or kind of reaction change nothing.
  if (answer.type != type || static_cast<std::uint64_t>(answer.media_id) != mediaId) return false;
  pages.NewPageReach(answer.info, answer.pageno);
  isKnown = true;
  return true;
}

void MediaLogWindow::Log::Show(Args cells, bool keepPosition) {
  // The notice stays hidden until isKnown is set by a first page, as an empty list before that
  // just means waiting.
  empty->SetActive(isKnown && pages.data().empty());
  Refill(static_cast<int>(pages.data().size()), std::move(cells), keepPosition);
}

int MediaLogWindow::Log::HeightOf(int slot, const std::function<std::string(Record)>& words) {
  // The record is the key, not the slot, so heights stay right when rows move. A record whose text
  // changes keeps its old height.
  auto [known, isNew] = heights.try_emplace(At(slot));
  if (isNew) known->second = measure->getHeight(words(At(slot)));
  return known->second;
}
