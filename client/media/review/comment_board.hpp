#pragma once
#include <random>

#include "client/protocol/records/media.hpp"
#include "engine/objects/node.hpp"
#include "engine/widgets/label.hpp"

// Comments that fly over a stage from right to left, each at the song time at which it was written. The board
// has a lane per `g_cellheight` of its height. Comments without a free lane in time are dropped, so a burst
// of thousands only fills the lanes.
class CommentBoard : public Object {
 public:
  using Comment = std::shared_ptr<Qm::MediaComment>;
  class CommentCell;
  using Cell = std::shared_ptr<CommentCell>;

  // Speeds in units per second; the two bounds' names are swapped.
  static inline int g_minmovespeed = 150, g_maxmovespeed = 100, g_cellheight = 32;
  static inline float g_gaptime = 0.2f;     // seconds between two comments of a lane
  static inline float g_ignoretime = 2.0f;  // seconds that a comment may be late

  CommentBoard() = default;
  CommentBoard(Widget* b, Node* lab);  // `lab` is copied for each comment in flight
  float time() const;                  // song time: seconds of sound since the board was made
  void update(float time);
  // Comments by author 0, the own player, go first and have a frame.
  void AddComment(std::vector<Comment> info);
  void AddComment(Comment info);
  Comment ShowComment(const std::string& content, int usersn);  // shows a comment at once
  void ReportSongTime(Args question) const;                     // answers MH_PersonVideo, MA_GetInfo
  int GetCommentNum();
  std::vector<Comment> GetAllComment();
  int commentsSortFun(Comment a, Comment b);

  void checkTimeTable();
  Cell TryCreateACommentBlock(int slot);
  Cell GetCommentCell();

  Ref<Widget> _board;
  Ref<Node> _prab;
  std::vector<Cell> _commentCells;
  std::vector<Comment> _mediaComments, _mediaCommentsGarbage;  // pending, in order; and past ones
  std::vector<Vector3> _beginposs;                             // by lane
  std::vector<float> _timeTables;                              // when each lane is free again
  std::vector<int> _timeTableIdxs;
  double _starttime = 0;

 private:
  std::minstd_rand _random{234};
};

// One comment in flight. Reused afterwards.
class CommentBoard::CommentCell : public Object {
 public:
  CommentCell() = default;
  explicit CommentCell(Node* lab);
  void setData(Comment info, Vector3 bpos, float movelen, int speed);
  void setUI();
  void update(float time);
  bool isfree() const { return !_anim; }
  int w() const { return _lab->Width(); }

  Ref<Node> _root, _bound;
  Ref<Label> _lab;
  Held<Qm::MediaComment> _info;
  Vector3 _beginpos{0}, _endpos{0};
  int _speed = 0;
  bool _anim = false;
};
