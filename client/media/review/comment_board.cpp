/*
 * Moves comments from a sorted queue into free lanes and lets them fly across the board. Each
 * update first moves the cells, then looks for lanes whose waiting time is over and gives each of
 * them the next comment that is due. Comments taken from the queue, whether shown or too late, end
 * up in the garbage list, so counting and listing still include them. Queue, lanes and arrival
 * times share one clock, the song time, which starts with the board.
 */
#include "client/media/review/comment_board.hpp"

#include "client/core/prefab_manager.hpp"
#include "client/model/chat/chat_manager.hpp"
#include "client/model/chat/pen_text.hpp"
#include "engine/base/sort.hpp"
#include "engine/sound/sound.hpp"

RECORD(CommentBoard);
CONSTRUCTOR(CommentBoard, Widget*, Node*);
FIELDS(CommentBoard, g_minmovespeed, g_maxmovespeed, g_cellheight, g_gaptime, g_ignoretime, _board, _prab,
       _commentCells, _mediaComments, _mediaCommentsGarbage, _beginposs, _timeTables, _timeTableIdxs,
       _starttime);
METHODS(CommentBoard, time);
RECORD(CommentBoard::CommentCell);
KNOWN_AS(CommentBoard::CommentCell, "CommentBoard.CommentCell");
CONSTRUCTOR(CommentBoard::CommentCell, Node*);
FIELDS(CommentBoard::CommentCell, _root, _bound, _lab, _info, _beginpos, _endpos, _speed, _anim);
METHODS(CommentBoard::CommentCell, isfree, w);
MAY_BE_NONE(CommentBoard, TryCreateACommentBlock, 0);

namespace {

// Returns 0 for a time that is not a number, which would break the sorting.
float TimeOf(const Qm::MediaComment& comment) { return std::isfinite(comment.time) ? comment.time : 0; }

}  // namespace

CommentBoard::CommentBoard(Widget* b, Node* lab) : _board(b), _prab(lab), _starttime(Sound::Clock()) {
  // Lanes start at the right edge, one cell height apart. A board 96 high has three, at y = -48,
  // -16 and 16.
  for (int lane = 0; lane < b->Height() / g_cellheight; ++lane)
    _beginposs.emplace_back(b->Width() / 2, lane * g_cellheight - b->Height() / 2, 0);
  // The times start at 0, so the lanes are free as soon as the song time is above 0.
  _timeTables.resize(_beginposs.size());
}

// Subtracts in double and narrows afterwards, which keeps the precision when the sound clock has
// run for long.
float CommentBoard::time() const { return static_cast<float>(Sound::Clock() - _starttime); }

void CommentBoard::AddComment(std::vector<Comment> info) {
  SCRIPTED(CommentBoard, AddComment, info);
  // The sorting dereferences its elements, so nulls have to go first.
  std::erase(info, nullptr);
  auto all = _mediaComments;
  all.insert(all.end(), info.begin(), info.end());
  Sort(all, [this](auto& a, auto& b) { return commentsSortFun(a, b); });
  _mediaComments = all;
}

void CommentBoard::AddComment(Comment info) {
  SCRIPTED(CommentBoard, AddComment, info);
  AddComment(std::vector{info});
}

// Stamped with the current song time, the comment is due at the next update, provided that a lane
// is free. It is returned so that the caller can keep the same object, for example in a recording.
CommentBoard::Comment CommentBoard::ShowComment(const std::string& content, int usersn) {
  auto comment = std::make_shared<Qm::MediaComment>();
  comment->content = content;
  comment->usersn = usersn;
  comment->time = time();
  AddComment(comment);
  return comment;
}

// Writes into the asker's own vector. The type and size are checked first, so a question of
// another form stays unanswered.
void CommentBoard::ReportSongTime(Args question) const {
  if (question.size() == 1 && question[0].Is<std::vector<float>>() &&
      question.Get<std::vector<float>>(0).size() == 1)
    reflect::SetEntry(question[0], 0, time());
}

int CommentBoard::commentsSortFun(Comment a, Comment b) {
  SCRIPTED(CommentBoard, commentsSortFun, a, b);
  if ((a->usersn == 0) != (b->usersn == 0)) return a->usersn == 0 ? -1 : 1;
  return TimeOf(*a) < TimeOf(*b) ? -1 : TimeOf(*a) > TimeOf(*b);
}

// Past comments count as well, so the number doesn't fall while the board plays.
int CommentBoard::GetCommentNum() {
  SCRIPTED(CommentBoard, GetCommentNum);
  return static_cast<int>(_mediaComments.size() + _mediaCommentsGarbage.size());
}

std::vector<CommentBoard::Comment> CommentBoard::GetAllComment() {
  SCRIPTED(CommentBoard, GetAllComment);
  auto all = _mediaCommentsGarbage;
  all.insert(all.end(), _mediaComments.begin(), _mediaComments.end());
  Sort(all, [this](auto& a, auto& b) { return commentsSortFun(a, b); });
  return all;
}

