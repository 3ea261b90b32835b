// Forms for tests: a document with an undo and with scripts that tests write in C++, and what an
// independent reader finds in it once it is saved.
#pragma once

#include <functional>
#include <map>
#include <string>
#include <vector>

#include "report/document/editing/undo_manager.h"
#include "report/document/report_doc.h"
#include "report/document/showing/rendering.h"
#include "report/fields/widgets/widget.h"
#include "tests/support/files.h"

inline qvString Text(std::string_view utf8) {
  return qvString::FromUTF8(utf8);
}

class TestForm : public qvReportDoc, private IqvControlContainer {
 public:
  TestForm();
  // Three pages. "order.name" is its own widget on the first, "order.note" has one on the first and
  // one on the second. The second also has the radio buttons "size" (which export small and large),
  // the list "fruit" and the check box "gift"; the third "price", and "total", which is calculated.
  static qvRef<TestForm> MakeOrder();
  // The objects begin with number 10. Each page has the annotations that are listed for it.
  static qvRef<TestForm> Make(std::string_view form_keys, const std::vector<std::string>& pages,
                              const std::vector<std::string>& objects);

  qvObject& operator[](std::string_view name);
  qvFieldWidget& Widget(std::string_view name) {
    return dynamic_cast<qvFieldWidget&>((*this)[name]);
  }
  HRESULT Fill(std::string_view name, std::string_view value);
  std::string ValueOf(std::string_view name);
  // The rectangle is in points from the top left corner.
  qvFieldWidget& Add(ObjectTypeConstants type, std::string_view name, const qvRect& rect,
                     int sub_type = 0);

  // Saves it, and has the file checked.
  std::filesystem::path SaveChecked();
  // "order.name=Ada@1" for each widget that the pages of the saved file have. Also compares the
  // file's tree with the document's.
  std::vector<std::string> SavedFields();
  std::vector<std::string> FieldNames();
  // How many pages it has objects of.
  int CountKnownPages();

  bool ExecuteFieldScript(const qvString& source, qvFieldEvent& event) override;
  void OnFormObjectDestroyed(qvPDFObject& object) override { destroyed.push_back(&object); }

  std::map<std::string, std::function<void(qvFieldEvent&)>> scripts;  // by their text
  std::vector<const void*> destroyed;
  qvUndoManager undo{*this};
  TemporaryFolder folder;

 private:
  qvUndoManager* GetUndoManager() override { return &undo; }
  qvReportDoc* GetReportDoc() override { return this; }
};
