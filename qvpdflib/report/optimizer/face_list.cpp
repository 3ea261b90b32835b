/*
 * Gathers the fonts of several texts in one list, numbered from 1, so that a text joined from them
 * can name each font by its number. Add takes in the fonts of a text and renumbers its formats;
 * MakeFont then picks the usual font of a text with such numbers.
 */
#include "report/optimizer/face_list.h"

#include <algorithm>
#include <cmath>
#include <map>

#include "fonts/appearance_fonts.h"

std::size_t qvFaceList::Add(const qvPDFFont& face, float stretch) {
  constexpr float unseen = 5e-4f;
  const auto known = std::ranges::find_if(faces_, [&](const qvTextFace& one) {
    return one.font.get() == &face.GetRoot() && std::fabs(one.stretch - stretch) < unseen;
  });
  const auto number = static_cast<std::size_t>(known - faces_.begin()) + 1;
  // Checked before the list grows, so a full list still finds the faces it has.
  if (number > TextFormat::most_faces) return 0;
  if (known == faces_.end())
    faces_.push_back({qvRef<qvPDFFont>(const_cast<qvPDFFont*>(&face.GetRoot())), stretch});
  return number;
}

bool qvFaceList::Add(const qvTextFont& font, float stretch, FString& text) {
  std::vector<std::size_t> numbers{Add(*font.own, stretch)};
  for (std::size_t index = 0; font.faces && index < font.faces->size(); ++index) {
    const qvTextFace& face = (*font.faces)[index];
    numbers.push_back(face.font ? Add(*face.font, stretch * face.stretch) : 0);
  }
  // The first number stands for the text's own font, the others for its faces in their order.
  // Formats are renumbered even when the result is false.
  text.RenumberFaces(numbers);
  return std::ranges::find(numbers, 0u) == numbers.end();
}

qvTextFont qvFaceList::MakeFont(qvReportDoc* document, const FString& text) const {
  struct Use {
    std::size_t style;
    int letters = 0;
  };
  std::map<std::pair<std::size_t, std::int32_t>, Use> uses;  // by number and size
  for (int i = 0; i < text.GetRunCount(); ++i) {
    const auto [first, last, format] = text.GetRun(i);
    if (format.GetFace() == 0 || format.IsRaised()) continue;
    const std::pair key(format.GetFace(), format.Get(TextAttribute::Size));
    uses.try_emplace(key, Use{qvStyleOf(format.GetFont())}).first->second.letters +=
        last - first + 1;
  }
  // The lowest style wins, then the most letters: 10 letters of style 0 beat 200 of style 1. At
  // least one run must have a face and not be raised, since the result is dereferenced.
  const auto usual = std::ranges::max_element(uses, [](const auto& a, const auto& b) {
    return std::pair(b.second.style, a.second.letters) <
           std::pair(a.second.style, b.second.letters);
  });
  qvTextFont font{.document = document, .faces = qvMakeTextFaces(faces_)};
  const auto [number, size] = usual->first;
  font.own = faces_[number - 1].font;
  font.key =
      qvString::FromWide(qvMakeFontKey(*font.own->AtSize(static_cast<float>(size) / 10'000)));
  return font;
}

const qvPDFFont* qvFindFace(const qvTextFont& font, const TextFormat& format) {
  // Number 0 wraps to a huge index and so leads to the text's own font.
  const std::size_t index = format.GetFace() - 1;
  const bool is_own = !font.faces || index >= font.faces->size() || !(*font.faces)[index].font;
  return &(is_own ? font.own : (*font.faces)[index].font)->GetRoot();
}
