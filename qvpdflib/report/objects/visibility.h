// Where an object is shown: on which screens by its attribute "Hidden", and on paper by "Visible".
//
// Files keep both. Annotations have flags for that; all else stands in a group of optional content,
// one for each pair of values that occurs. Readers show and print it accordingly, and a private key
// gives the values back, so that the group is none of the document's layers.
#pragma once

#include <cstdint>
#include <optional>

#include "platform/base.h"

class qvPdfDC;
class qvPDFObject;
class qvPDFProperties;
class qvReportDoc;
enum class DrawingPurpose : std::uint8_t;

struct qvVisibility {
  int hidden = 0;  // a bit for each state of the document, as in the object
  bool printed = true;

  bool IsUsual() const { return *this == qvVisibility(); }
  bool IsHidden() const { return (hidden & 1) != 0; }  // from readers
  friend bool operator==(const qvVisibility&, const qvVisibility&) = default;
};
qvVisibility qvVisibilityOf(const qvPDFObject& object);
void qvSetVisibility(qvPDFObject& object, const qvVisibility& visibility);

// As the state of the document wants it.
bool qvIsShown(qvReportDoc& document, const qvVisibility& visibility, DrawingPurpose purpose);

qvRef<qvPDFProperties> qvMakeVisibilityGroup(const qvVisibility& visibility);
// Nothing for ordinary layers.
std::optional<qvVisibility> qvReadVisibility(const qvPDFProperties& group);

// What is drawn into a file while this lives is shown there as the object is.
class qvVisibleScope {
 public:
  qvVisibleScope(qvPdfDC& dc, const qvPDFObject& object)
      : qvVisibleScope(dc, object, qvVisibilityOf(object)) {}
  qvVisibleScope(qvPdfDC& dc, const qvPDFObject& object, const qvVisibility& visibility);
  ~qvVisibleScope();
  qvVisibleScope(const qvVisibleScope&) = delete;
  qvVisibleScope& operator=(const qvVisibleScope&) = delete;

 private:
  qvPdfDC* dc_ = nullptr;  // null for what is shown everywhere
};
