// A file that the document carries inside, as hosts see it: they read its name and description,
// change these, save it to a folder or put another file in its place, all by setting attributes.
// Lists of these objects are made anew for whoever asks; what lasts is the file in the document.
#pragma once

#include <filesystem>
#include <string>

#include "report/objects/pdf_object.h"

class qvPDFFileSpecification;
class qvUndoManager;

class qvReportAttachment : public qvPDFObject {
 public:
  explicit qvReportAttachment(qvReportDoc* document = nullptr);
  ~qvReportAttachment() override;

  // All files inside of the document, by name.
  static AttributeValue::Objects List(qvReportDoc& document);

  const AttributeTable& GetAttributeTable() const override;

  bool IsInDocument() const override { return false; }
  // Was the file taken out of the document?
  bool IsGone() const;
  // Takes it out; false when there is none, or attachments are locked. Null records nothing.
  bool Remove(qvUndoManager* undo);
  // How a list of these objects differs from that of all files inside of the document.
  struct Choice {
    AttributeValue::Objects missing = {};
    bool has_others = false;
  };
  static Choice Compare(qvReportDoc& document, const AttributeValue::Objects& chosen);

  // Takes over what the document says about the file.
  void Bind(qvRef<qvPDFFileSpecification> file);

 protected:
  bool KeepsValue(const Attribute& row, const AttributeValue& value) override;
  HRESULT OnAttributeChanged(const Attribute& attribute) override;

 private:
  std::int32_t GetFileSize() const;
  bool SaveTo(const std::filesystem::path& folder);
  bool SaveAs(const std::filesystem::path& path);
  HRESULT ReadFromFile();
  void SetRelationship();
  // Tells the file in the document what the host has said of it.
  HRESULT Describe(std::uint16_t row);

  qvString file_name_;
  qvString save_path_;
  qvString read_path_;
  qvString description_;
  qvString relationship_;
  qvString mime_type_;
  qvRef<qvPDFFileSpecification> file_;
};
