// The annotation behind an object. Others refer to it (its window, replies, the form, the
// structure), so a changed object is written into that very annotation; what it said before is
// kept here, and comes back when the change is undone. An object shares this with its undo copies.
#pragma once

#include <functional>
#include <memory>
#include <optional>
#include <vector>

#include "pdf/document/annotations/annot.h"
#include "report/objects/annotations/annotation_keys.h"

// A comment and its replies with windows of their own, each as the function copies it; the replies
// answer the copies. Empty when the comment can't be copied.
std::vector<qvRef<qvPDFAnnot>> qvCopyThread(
    qvPDFAnnot& comment, const std::vector<qvRef<qvPDFAnnot>>& replies,
    const std::function<qvRef<qvPDFAnnot>(qvPDFAnnot&)>& copy);

class qvAnnotationSource {
 public:
  explicit qvAnnotationSource(qvRef<qvPDFAnnot> annotation) : annotation_(std::move(annotation)) {}
  // For an object that came from no annotation.
  static std::shared_ptr<qvAnnotationSource> MakeNew(std::string_view subtype);
  // Another annotation that says what this one said, with a window and replies of its own.
  std::shared_ptr<qvAnnotationSource> Clone(const qvPDFClassTable& classes) const;

  const qvRef<qvPDFAnnot>& Get() const { return annotation_; }
  // What it was before it was changed.
  qvPDFAnnot& AsRead() const;
  std::int32_t GetFlagsAsRead() const;
  bool IsNew() const { return is_new_; }

  // Notes what the function does to the keys of the annotation, or of one that belongs to it.
  void Change(qvPDFAnnot& annotation, const std::function<void()>& change);
  // Takes all that back.
  void Restore();

  // What the object was when it had just been read; worked out when it was first changed.
  std::optional<qvAnnotationDescription> described_as_read;
  // Comments on it, and on those. They are no objects, and go where it goes.
  std::vector<qvRef<qvPDFAnnot>> replies;
  // It was scaled with its page, so a picture of its text has to follow.
  bool stretches_look = false;

 private:
  struct Replaced {
    qvRef<qvPDFAnnot> annotation;
    qvDictionary values;  // empty ones for keys that it didn't have
  };

  qvRef<qvPDFAnnot> annotation_;
  // A copy, when somebody asks while the annotation itself is changed.
  mutable qvRef<qvPDFAnnot> as_read_;
  std::vector<Replaced> replaced_;
  bool is_new_ = false;
};
