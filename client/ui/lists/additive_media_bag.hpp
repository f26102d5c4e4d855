#pragma once
#include <functional>
#include <numeric>
#include <vector>

#include "client/core/callbacks.hpp"
#include "engine/base/sort.hpp"

// A list that the server sends in pages. Reaching the end of the view calls SendMsg for the next page;
// NewPageReach takes the answer. At most one request is pending, and none after the last, empty page. Items
// that others add meanwhile push known ones to later pages: `id` removes the duplicates.
template <class T>
class AdditiveMediaBag {
 public:
  using Compare = std::function<int(const T&, const T&)>;
  using Id = std::function<std::int64_t(const T&)>;  // 0 if the server sent none
  explicit AdditiveMediaBag(OnIntChange sendmsg, Compare cmpfun = nullptr, Id id = nullptr)
      : sendmsg(std::move(sendmsg)), cmpfun(std::move(cmpfun)), id(std::move(id)) {}

  const std::vector<T>& data() const { return shown; }  // sorted if there is a `cmpfun`
  std::vector<T>& View() { return shown; }              // for callers that sort, or add local entries
  bool isrecvfinish() const { return finished; }
  int Awaited() const { return awaited; }  // requested page; 0: none

  void reset() {
    datas.clear();
    shown.clear();
    pages.clear();
    finished = false;
    whole = kAll;
    awaited = 0;
  }

  bool SendMsg() {  // true if a request was sent
    if (awaited) return false;
    if (const auto kept = std::exchange(whole, kAll); kept != kAll)
      pages.resize(kept);
    else if (!pages.empty() && pages.back() == 0)
      return false;
    pages.push_back(0);
    awaited = static_cast<int>(pages.size());
    sendmsg(awaited);
    return true;
  }

  void NewPageReach(const std::vector<T>& items, int page) {  // `page` counts from 1; ignores repeated pages
    const auto next = awaited ? awaited : std::ssize(pages) + 1;
    if (page < 1 || page > next) return;  // requested before a reset
    if (page == awaited) awaited = 0;
    const auto index = static_cast<std::size_t>(page - 1);
    if (pages.size() <= index) pages.resize(index + 1, 0);
    if (items.empty() && whole == kAll) finished = true;
    if (pages[index] > 0) return;
    if (id)  // drop the older copies, since an empty new page would end the list
      for (auto& item : items) Forget(item);
    const auto before = std::accumulate(pages.begin(), pages.begin() + page - 1, 0);
    pages[index] = static_cast<int>(items.size());
    datas.insert(datas.begin() + before, items.begin(), items.end());
    shown.insert(shown.begin() + std::min<std::ptrdiff_t>(before, std::ssize(shown)), items.begin(),
                 items.end());
    SortShown();
  }

  void AddDataToEnd(const T& item) {
    if (datas.empty())
      StartFirstPage();
    else
      ++pages[pages.size() > 1 && pages.back() == 0 ? pages.size() - 2 : pages.size() - 1];
    datas.push_back(item);
    shown.push_back(item);
    SortShown();
  }

  void AddDataToBegin(const T& item) {
    if (pages.empty() || awaited == 1) return;  // the first page will contain it
    if (datas.empty())
      StartFirstPage();
    else
      ++pages[0];
    datas.insert(datas.begin(), item);
    shown.insert(shown.begin(), item);
    SortShown();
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
    auto last = std::min(whole, pages.size() - 1);
    while (last > 0 && pages[last] == 0) --last;
    if (id && !finished) whole = last;
    const int known =
        std::accumulate(pages.begin(), pages.begin() + static_cast<std::ptrdiff_t>(last) + 1, 0);
    // Later items move up, as on the server.
    Erase(found, id ? datas.begin() + std::max(known - 1, 0) : found);
    if (pages.size() > 1 && pages[pages.size() - 2] == 0) pages.pop_back();
    return true;
  }

  void SetData(const std::vector<T>& items) {  // a complete list: requests no pages until reset
    reset();
    datas = shown = items;
    pages.push_back(static_cast<int>(items.size()));
    if (!items.empty()) pages.push_back(0);
  }

 private:
  using Item = typename std::vector<T>::iterator;
  void Erase(Item found, Item missing) {  // also updates the page sizes
    auto place = static_cast<int>(missing - datas.begin());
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
  }
  void Forget(const T& item) {
    auto known = std::ranges::find(datas, id(item), id);
    if (id(item) && known != datas.end()) Erase(known, known);
  }
  void StartFirstPage() {
    pages.resize(std::max<std::size_t>(pages.size(), 1));
    pages[0] = 1;
    pages.push_back(0);
  }
  void SortShown() {
    if (cmpfun) Sort(shown, cmpfun);
  }

  OnIntChange sendmsg;
  Compare cmpfun;
  Id id;
  std::vector<T> datas, shown;  // in page order; in display order
  std::vector<int> pages;       // items per page; a final 0 is an awaited or an empty page
  bool finished = false;
  int awaited = 0;  // requested page
  static constexpr std::size_t kAll = -1;
  std::size_t whole = kAll;  // pages still complete after a deletion; later ones are requested again
};
