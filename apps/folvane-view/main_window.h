// The window of the program: the document, the menus of its commands, and the table of attributes.
#pragma once

#include <QMainWindow>
#include <filesystem>

#include "apps/folvane-view/document_widget.h"

class PropertiesTable;
class QLabel;

class MainWindow : public QMainWindow {
 public:
  MainWindow();

  // With all of its first page in view. Asks for a password. Answers what was wrong, or "": the
  // window then shows it in place of the one before, whose changes are gone.
  std::string Open(const std::filesystem::path& file);

 protected:
  void closeEvent(QCloseEvent* event) override;

 private:
  IqvDocument& Document() { return shown_->Document(); }

  void AddFileMenu();
  void AddCommandMenus();
  void AddJoiningOfLines(QMenu& menu);
  void AddViewTypes(QMenu& menu);
  void ShowState();

  // ---- The document's file: false when it stays as it was ----
  void OpenAnother();
  bool Save();
  bool SaveAs(const std::string& addition = {});  // to the name that is proposed
  bool SaveInto(const std::filesystem::path& file);
  void FindSignatures();
  // Takes in what is being typed, and asks about changes. False when the user wants to stay.
  bool MayLeave();

  std::filesystem::path file_;
  struct Signature {
    std::string signer;
    int result;
  };
  std::vector<Signature> signatures_;
  PropertiesTable* properties_;
  QLabel* state_;
  QLabel* signed_;
  std::unique_ptr<DocumentWidget> shown_;
};
