// The window of the program: the document, the menus of its commands, and the table of attributes.
#pragma once

#include <QMainWindow>
#include <filesystem>

#include "apps/folvane-view/document_widget.h"

class MainWindow : public QMainWindow {
 public:
  explicit MainWindow(std::filesystem::path file);

  IqvDocument& Document() { return shown_.Document(); }
  // Once it is open: with all of its first page in view.
  void ShowDocument();

 private:
  void AddFileMenu();
  void AddCommandMenus();
  void AddViewTypes(QMenu& menu);
  void Save();

  std::filesystem::path file_;
  DocumentWidget shown_;
};
