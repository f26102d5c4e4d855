/*
 * Tests whether the search key of `wanted` occurs anywhere in that of `name`.
 */
#include "client/core/name_search.hpp"

#include "engine/base/look.hpp"

CLASS(NameSearch, Object);

bool NameSearch::Finds(std::string name, std::string wanted) {
  SCRIPTED_STATIC(NameSearch, Finds, name, wanted);
  return SearchKey(name).find(SearchKey(wanted)) != name.npos;
}
