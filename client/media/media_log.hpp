#pragma once
#include "client/protocol/messages/media.hpp"
#include "client/ui/lists/additive_media_bag.hpp"
#include "client/ui/lists/list_window.hpp"
#include "client/ui/lists/table_view.hpp"
#include "engine/base/held.hpp"

class Label;
class Widget;

// Base of windows that list the comments on an upload, newest first. A list requests its next page when
// scrolled to its end.
class MediaLogWindow : public ListWindow {
 public:
  using Record = std::shared_ptr<Qm::MediaComment>;
  // The scripts know the first four as parts of CommentAndPraiseLogWindow.
  class PraiseRecord;
  class HotRecord;
  class ReViewRecord;
  class CalcHeight;
  class Log;

  static std::string GetTimeText(int seconds);  // text for the age of a time since 1970

  void OnClose() override;

  void RequestReViewLog(int page);
  void reViewScrollToEnd();
  void setreViewScrollView(bool save);  // save: keeps position
  int GetreViewCellHeight(int slot);
  std::string getreViewContent(Record info);
  void updatereViewCell(int slot, PraiseRecord* cell);
  void reViewCellDelClick(int slot);

  std::uint64_t mediaId = 0;
  Held<Log> reViewScrollView;  // none while the window is closed

 protected:
  void CreateCommentList();                                              // a list in "Mask/Board/pinglun"
  void AskAgain();                                                       // requests missing pages
  virtual std::vector<Log*> Logs() { return {reViewScrollView.get()}; }  // lists that exist now
  virtual bool HasPenPerComment() { return false; }                      // comments contain their pen's id
  virtual bool MayDelete() { return false; }
};

// One row, as high as its text.
class MediaLogWindow::PraiseRecord : public TableView::ElementBase {
 public:
  using Fill = Callback<void(int, PraiseRecord*)>;  // first list parameter
  void setObject(Node* _o) override;
  void reset() override;
  void update() override;
  void Show(const Qm::MediaComment& record, const std::string& words);

  Ref<Label> _name, _content, _time;
  std::vector<Ref<Widget>> _all;
};

class MediaLogWindow::HotRecord : public PraiseRecord {};

// A comment's row. The second list parameter deletes it.
class MediaLogWindow::ReViewRecord : public PraiseRecord {
 public:
  void setObject(Node* _o) override;
  void delClick();

  Ref<Node> _del;
};

// Measures a row's height for a text, with the hidden template, anchored to its label.
class MediaLogWindow::CalcHeight : public Object {
 public:
  explicit CalcHeight(Widget* root);
  int getHeight(std::string txt);

 private:
  Ref<Widget> _root;
  Ref<Label> _content;
};

// One list: its pages, and the heights of its rows, each measured once.
class MediaLogWindow::Log : public TableView::ScrollList {
 public:
  struct Steps {  // callbacks
    OnIntChange request;
    MethodCallback1 atEnd;
    RowHeightCallback height;
  };
  Log(MediaLogWindow* window, const std::string& panel, Qm::MEDIA_RECORD_TYPE type, Steps steps);
  const Record& At(int slot) const { return pages.data().at(static_cast<std::size_t>(slot)); }
  void Request(int page);
  void AskAgain();                                          // requests the missing page
  bool AddPage(const Qm::CS_PacketMediaRecordRes& answer);  // false if `answer` is for another list
  void Show(Args cells, bool keepPosition);
  int HeightOf(int slot, const std::function<std::string(Record)>& words);

  AdditiveMediaBag<Record> pages;

 private:
  const std::uint64_t mediaId;
  const Qm::MEDIA_RECORD_TYPE type;
  Ref<Node> empty;
  bool isKnown = false;
  Held<CalcHeight> measure;
  std::map<Record, int> heights;
};

template <class Row>
class TypedMediaLog : public MediaLogWindow::Log {
 public:
  using Log::Log;

 private:
  std::shared_ptr<TableView::ElementBase> NewElement() override { return std::make_shared<Row>(); }
};
