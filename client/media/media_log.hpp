#pragma once
#include "client/protocol/messages/media.hpp"
#include "client/ui/lists/additive_media_bag.hpp"
#include "client/ui/lists/table_view.hpp"

// What players have said about one upload, as a list that asks for its next page at its end. The newest is
// first. `view` has the children "board" and "board/element", and that has "nameLabel", "timeLabel" and
// "contentLabel".
class MediaLog : public Object {
 public:
  MediaLog(Node* view, std::uint64_t mediaId, Qm::MEDIA_RECORD_TYPE type);
  void Take(const Qm::CS_PacketMediaRecordRes& answer);  // one for another list changes nothing
  void AddFirst(std::shared_ptr<Qm::MediaComment> record);
  bool IsEmpty() const { return bag.data().empty(); }

  static std::string GetTimeText(int seconds);  // how long ago that was, since 1970

 private:
  void Refresh(bool keepPosition);
  void Fill(TableView::ElementBase* cell);
  int RowHeight(int slot);

  const std::uint64_t mediaId;
  const Qm::MEDIA_RECORD_TYPE type;
  AdditiveMediaBag<std::shared_ptr<Qm::MediaComment>> bag;
  std::map<std::shared_ptr<Qm::MediaComment>, int> heights;
  Ref<Node> original;
  TableView::ScrollList list;
};
