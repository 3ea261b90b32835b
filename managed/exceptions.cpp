// The library's texts that hosts know by their numbers.
#include "managed/exceptions.h"

#include <algorithm>
#include <iterator>

namespace Varkel::Folvane {

namespace {

struct Entry {
  int id;
  const char* text;
};

constexpr Entry string_table[] = {
    {5041, "Object %1 unknown"},
    {5047, "Call invalid within context"},
    {20747, "C&ut"},
    {20748, "&Copy"},
    {20749, "Pas&te"},
};

const char* FindText(int id) {
  const Entry* const entry = std::ranges::find(string_table, id, &Entry::id);
  return entry == std::end(string_table) ? "" : entry->text;
}

}  // namespace

IqvException::IqvException(int id) : std::runtime_error(FindText(id)) {}

}  // namespace Varkel::Folvane