void CommentBoard::update(float time) {
  SCRIPTED(CommentBoard, update, time);
  // Cells move before the lanes are checked, so one that arrives now can be reused in the same
  // update.
  for (std::size_t i = 0; i < _commentCells.size(); ++i) _commentCells[i]->update(time);
  checkTimeTable();
}

void CommentBoard::checkTimeTable() {
  SCRIPTED(CommentBoard, checkTimeTable);
  _timeTableIdxs.clear();
  const float now = time();
  for (int lane = 0; lane < std::ssize(_timeTables); ++lane)
    if (_timeTables[lane] < now) _timeTableIdxs.push_back(lane);
  // Draws the free lanes in random order, so that a few comments don't fill the board from one
  // side. Removing the drawn lane ends the loop even if no comment is due.
  while (!_timeTableIdxs.empty()) {
    std::uniform_int_distribution<std::size_t> any(0, _timeTableIdxs.size() - 1);
    const auto drawn = _timeTableIdxs.begin() + static_cast<std::ptrdiff_t>(any(_random));
    const int lane = *drawn;
    _timeTableIdxs.erase(drawn);
    TryCreateACommentBlock(lane);
  }
}

// Returns null if no comment is due; the lane then stays free and is tried again at the next
// update.
CommentBoard::Cell CommentBoard::TryCreateACommentBlock(int slot) {
  SCRIPTED(CommentBoard, TryCreateACommentBlock, slot);
  const float now = time();
  Comment next;
  auto at = _mediaComments.begin();
  // Skips comments that are too late and stops behind the first usable one. With 2 seconds of
  // tolerance, a comment for second 10 is still shown at 11.9, but dropped at 12.
  while (!next && at != _mediaComments.end() && TimeOf(**at) <= now) {
    if (now < TimeOf(**at) + g_ignoretime) next = *at;
    ++at;
  }
  _mediaCommentsGarbage.insert(_mediaCommentsGarbage.end(), _mediaComments.begin(), at);
  _mediaComments.erase(_mediaComments.begin(), at);
  if (!next) return nullptr;

  Cell cell = GetCommentCell();
  const int speed = std::uniform_int_distribution(g_maxmovespeed, g_minmovespeed - 1)(_random);
  cell->setData(next, _beginposs.at(slot), static_cast<float>(_board->Width()), speed);
  // Blocks the lane until the text has moved by its own width, plus the gap. A text 200 wide at
  // speed 100 blocks it for 2 + 0.2 seconds.
  _timeTables.at(slot) = now + static_cast<float>(cell->w()) / static_cast<float>(speed) + g_gaptime;
  return cell;
}

// Reuses a cell that has arrived and makes a new one only if all are in flight, so the pool grows
// no larger than the most comments flying at once.
CommentBoard::Cell CommentBoard::GetCommentCell() {
  SCRIPTED(CommentBoard, GetCommentCell);
  const auto free = std::ranges::find_if(_commentCells, &CommentCell::isfree);
  if (free != _commentCells.end()) return *free;
  return _commentCells.emplace_back(
      std::make_shared<CommentCell>(PrefabManager::Instantiate(_prab.get(), _board->node)));
}

CommentBoard::CommentCell::CommentCell(Node* lab)
    : _root(lab), _bound(lab->Need("bound")), _lab(lab->Need<Label>()) {
  lab->SetActive(true);
}

void CommentBoard::CommentCell::setData(Comment info, Vector3 bpos, float movelen, int speed) {
  SCRIPTED(CommentCell, setData, info, bpos, movelen, speed);
  constexpr float kBeyond = 30;
  _info = info;
  // The text must be set before w() is read below, as the distance depends on the new text's
  // width.
  setUI();
  _beginpos = _endpos = bpos;
  // On a board 800 wide, a text of 200 travels 800 + 200 + 30 = 1030, from x = 400 to -630.
  _endpos.x -= movelen + static_cast<float>(w()) + kBeyond;
  _speed = speed;
  _root->SetLocalPosition(bpos);
  _anim = true;
}

void CommentBoard::CommentCell::setUI() {
  SCRIPTED(CommentCell, setUI);
  const auto [pen, words] = PenText::Read(_info->content);
  // Enforces the input limit: a longer text from a modified client would block its lane.
  const std::string shown =
      ChatManager::Shortened(words, _lab.get(), Helper::GetGlobalConfig("CHAT_MAX_NUM"));
  // The colour is the second argument but comes first in the text, as the opening tag; "[-]" ends
  // it.
  _lab->SetText(Format("[{1}]{0}[-]", shown, ChatManager::TextColorOf(pen)));
  _bound->SetActive(_info->usersn == 0 && !shown.empty());
}

void CommentBoard::CommentCell::update(float time) {
  SCRIPTED(CommentCell, update, time);
  if (!_anim) return;
  Vector3 place = _root->LocalPosition();
  place.x -= static_cast<float>(_speed) * time;
  _root->SetLocalPosition(place);
  // Passing the end frees the cell. It stays in the pool until GetCommentCell hands it out again.
  _anim = place.x >= _endpos.x;
}
