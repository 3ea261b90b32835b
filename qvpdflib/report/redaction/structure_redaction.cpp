#include "report/redaction/structure_redaction.h"

#include <algorithm>
#include <unordered_map>
#include <vector>

#include "pdf/document/pages/page.h"
#include "pdf/document/structure/structure.h"

namespace {

// Without reading what the link leads to, which would be read as an object of no class.
bool LeadsTo(const qvPDFLinkBase& link, const qvPDFCoreObject& object) {
  const qvVariant& value = link.GetValue();
  if (value.IsReference())
    return link.GetSource() == object.GetSource() && value.GetNumber() == object.GetSourceNumber();
  const auto* const held = dynamic_cast<const qvPDFCoreObject*>(value.GetObject());
  return held == &object || (held && held->GetSourceNumber() != 0 &&
                             held->GetSourceNumber() == object.GetSourceNumber() &&
                             held->GetSource() == object.GetSource());
}

// 0 for what is in no file yet.
std::uint32_t NumberBehind(const qvPDFLinkBase& link) {
  const qvVariant& value = link.GetValue();
  if (value.IsReference()) return value.GetNumber();
  const auto* const held = dynamic_cast<const qvPDFCoreObject*>(value.GetObject());
  return held ? held->GetSourceNumber() : 0;
}

// Which element stands below which. Each page that is redacted walks through the whole structure,
// which may have 100,000 elements: nearly all are objects of a file, and found by their numbers.
class Parents {
 public:
  // False for an element that is known already.
  bool Add(const qvPDFStructTreeElement& element, qvPDFStructTreeElement* parent) {
    // A file may leave out as many numbers as it likes.
    constexpr std::uint32_t most_numbers = 1 << 20;
    const std::uint32_t number = element.GetSourceNumber();
    if (number < most_numbers) {
      if (number >= numbered_.size()) numbered_.resize((std::size_t{number} + 512) * 2);
      Place& place = numbered_[number];
      if (place.element == &element) return false;
      if (!place.element) {
        place = {&element, parent};
        return true;
      }
    }
    return others_.emplace(&element, parent).second;
  }

  // Null for those below the root.
  qvPDFStructTreeElement* Of(const qvPDFStructTreeElement& element) const {
    const std::uint32_t number = element.GetSourceNumber();
    if (number < numbered_.size() && numbered_[number].element == &element)
      return numbered_[number].parent;
    const auto other = others_.find(&element);
    return other == others_.end() ? nullptr : other->second;
  }

 private:
  struct Place {
    const qvPDFStructTreeElement* element = nullptr;
    qvPDFStructTreeElement* parent = nullptr;
  };
  std::vector<Place> numbered_;
  std::unordered_map<const qvPDFStructTreeElement*, qvPDFStructTreeElement*> others_;
};

// The parent tree is missing or wrong in many files, so all elements are asked.
class StructureRedactor {
 public:
  StructureRedactor(const qvPDFPage& page, const qvRedactionLosses& losses)
      : page_(page), losses_(losses) {
    for (const Loss& loss : losses.objects)
      lost_by_number_[loss.first->GetSourceNumber()].push_back(&loss);
  }

  void Run(qvPDFStructTreeRoot& root) {
    std::vector<qvPDFStructTreeNode*> open{&root};
    while (!open.empty()) {
      qvPDFStructTreeNode* const node = open.back();
      open.pop_back();
      auto* const owner = dynamic_cast<qvPDFStructTreeElement*>(node);
      for (std::size_t i = node->GetKidCount(); i-- > 0;) {
        qvPDFStructTreeElement* const kid = node->GetKid(i);
        if (kid && kid->S.IsEmpty() && (kid->MCID >= 0 || !kid->Obj.IsEmpty())) {
          if (owner) VisitEnd(*owner, i, *kid);
        } else if (kid) {
          if (parents_.Add(*kid, owner)) open.push_back(kid);
        } else if (owner && HasLost(nullptr, node->GetKidMCID(i)) && IsOnPage(*owner, nullptr)) {
          ClearTexts(owner);
        }
      }
    }
  }

 private:
  using Loss = decltype(qvRedactionLosses::objects)::value_type;

  const Loss* FindLoss(const qvPDFLinkBase& link) const {
    const auto of_number = lost_by_number_.find(NumberBehind(link));
    if (of_number == lost_by_number_.end()) return nullptr;
    const auto lost = std::ranges::find_if(
        of_number->second, [&](const Loss* loss) { return LeadsTo(link, *loss->first); });
    return lost == of_number->second.end() ? nullptr : *lost;
  }
  bool HasLost(const qvPDFCoreObject* form, std::int32_t mcid) const {
    return losses_.marks.contains({form, mcid});
  }
  // What doesn't say where it is may be here.
  bool IsOnPage(const qvPDFStructTreeElement& owner, const qvPDFStructTreeElement* end) const {
    const qvPDFPage* const own = end ? end->GetPage() : nullptr;
    const qvPDFPage* const page = own ? own : owner.GetPage();
    return !page || page == &page_;
  }

  void VisitEnd(qvPDFStructTreeElement& owner, std::size_t index, qvPDFStructTreeElement& end) {
    qvPDFLink<qvPDFCoreObject>& link = end.MCID >= 0 ? end.Stm : end.Obj;
    if (link.IsEmpty()) {
      if (HasLost(nullptr, end.MCID) && IsOnPage(owner, &end)) ClearTexts(&owner);
      return;
    }
    const Loss* const lost = FindLoss(link);
    if (!lost) return;
    if (dynamic_cast<qvPDFResource*>(lost->first.get()) && !IsOnPage(owner, &end)) return;
    const auto& [former, successor] = *lost;
    if (!successor || end.MCID < 0 || HasLost(former.get(), end.MCID)) ClearTexts(&owner);
    successor ? link.Set(successor) : owner.RemoveKid(index);
  }

  void ClearTexts(qvPDFStructTreeElement* element) {
    while (element && cleared_.insert(element).second) {
      element->Alt = element->ActualText = element->E = element->T = {};
      for (const char* const key : {"Alt", "ActualText", "E", "T"})
        element->Remove(key);  // those that were no texts
      element = parents_.Of(*element);
    }
  }

  const qvPDFPage& page_;
  const qvRedactionLosses& losses_;
  std::unordered_map<std::uint32_t, std::vector<const Loss*>> lost_by_number_;
  Parents parents_;
  std::set<const qvPDFStructTreeElement*> cleared_;
};

}  // namespace

void qvRedactStructure(qvPDFStructTreeRoot& root, const qvPDFPage& page,
                       const qvRedactionLosses& losses) {
  if (!losses.marks.empty() || !losses.objects.empty()) StructureRedactor(page, losses).Run(root);
}
