// Links: annotations that lead to an address or to a place in a document. They keep border,
// colour and everything else that they were read with.
#pragma once

#include "pdf/document/annotations/annot.h"

class qvPDFDestination;

// One that leads to neither, or by an action of another kind.
class qvPDFHyperLink : public qvPDFAnnot {
 public:
  qvPDFHyperLink() : qvPDFHyperLink(PDFAnnotKind::Link) {}

 protected:
  explicit qvPDFHyperLink(PDFAnnotKind kind) : qvPDFAnnot("Link", kind) {}
};

class qvPDFHyperLinkURL : public qvPDFHyperLink {
 public:
  qvPDFHyperLinkURL() : qvPDFHyperLink(PDFAnnotKind::URLLink) {}

  // What a file says stays an address, whatever it looks like.
  qvString GetURL() const;
  // From the program: an address; a path of a drive or server, which is launched; or the body of
  // an action, which begins with "/S".
  void SetURL(const qvString& url);
};

class qvPDFHyperLinkBookmark : public qvPDFHyperLink {
 public:
  qvPDFHyperLinkBookmark() : qvPDFHyperLink(PDFAnnotKind::DestinationLink) {}
  std::span<const DictionaryEntries> GetKeyTable() const override;

  qvPDFLink<qvPDFDestination> Dest;
};
