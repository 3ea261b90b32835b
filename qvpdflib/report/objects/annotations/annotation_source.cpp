/*
 * Records what edits do to an annotation and its companions, so that they can be undone or left
 * out of a copy. Change compares the keys before and after an edit and appends the old values to a
 * list. Restore, Clone and AsRead play that list from newest to oldest, so that the oldest value
 * is the one that stays. Edits that bypass Change aren't in the list and can't be taken back.
 */
#include "report/objects/annotations/annotation_source.h"

#include <ranges>
#include <unordered_map>

#include "pdf/document/annotations/annot_ex.h"

namespace {

// Keys noted with an empty value are removed by Set, and those not noted keep what they have now.
void PutBack(const qvDictionary& values, qvPDFAnnot& annotation) {
  qvAnnotationKeys keys(annotation);
  for (const auto& [key, value] : values)
    keys.Set(key, value);
  keys.PutInto(annotation);
}

}  // namespace

std::vector<qvRef<qvPDFAnnot>> qvCopyThread(
    qvPDFAnnot& comment, const std::vector<qvRef<qvPDFAnnot>>& replies,
    const std::function<qvRef<qvPDFAnnot>(qvPDFAnnot&)>& copy) {
  std::vector<qvRef<qvPDFAnnot>> thread;
  std::unordered_map<const qvPDFAnnot*, qvRef<qvPDFAnnot>> copies;
  const auto add = [&](qvPDFAnnot& original) {
    // The window goes through the same function, so the copy gets one of its own instead of
    // sharing the original's.
    const qvRef<qvPDFAnnot> own = copy(original);
    if (!own) return;
    qvPDFAnnot* const window = original.Popup.Get();
    qvSetPopup(*own, window ? copy(*window) : nullptr);
    copies.emplace(&original, own);
    thread.push_back(own);
  };
  add(comment);
  // A thread with anything in it therefore starts with the comment itself, on which Clone relies.
  if (thread.empty()) return thread;
  for (const qvRef<qvPDFAnnot>& reply : replies)
    add(*reply);
  // Links are set in a second pass, when all copies exist, because a reply may stand before the
  // one it answers. Replies that weren't copied are passed over.
  for (const qvRef<qvPDFAnnot>& reply : replies) {
    const auto* const original = dynamic_cast<const qvPDFAnnotEx*>(reply.get());
    auto* const own = dynamic_cast<qvPDFAnnotEx*>(copies[reply.get()].get());
    if (!original || !own) continue;
    // NM has to be unique on a page, so a copy can't keep it. Clone clears that of the comment
    // itself.
    own->NM = qvString();
    own->comment.Edit().IRT.Set(copies[original->comment->IRT.Get()]);
  }
  return thread;
}

std::shared_ptr<qvAnnotationSource> qvAnnotationSource::MakeNew(std::string_view subtype) {
  auto source = std::make_shared<qvAnnotationSource>(qvMakeRef<qvPDFAnnotEx>(subtype));
  source->is_new_ = true;
  return source;
}

std::shared_ptr<qvAnnotationSource> qvAnnotationSource::Clone(
    const qvPDFClassTable& classes) const {
  if (is_new_) return nullptr;
  // Copies show the present state, so the old values are put back into the copy; the original
  // isn't touched. Windows and replies have records of their own, hence the test for each.
  const auto copy_as_read = [&](qvPDFAnnot& original) {
    const qvRef<qvPDFAnnot> copy = qvCopyAnnot(original, classes);
    for (const Replaced& replaced : replaced_ | std::views::reverse) {
      if (copy && replaced.annotation == &original) PutBack(replaced.values, *copy);
    }
    return copy;
  };
  std::vector<qvRef<qvPDFAnnot>> thread = qvCopyThread(*annotation_, replies, copy_as_read);
  if (thread.empty()) return nullptr;
  thread.front()->NM = qvString();
  const auto clone = std::make_shared<qvAnnotationSource>(thread.front());
  clone->replies.assign(thread.begin() + 1, thread.end());
  return clone;
}

// An unchanged annotation is returned itself. Otherwise the former state is built once in a
// separate annotation and kept until Restore.
qvPDFAnnot& qvAnnotationSource::AsRead() const {
  if (as_read_ ||
      std::ranges::find(replaced_, annotation_, &Replaced::annotation) == replaced_.end())
    return as_read_ ? *as_read_ : *annotation_;
  qvAnnotationKeys keys(*annotation_);
  for (const Replaced& replaced : replaced_ | std::views::reverse) {
    if (replaced.annotation != annotation_) continue;
    for (const auto& [key, value] : replaced.values)
      keys.Set(key, value);
  }
  as_read_ = qvMakeRef<qvPDFAnnotEx>();
  keys.PutInto(*as_read_);
  return *as_read_;
}

std::int32_t qvAnnotationSource::GetFlagsAsRead() const {
  // This goes from the oldest record on, as the first that notes F has the earliest value: after
  // 4, 68 and 64 the records hold 4 and 68, and the answer is 4.
  for (const Replaced& replaced : replaced_) {
    const qvVariant* const flags =
        replaced.annotation == annotation_ ? replaced.values.Find("F") : nullptr;
    if (flags) return flags->ToInteger();
  }
  return annotation_->F;
}

void qvAnnotationSource::Change(qvPDFAnnot& annotation, const std::function<void()>& change) {
  const qvAnnotationKeys before(annotation);
  const bool is_first = &annotation == annotation_.get() && !as_read_;
  // While the function runs the annotation may be half changed, so AsRead answers from this copy
  // meanwhile.
  if (is_first) {
    as_read_ = qvMakeRef<qvPDFAnnotEx>();
    before.PutInto(*as_read_);
  }
  change();
  // What is replaced says the same in less room.
  if (is_first) as_read_ = nullptr;
  const qvAnnotationKeys now(annotation);
  Replaced& replaced = replaced_.emplace_back(Replaced{qvRef<qvPDFAnnot>(&annotation), {}});
  for (const auto& [key, value] : before.GetAll()) {
    // The comparison is exact, without allowance for rounding, so that Restore brings back the
    // very same values.
    if (!(value == now.GetAll()[key])) replaced.values.Append(key, value);
  }
  for (const auto& [key, value] : now.GetAll()) {
    if (!before.GetAll().Find(key)) replaced.values.Append(key, {});
  }
}

// After a width went from 1 to 2 to 3 the records hold 1 and 2. Played backwards, they set 2 and
// then 1.
void qvAnnotationSource::Restore() {
  for (const Replaced& replaced : replaced_ | std::views::reverse)
    PutBack(replaced.values, *replaced.annotation);
  replaced_.clear();
  as_read_ = nullptr;
}
