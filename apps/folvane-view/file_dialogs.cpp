/*
 * Asks the user about files in modal dialogs and turns each choice into a path, an enum value or a
 * bool; acting on it is left to the caller. A dialog that is cancelled gives the answer that loses
 * nothing: no path, Cancel or false. The two warnings before a destructive save share
 * AskBeforeLoss. IsPdfFile asks nothing and looks at the file's first bytes instead.
 */
#include "apps/folvane-view/file_dialogs.h"

#include <QFileDialog>
#include <QMessageBox>
#include <QPushButton>
#include <fstream>

namespace {

QString ToText(const std::filesystem::path& path) {
  return QString::fromStdString(path.string());
}

std::optional<std::filesystem::path> ToPath(const QString& chosen) {
  // Qt's file dialogs return an empty string when they are cancelled.
  if (chosen.isEmpty()) return std::nullopt;
  return chosen.toStdString();
}

bool IsNamedPdf(const std::filesystem::path& file) {
  return ToText(file).endsWith(".pdf", Qt::CaseInsensitive);
}

SaveAnswer AskBeforeLoss(QWidget* parent, const char* title, const QString& loss,
                         const char* way_out) {
  QMessageBox box(QMessageBox::Warning, title, loss, QMessageBox::Cancel, parent);
  // File names and signers may hold characters that look like markup; plain text shows them as
  // they are.
  box.setTextFormat(Qt::PlainText);
  box.setInformativeText(way_out);
  const QPushButton* const save = box.addButton("&Save Anyway", QMessageBox::DestructiveRole);
  QPushButton* const save_as = box.addButton("Save &As...", QMessageBox::AcceptRole);
  // Enter takes the way that keeps both files.
  box.setDefaultButton(save_as);
  box.exec();
  // Buttons with a text of their own have no standard code to compare, so the pressed one is known
  // by its pointer. Whatever else closed the box counts as Cancel.
  return box.clickedButton() == save      ? SaveAnswer::Save
         : box.clickedButton() == save_as ? SaveAnswer::SaveAs
                                          : SaveAnswer::Cancel;
}

}  // namespace

std::optional<std::filesystem::path> AskForDocument(QWidget* parent,
                                                    const std::filesystem::path& folder) {
  return ToPath(QFileDialog::getOpenFileName(
      parent, "Open", ToText(folder),
      "Documents (*.pdf *.xps *.oxps *.ps *.eps *.rtf *.txt *.tif *.tiff *.jpg *.jpeg *.png *.bmp "
      "*.gif);;All files (*)"));
}

std::optional<std::filesystem::path> AskForNewName(QWidget* parent, const char* title,
                                                   std::filesystem::path proposal) {
  while (true) {
    const auto chosen = ToPath(
        QFileDialog::getSaveFileName(parent, title, ToText(proposal), "PDF documents (*.pdf)"));
    // A name that ends in .pdf, in either case, was already checked by the dialog, which asks
    // before it replaces a file.
    if (!chosen || IsNamedPdf(*chosen)) return chosen;
    proposal = *chosen;
    // Appends and doesn't replace: "notes.txt" becomes "notes.txt.pdf". If that file exists, the
    // dialog comes up again with this name, and its own question about replacing then covers it.
    proposal += ".pdf";
    // The dialog has asked about the other name only.
    std::error_code ignored;
    if (!std::filesystem::exists(proposal, ignored)) return proposal;
  }
}

ChangesAnswer AskAboutChanges(QWidget* parent, const std::filesystem::path& file) {
  using Box = QMessageBox;
  Box box(Box::Warning, "Unsaved changes", "Save the changes to " + ToText(file.filename()) + "?",
          Box::Save | Box::Discard | Box::Cancel, parent);
  box.setTextFormat(Qt::PlainText);
  box.setDefaultButton(Box::Save);
  const int chosen = box.exec();
  // Only an explicit Discard gives up changes; a box that is merely dismissed keeps them.
  return chosen == Box::Save      ? ChangesAnswer::Save
         : chosen == Box::Discard ? ChangesAnswer::Discard
                                  : ChangesAnswer::Cancel;
}

SaveAnswer AskAboutSignature(QWidget* parent, const std::string& signer) {
  const QString whose = signer.empty() ? "" : " by " + QString::fromStdString(signer);
  return AskBeforeLoss(
      parent, "Signed document",
      "This document is signed" + whose + ". With your changes, the signature is no longer valid.",
      "Save them under another name to keep the signed document.");
}

SaveAnswer AskAboutOtherVersion(QWidget* parent, const std::filesystem::path& file) {
  return AskBeforeLoss(parent, "Changed file",
                       "Another program or window has written " + ToText(file.filename()) +
                           " since you opened or saved it. If you save now, what it wrote is lost.",
                       "Save your document under another name to keep both.");
}

bool OfferAnotherName(QWidget* parent, const std::string& failure) {
  QMessageBox box(QMessageBox::Warning, "Not saved", QString::fromStdString(failure),
                  QMessageBox::Cancel, parent);
  box.setTextFormat(Qt::PlainText);
  QPushButton* const save_as = box.addButton("Save &As...", QMessageBox::AcceptRole);
  box.setDefaultButton(save_as);
  box.exec();
  return box.clickedButton() == save_as;
}

bool IsPdfFile(const std::filesystem::path& file) {
  // Other bytes may stand before the header, up to here.
  std::string start(1024, ' ');
  std::ifstream stream(file, std::ios::binary);
  stream.read(start.data(), static_cast<std::streamsize>(start.size()));
  // A file of 300 bytes ends the read early, and gcount() then cuts the text to 300. A file that
  // can't be opened leaves it empty, and the answer is false.
  start.resize(static_cast<std::size_t>(stream.gcount()));
  // All five characters must lie within the 1024 bytes, so the last offset at which a header is
  // found is 1019.
  return start.find("%PDF-") != start.npos;
}
