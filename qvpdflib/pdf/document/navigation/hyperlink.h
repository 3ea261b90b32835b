// Links: annotations that lead to an address or to a place in a document. They keep border,
// colour and everything else that they were read with.
#pragma once

#include "pdf/document/annotations/annot.h"

class qvPDFDestination;

// One that leads to neither, or by an action of another kind.
class qvPDFHyperLink : public qvPDFAnnot {
 public:
  qvPDFHyperLink() : qvPDFHyperLink(PDFAnnotKind::Link, "HyperLink") {}

  // The address, or the path that is launched. What a file says stays an address, whatever it
  // looks like.
  qvString GetURL() const;

  // Only the words below it show that it is there: no border, and nothing flashes at a click.
  static void HideFrame(qvPDFAnnot& link);

 protected:
  // Copies are made by the name of the type.
  qvPDFHyperLink(PDFAnnotKind kind, std::string_view type_name) : qvPDFAnnot("Link", kind) {
    SetTypeName(type_name);
  }
};

class qvPDFHyperLinkURL : public qvPDFHyperLink {
 public:
  qvPDFHyperLinkURL() : qvPDFHyperLink(PDFAnnotKind::URLLink, "HyperLinkURL") {}

  // From the program: an address; a path of a drive or server, which is launched; or the body of
  // an action, which begins with "/S".
  void SetURL(const qvString& url);
};

class qvPDFHyperLinkBookmark : public qvPDFHyperLink {
 public:
  qvPDFHyperLinkBookmark() : qvPDFHyperLink(PDFAnnotKind::DestinationLink, "HyperLinkBookmark") {}
  std::span<const DictionaryEntries> GetKeyTable() const override;

  qvPDFLink<qvPDFDestination> Dest;
};
