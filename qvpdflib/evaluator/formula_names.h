// The names by which a formula reads objects, for when these get others: where documents are
// joined, an object is copied, or a table gets another row.
#pragma once

#include <functional>
#include <string>
#include <string_view>

// Answers the new name for one like  amount  or  table.Cells[1,2]  or  Pages[2].
using qvNameChange = std::function<std::u16string(std::u16string_view name)>;

// The formula is without its "=". All else in it stays as it is written.
std::u16string qvChangeNames(std::u16string_view formula, const qvNameChange& change);
