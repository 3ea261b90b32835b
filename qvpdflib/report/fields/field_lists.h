// Lists of fields and widgets, as files have them: they may be very long, and name one a thousand
// times.
#pragma once

#include <algorithm>
#include <vector>

#include "pdf/document/forms/acro_form.h"

// Each is asked about once, in order. One that can't be read is null.
template <class Question>
void qvKeepFields(qvPDFObjArray<qvPDFAcroFormField>& list, Question keeps) {
  std::vector<bool> staying;
  for (std::size_t i = 0; i < list.GetCount(); ++i)
    staying.push_back(keeps(list.Get(i)));
  const auto count = static_cast<std::size_t>(std::count(staying.begin(), staying.end(), true));
  if (count == staying.size()) return;
  CVariantArray kept;
  for (std::size_t i = 0; i < staying.size(); ++i) {
    if (staying[i]) kept.Add(list.GetValues()[i]);
  }
  list.SetValues(std::move(kept));
}

// Behind those of its rank and below. Lists are in the order of their ranks, and may be long.
inline std::size_t qvFindEndOfRank(const qvPDFObjArray<qvPDFAcroFormField>& list,
                                   const qvPDFAcroFormField& keys,
                                   std::uint32_t qvPDFAcroFormField::*rank) {
  std::size_t first = 0, last = list.GetCount();
  while (first < last) {
    const std::size_t middle = (first + last) / 2;
    const qvPDFAcroFormField* const one = list.Get(middle);
    one&& one->*rank <= keys.*rank ? first = middle + 1 : last = middle;
  }
  return first;
}
