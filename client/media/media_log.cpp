#include "client/media/media_log.hpp"

#include "client/model/chat/chat_text.hpp"
#include "engine/widgets/label.hpp"

using namespace Qm;

namespace {

constexpr int kAroundTheWords = 64;  // the row's name, edges and distance to the next

Label* LabelOf(Node* row, const char* name) { return row->Need(name)->Need<Label>(); }

}  // namespace

MediaLog::MediaLog(Node* view, std::uint64_t mediaId, MEDIA_RECORD_TYPE type)
    : mediaId(mediaId),
      type(type),
      bag([=](int page) {
        Client::Send<CS_PacketMediaRecordReq>([&](auto& request) {
          request.type = type;
          request.media_id = static_cast<std::int64_t>(mediaId);
          request.pageno = page;
        });
      }),
      original(view->Find("board/element")) {
  list.Init(view->Get<ScrollView>(), view->Need("board")->Need<Widget>(), original->Get<Widget>(),
            ChatUpdateHelper::GetInstance(view));
  list.setCellType(TableView::CellType::DiffHeight, {this, &MediaLog::RowHeight});
  list.enterbottomdownEvent = [this] { bag.SendMsg(); };
  Refresh(false);
}

void MediaLog::Take(const CS_PacketMediaRecordRes& answer) {
  if (answer.type != type || static_cast<std::uint64_t>(answer.media_id) != mediaId) return;
  bag.NewPageReach(answer.info, answer.pageno);
  if (!answer.info.empty()) Refresh(true);
}

void MediaLog::AddFirst(std::shared_ptr<MediaComment> record) {
  bag.AddDataToBegin(record);
  Refresh(false);
}

void MediaLog::Refresh(bool keepPosition) {
  const auto before = list.GetProgress();
  list.setData(static_cast<int>(bag.data().size()), {TableView::ElementBase::Action(this, &MediaLog::Fill)});
  if (keepPosition) list.SetProgress(before);
}

int MediaLog::RowHeight(int slot) {
  auto record = bag.data().at(static_cast<std::size_t>(slot));
  auto [known, isNew] = heights.try_emplace(record);
  if (isNew) {
    Label* words = LabelOf(original.get(), "contentLabel");
    words->SetText(ChatText::Line(record->content));
    known->second = static_cast<int>(words->PrintedSize().y) + kAroundTheWords;
  }
  return known->second;
}

void MediaLog::Fill(TableView::ElementBase* cell) {
  auto record = bag.data().at(static_cast<std::size_t>(cell->slot));
  Node* row = cell->root.get();
  LabelOf(row, "nameLabel")->SetText(ChatText::Nick(record->name));
  LabelOf(row, "timeLabel")->SetText(GetTimeText(record->date));
  LabelOf(row, "contentLabel")->SetText(ChatText::Line(record->content));
}

std::string MediaLog::GetTimeText(int seconds) {
  constexpr int kMinute = 60, kHour = 60 * kMinute, kDay = 24 * kHour, kMonth = 31 * kDay;
  constexpr int kMinutesAgo = 2258, kHoursAgo = 2257, kDaysAgo = 2312, kMonthsAgo = 2313;
  const auto age = static_cast<int>(std::clamp<std::int64_t>(Time::Utc() / 1000 - seconds, kMinute, INT_MAX));
  if (age <= kHour) return Format(Helper::GetLanguage(kMinutesAgo), age / kMinute);
  if (age <= kDay) return Format(Helper::GetLanguage(kHoursAgo), age / kHour);
  if (age <= kMonth) return Format(Helper::GetLanguage(kDaysAgo), age / kDay);
  return Format(Helper::GetLanguage(kMonthsAgo), age / kMonth);
}
