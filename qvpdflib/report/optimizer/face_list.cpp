#include "report/optimizer/face_list.h"

#include <algorithm>
#include <map>

#include "fonts/appearance_fonts.h"

std::size_t qvFaceList::Add(const qvPDFFont& face) {
  const auto known = std::ranges::find(faces_, &face.GetRoot(), &qvRef<qvPDFFont>::get);
  const auto number = static_cast<std::size_t>(known - faces_.begin()) + 1;
  if (number > TextFormat::most_faces) return 0;
  if (known == faces_.end())
    faces_.push_back(qvRef<qvPDFFont>(const_cast<qvPDFFont*>(&face.GetRoot())));
  return number;
}

bool qvFaceList::Add(const qvTextFont& font, FString& text) {
  std::vector<std::size_t> numbers{Add(*font.own)};
  for (std::size_t face = 0; font.faces && face < font.faces->size(); ++face) {
    const qvRef<qvPDFFont>& other = (*font.faces)[face].font;
    numbers.push_back(other ? Add(*other) : 0);
  }
  text.RenumberFaces(numbers);
  return std::ranges::find(numbers, 0u) == numbers.end();
}

qvTextFont qvFaceList::MakeFont(qvReportDoc* document, const FString& text) const {
  struct Use {
    std::size_t style;
    int letters = 0;
    std::int32_t size = 0;
  };
  std::map<std::size_t, Use> uses;  // by number
  for (int i = 0; i < text.GetRunCount(); ++i) {
    const FormatInfo run = text.GetRun(i);
    if (run.format.GetFace() == 0) continue;
    Use& use =
        uses.try_emplace(run.format.GetFace(), Use{qvStyleOf(run.format.GetFont())}).first->second;
    use.letters += run.last - run.first + 1;
    use.size = run.format.Get(TextAttribute::Size);
  }
  const auto usual = std::ranges::max_element(uses, [](const auto& a, const auto& b) {
    return std::pair(b.second.style, a.second.letters) <
           std::pair(a.second.style, b.second.letters);
  });
  qvTextFont font{.document = document, .faces = qvMakeTextFaces(faces_)};
  font.own = faces_[usual->first - 1];
  font.key = qvString::FromWide(
      qvMakeFontKey(*font.own->AtSize(static_cast<float>(usual->second.size) / 10'000)));
  return font;
}

const qvPDFFont* qvFindFace(const qvTextFont& font, const TextFormat& format) {
  const std::size_t index = format.GetFace() - 1;
  const bool is_own = !font.faces || index >= font.faces->size() || !(*font.faces)[index].font;
  return &(is_own ? font.own : (*font.faces)[index].font)->GetRoot();
}
