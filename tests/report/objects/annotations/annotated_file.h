// A document of three pages, 100 points wide and high, whose first has the annotations of a test;
// opened, with a host that can undo and that notes what it is told.
#pragma once

#include <string>
#include <vector>

#include "report/document/editing/undo_manager.h"
#include "report/document/report_doc.h"
#include "report/pages/report_page.h"
#include "tests/support/files.h"
#include "tests/support/readers.h"

// Objects: 3, 4 and 5 are the pages; 6 is a form, red with a black corner; 7 a form that is one
// picture, red and blue; 8 a layer that is off, 9 one that is on.
struct AnnotatedText {
  std::vector<std::string> annotations;  // their keys; objects from 20 on
  std::string page_keys = {};
  std::string catalog_keys = {};
  std::string second_page_keys = {};
};

class AnnotatedFile : public IqvControlContainer {
 public:
  explicit AnnotatedFile(const AnnotatedText& text);
  ~AnnotatedFile() override;

  qvPDFObject& Annotation(std::size_t index, std::size_t page = 0);
  std::filesystem::path Original() const { return folder_ / "original.pdf"; }
  std::filesystem::path Save();
  // The keys of the first page's annotations in which the saved file differs: "0/Rect 1/C".
  std::string SavedChanges();
  // What mutool finds in the saved file, by a path such as "pages/1/Annots/*/Subtype".
  std::string Saved(const std::string& path);

  // The first page at 72 dots an inch.
  PagePicture Shown(bool printed = false);

  qvRef<qvReportDoc> document;
  qvUndoManager undo{*this};
  std::string log;  // scripts that ran, links that were followed
  int refused_action = 0;

 private:
  qvUndoManager* GetUndoManager() override { return &undo; }
  qvReportDoc* GetReportDoc() override { return document.get(); }
  bool Fire_PDFAction(int kind, qvObject*) override { return kind != refused_action; }
  int Fire_Alert(const std::string& message, int, int, const std::string&, int preset) override {
    log += message;
    return preset;
  }
  void Fire_ClickHyperlink(const std::string&, const std::string& link) override { log += link; }

  TemporaryFolder folder_;
};

// How many pixels clearly differ from all that lie within a pixel of their place in the other.
int CountDifferences(const PagePicture& a, const PagePicture& b);
