#include "report/objects/annotations/annotation_source.h"

#include <ranges>
#include <unordered_map>

#include "pdf/document/annotations/annot_ex.h"

namespace {

void PutBack(const qvDictionary& values, qvPDFAnnot& annotation) {
  qvAnnotationKeys keys(annotation);
  for (const auto& [key, value] : values)
    keys.Set(key, value);
  keys.PutInto(annotation);
}

}  // namespace

std::shared_ptr<qvAnnotationSource> qvAnnotationSource::MakeNew(std::string_view subtype) {
  auto source = std::make_shared<qvAnnotationSource>(qvMakeRef<qvPDFAnnotEx>(subtype));
  source->is_new_ = true;
  return source;
}

std::shared_ptr<qvAnnotationSource> qvAnnotationSource::Clone(
    const qvPDFClassTable& classes) const {
  if (is_new_) return nullptr;
  const auto copy_as_read = [&](qvPDFAnnot& original) {
    const qvRef<qvPDFAnnot> copy = qvCopyAnnot(original, classes);
    for (const Replaced& replaced : replaced_ | std::views::reverse) {
      if (copy && replaced.annotation == &original) PutBack(replaced.values, *copy);
    }
    return copy;
  };
  const qvRef<qvPDFAnnot> copy = copy_as_read(*annotation_);
  if (!copy) return nullptr;
  copy->NM = qvString();
  const auto copy_window = [&](const qvPDFAnnot& original, qvPDFAnnot& to) {
    qvPDFAnnot* const window = original.Popup.Get();
    qvSetPopup(to, window ? copy_as_read(*window) : nullptr);
  };
  copy_window(AsRead(), *copy);
  const auto clone = std::make_shared<qvAnnotationSource>(copy);

  std::unordered_map<const qvPDFAnnot*, qvRef<qvPDFAnnot>> copies{{annotation_.get(), copy}};
  for (const qvRef<qvPDFAnnot>& reply : replies) {
    const qvRef<qvPDFAnnot> own = copy_as_read(*reply);
    if (!own) continue;
    own->NM = qvString();
    copy_window(*reply, *own);
    copies.emplace(reply.get(), own);
    clone->replies.push_back(own);
  }
  for (const qvRef<qvPDFAnnot>& reply : clone->replies) {
    auto* const markup = dynamic_cast<qvPDFAnnotEx*>(reply.get());
    const auto answered = markup ? copies.find(markup->comment->IRT.Get()) : copies.end();
    if (answered != copies.end()) markup->comment.Edit().IRT.Set(answered->second);
  }
  return clone;
}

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
    if (!(value == now.GetAll()[key])) replaced.values.Append(key, value);
  }
  for (const auto& [key, value] : now.GetAll()) {
    if (!before.GetAll().Find(key)) replaced.values.Append(key, {});
  }
}

void qvAnnotationSource::Restore() {
  for (const Replaced& replaced : replaced_ | std::views::reverse)
    PutBack(replaced.values, *replaced.annotation);
  replaced_.clear();
  as_read_ = nullptr;
}
