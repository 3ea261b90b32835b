// A document with a host that keeps its undo, and ways to see what it and its files show.
#pragma once

#include <gmock/gmock.h>

#include <string>
#include <vector>

#include "report/document/editing/undo_manager.h"
#include "report/document/report_doc.h"
#include "report/pages/report_page.h"
#include "tests/support/files.h"
#include "tests/support/readers.h"

struct Editing : IqvControlContainer {
  // Pages of 200 by 100 points. Each says "Page n" and has a red square at its lower left, a
  // yellow annotation at its upper right, and a bookmark.
  explicit Editing(int pages);
  // Nothing opened yet.
  Editing();
  ~Editing() override;

  qvUndoManager* GetUndoManager() override { return &undo; }
  qvReportDoc* GetReportDoc() override { return document.get(); }
  qvReportDoc* operator->() const { return document.get(); }

  // On a page that counts from 1.
  qvRef<qvPDFObject> Create(ObjectTypeConstants type, const qvRect& place, int page = 1,
                            const char* name = "");
  // A file that qpdf has checked.
  std::filesystem::path Save();
  // "1 3 - 2": the number that each page of the saved file shows, as pdftotext reads it.
  std::string SavedPages();
  // The part of the pixels in which pdftoppm's picture of the saved page differs from ours.
  double DifferenceWhenSaved(std::size_t page);

  TemporaryFolder folder;
  qvRef<qvReportDoc> document;
  qvUndoManager undo{*this};
};

// While it lives, all documents read the design data of the files that they open.
struct DesignIsRead {
  DesignIsRead() { Editing()->SetAttribute(u"IgnoreDesignInformationOnOpen", false); }
  ~DesignIsRead() { Editing()->SetAttribute(u"IgnoreDesignInformationOnOpen", true); }
};

std::string MakeNumberedPages(int count);
std::shared_ptr<qvIOBasic> StreamOf(std::string_view bytes);
std::string PagesOf(const std::filesystem::path& file);
qvString Text(std::string_view text);
AttributeValue Get(qvObject& object, std::u16string_view name);

// At 72 dots an inch.
PagePicture Draw(qvReportDoc& document, std::size_t page);
// The share of the pixels of which the other picture has nothing like it there or next to it.
double Difference(const PagePicture& a, const PagePicture& b);
