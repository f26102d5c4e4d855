#pragma once
#include <functional>
#include <numeric>
#include <vector>

#include "client/core/callbacks.hpp"
#include "engine/base/sort.hpp"

// A list that the server hands out page by page. A list view's bottom asks for the next page with SendMsg;
// the answer comes back through NewPageReach. At most one request is under way, and none after the server's
// last, empty page.
template <class T>
class AdditiveMediaBag {
 public:
  using Compare = std::function<int(const T&, const T&)>;
  explicit AdditiveMediaBag(OnIntChange sendmsg, Compare cmpfun = nullptr)
      : sendmsg(std::move(sendmsg)), cmpfun(std::move(cmpfun)) {}

  const std::vector<T>& data() const { return shown; }  // sorted when there is a comparison
  std::vector<T>& View() { return shown; }  // for who sorts it himself, or adds what the server does not know
  bool isrecvfinish() const { return finished; }

  void reset() {
    datas.clear();
    shown.clear();
    pages.clear();
    finished = false;
  }

  bool SendMsg() {  // was a page asked for?
    if (!pages.empty() && pages.back() == 0) return false;
    pages.push_back(0);
    sendmsg(static_cast<int>(pages.size()));
    return true;
  }

  void NewPageReach(const std::vector<T>& items, int page) {  // counted from 1, in any order, each once
    if (page < 1) return;
    const auto index = static_cast<std::size_t>(page - 1);
    if (pages.size() <= index) pages.resize(index + 1, 0);
    if (items.empty()) finished = true;
    if (pages[index] > 0) return;
    const auto before = std::accumulate(pages.begin(), pages.begin() + page - 1, 0);
    pages[index] = static_cast<int>(items.size());
    datas.insert(datas.begin() + before, items.begin(), items.end());
    shown.insert(shown.begin() + std::min<std::ptrdiff_t>(before, std::ssize(shown)), items.begin(),
                 items.end());
    Arrange();
  }

  void AddDataToEnd(const T& item) {
    if (datas.empty())
      BeginWithOne();
    else
      ++pages[pages.size() > 1 && pages.back() == 0 ? pages.size() - 2 : pages.size() - 1];
    datas.push_back(item);
    shown.push_back(item);
    Arrange();
  }

  void AddDataToBegin(const T& item) {
    if (datas.empty())
      BeginWithOne();
    else
      ++pages[0];
    datas.insert(datas.begin(), item);
    shown.insert(shown.begin(), item);
    Arrange();
  }

  // Removes the first item for which condition(probe, item) holds.
  bool DelDataByCondition(const T& probe, const std::function<bool(const T&, const T&)>& condition) {
    auto matches = [&](const T& item) { return condition(probe, item); };
    auto found = std::find_if(datas.begin(), datas.end(), matches);
    if (found == datas.end()) {
      auto extra = std::find_if(shown.begin(), shown.end(), matches);
      if (extra != shown.end()) shown.erase(extra);
      return false;
    }
    auto place = static_cast<int>(found - datas.begin());
    auto same = std::find(shown.begin(), shown.end(), *found);
    if (same != shown.end()) shown.erase(same);
    datas.erase(found);
    for (int& count : pages) {
      if (place < count) {
        --count;
        break;
      }
      place -= count;
    }
    if (pages.size() > 1 && pages[pages.size() - 2] == 0) pages.pop_back();
    return true;
  }

  void SetData(const std::vector<T>& items) {  // a whole list; no page is asked for until reset
    reset();
    datas = shown = items;
    pages.push_back(static_cast<int>(items.size()));
    if (!items.empty()) pages.push_back(0);
  }

 private:
  void BeginWithOne() {
    pages.resize(std::max<std::size_t>(pages.size(), 1));
    pages[0] = 1;
    pages.push_back(0);
  }
  void Arrange() {
    if (cmpfun) Sort(shown, cmpfun);
  }

  OnIntChange sendmsg;
  Compare cmpfun;
  std::vector<T> datas, shown;  // in page order; as lists show them
  std::vector<int> pages;       // items of each page; a closing 0 is one that is awaited or came empty
  bool finished = false;
};
