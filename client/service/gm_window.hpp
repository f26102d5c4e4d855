#pragma once
// Customer service: the form for a question, the page with its answer, and the rating of that answer.
#include "client/core/native.hpp"
#include "client/model/service/gm_manager.hpp"
#include "client/ui/child_window.hpp"
#include "client/ui/ui_window.hpp"
#include "engine/base/held.hpp"
#include "engine/widgets/widgets.hpp"

class AskWindow : public ChildWindow {
 public:
  explicit AskWindow(Node* root);
  void LastQustionReply(bool b, MethodCallback1 callback);
  void OnClickPhotoItem(Node* go);
  void OnClickDeletePhoto(Node* go);
  void OnClickSubmit(Node* go);
  void UploadPhotoOrSubmitRecord();
  void OnRefresh() override;  // shows the sending state

  Ref<Label> labelInfo;
  Ref<InputField> inputInfo, inputName, inputTel;
  std::vector<Ref<Node>> photoItem;
  std::vector<std::string> photo;  // paths of the chosen files, until the question is accepted
  std::vector<std::string> urls;   // addresses of the files uploaded so far, in order
  bool lastQustionReply = false;   // true if a new question may be sent
  MethodCallback1 finishCallback;
  Ref<Component> host;

 private:
  void DrawPhotoSlots();
  void Picked(ExcuNativeInterface::Reply reply);
  void Uploaded(std::shared_ptr<GMDataBase> reply);
  void Accepted(std::shared_ptr<GMDataBase> reply);
  bool IsSending();
  Color captionColor;
  bool unsent = false;  // submitted, but not accepted yet
};

class AnswerWindow : public ChildWindow {
 public:
  class QuestionRecord : public Object {
   public:
    class RecordContent : public Object {  // a speech bubble
     public:
      explicit RecordContent(Node* copy);
      void SetContent(std::string str, bool self);
      Ref<Node> root;
      Ref<Image> icon;
      Ref<Label> content;
      Ref<Sprite> frame, sp;
      int deltaHeight = 0;
    };
    QuestionRecord(Node* question, Node* answer, Node* line);  // copies these templates
    void SetData(std::shared_ptr<GMQuestion> entry);
    Ref<Node> qustionObj, answerObj, lineObj;
    Held<RecordContent> myQuestion, gmAnswer;
    Ref<Label> endline;
  };

  explicit AnswerWindow(Node* root);
  void SetData(std::shared_ptr<GMGetUserRecords> list);
  void UpdateUI();

  Ref<Node> noQuestion, ansers, myQustionPfb, gmAnswerPfb, endLinePfb;
  Ref<ScrollView> scrollView;
  Ref<Table> table;
  Held<GMGetUserRecords> gmDatas;
  int updateIndex = 0;
  Ref<Component> host;
  int pingJiaID = 0;  // id of the reply to be rated
  std::vector<std::shared_ptr<QuestionRecord>> records;

 private:
  void Show(std::shared_ptr<GMQuestion> question);
  void OnHistory(std::shared_ptr<GMDataBase> reply);
};

class ReplyQualityWindow : public ChildWindow {
 public:
  static constexpr int kBestStar = 2;
  explicit ReplyQualityWindow(Node* root);
  void SetReplyId(int id, MethodCallback1 callBack);
  void OnBtnStar(Node* go);
  void OnBtnOK(Node* go);
  void OnRefresh() override;  // says when a rating has failed

  std::vector<Ref<Node>> stars;
  int star = kBestStar, replyId = 0;
  MethodCallback1 finishCallback;
  Ref<Component> host;

 private:
  void DrawStars();
  void OnBtnClose(Node* go);
  void Finish();
  bool tried = false;
};

class GMWindow : public UIWindow {
 public:
  void OnInit() override;
  void OnOpen(Args pars) override;
  bool OnUpdate(float seconds) override;
  void UpdateToggle();
  void UpdateGMData();
  void OnAskCallBack();
  void OnBtnAsk(Node* go);
  void OnBtnAnswer(Node* go);
  void OnBtnClose(Node* go);

  bool isAsk = true;
  Ref<Node> askTag, answerTag, anserRedDot;
  Held<AskWindow> askWindow;
  Held<AnswerWindow> answerWin;
  Held<ReplyQualityWindow> replyQuality;
  Held<GMGetUserRecords> gmDatas;
  Ref<Component> host;

 private:
  void OnRecords(std::shared_ptr<GMDataBase> reply);
  void OnHistory(std::shared_ptr<GMDataBase> reply);
  void AskForRatingThen(MethodCallback1 then);  // asks for a rating first
  Held<GMQuestion> Newest() const;
  float sinceLook = 0;  // seconds since the last request
};
