// One writing of a document, in the form that its settings ask for: plain, for the web, or signed.
#pragma once

#include <memory>
#include <optional>

#include "pdf/document/saving/save_pass.h"

class qvFileStream;
class qvPDFEncryptInfo;

class qvPDFSaver {
 public:
  qvPDFSaver(qvPDFDocument& document, std::shared_ptr<qvIOBasic> stream);
  ~qvPDFSaver();

  qvPDFSaveResult Save();

  // ---- In its place: page by page (see qvPDFSavePass) ----
  // Form and encryption are those of this moment: End fails when the document has got other
  // passwords, or a signature that wasn't announced.
  qvPDFSaveResult Begin(bool will_be_signed);
  qvPDFSaveResult AddPage(qvPDFPage& copy, bool has_annotations,
                          std::shared_ptr<qvCopiedTags> tags = {});
  qvPDFSaveResult End();

 private:
  enum class Form { Plain, Linearized, Signed };

  template <class Step>
  qvPDFSaveResult Do(const Step& step);
  void NoteTime();
  qvPDFSaveResult StartPass(Form form, XrefMode mode);
  qvPDFSaveResult Tell(PDFSaveError error) const;
  qvPDFSaveResult FinishArchive();
  std::optional<qvPDFSaveResult> Linearize();
  qvPDFSaveResult Sign();
  qvPDFSaveResult Copy(qvIOBasic& file);

  qvPDFDocument& document_;
  StreamWrapper stream_;
  XrefMode mode_;
  Form form_ = Form::Plain;
  bool comes_by_pages_ = false;
  qvRef<qvPDFEncryptInfo> encryption_;
  std::shared_ptr<IqvPDFCipher> cipher_;
  // A file for the web, an archive and a signature need the whole file first. It is encrypted there
  // as well.
  std::shared_ptr<qvFileStream> temporary_;
  std::optional<StreamWrapper> temporary_stream_;
  std::optional<qvPDFSavePass> pass_;
};
