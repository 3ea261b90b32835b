// Whoever reads the document for somebody else holds one of these meanwhile: a save, an export, a
// printer, another document that takes it in. What is being typed goes into the document first, and
// its user goes on with it afterwards. Whatever state the document is in, it looks like one in use.
#pragma once

#include <optional>
#include <string>

#include "report/document/editing/paused_edit.h"
#include "report/document/report_doc.h"

// Only the look: for pictures, which may be made at any time and end no edit.
class qvLookOfUse {
 public:
  explicit qvLookOfUse(qvReportDoc& document);
  ~qvLookOfUse();
  qvLookOfUse(const qvLookOfUse&) = delete;
  qvLookOfUse& operator=(const qvLookOfUse&) = delete;

 private:
  qvRef<qvReportDoc> document_;
  qvRef<qvReportDoc> template_;
};

class qvHandOver {
 public:
  // With an event, the document hears of it once the edits have ended.
  explicit qvHandOver(qvReportDoc& document, std::optional<qvDocumentEvent> event = {});
  ~qvHandOver();
  qvHandOver(const qvHandOver&) = delete;
  qvHandOver& operator=(const qvHandOver&) = delete;

  // False when the host refused the event.
  bool GoesOn() const { return goes_on_; }
  // Why a file or a stream has failed to give its bytes meanwhile, or still does; empty when all
  // could be read. Damaged content is no failure.
  std::string DescribeLoss() const;

 private:
  qvRef<qvReportDoc> document_;
  qvPausedEdit pause_;
  qvRef<qvReportDoc> template_;
  std::optional<qvLookOfUse> look_;
  bool goes_on_ = true;
};

// Each outermost call of a host. What it changes after a file has failed to give what it asked for
// may lack anything, so no file is made of the document any more. What was only looked at is read
// anew once its file can be read again, which is asked at the beginning.
class qvHostCall {
 public:
  explicit qvHostCall(qvReportDoc& document);
  ~qvHostCall();
  qvHostCall(const qvHostCall&) = delete;
  qvHostCall& operator=(const qvHostCall&) = delete;

 private:
  qvReportDoc& document_;
};

// Was something changed without parts that a file failed to give, in this call or before? Then
// nobody knows what the document lacks.
bool qvLacksParts(qvReportDoc& document);

// For changes that put what they have read in place of what is there, or into another document: is
// a part of the document missing, or of a template below it? A file that failed to give its bytes
// is asked once more when this is made.
class qvUnreadParts {
 public:
  explicit qvUnreadParts(qvReportDoc& document);
  explicit operator bool() const;
  // Leaves a change out. The next save fails as well, for hosts that ask nothing but that one would
  // take the change for done.
  HRESULT Refuse() const;

 private:
  qvRef<qvReportDoc> document_;
};

// Why parts of the document, or of a template below it, can't be read any more; empty as long as
// all can.
std::string qvDescribeLostBytes(qvReportDoc& document, qvReportDoc* below = nullptr);
// Has something written over a file from which the document or its template is shown?
bool qvIsOverwritten(const qvReportDoc& document);
