// folvane-view FILE: shows a document in a window, where it can be read, filled and edited.
#include <QApplication>
#include <QInputDialog>
#include <iostream>

#include "apps/folvane-view/main_window.h"

namespace {

bool OpenAskingForPassword(IqvDocument& document, const std::filesystem::path& file) {
  std::string password;
  while (!document.Open(file, password)) {
    if (document.OpenError() != IqvOpenError::WrongPassword) return false;
    bool is_given = false;
    password =
        QInputDialog::getText(nullptr, "Folvane", "Password:", QLineEdit::Password, {}, &is_given)
            .toStdString();
    if (!is_given) return false;
  }
  return true;
}

}  // namespace

int main(int argc, char** argv) {
  QApplication application(argc, argv);
  if (argc != 2) {
    std::cerr << "Usage: folvane-view FILE\n";
    return 2;
  }
  try {
    MainWindow window(argv[1]);
    if (!OpenAskingForPassword(window.Document(), argv[1])) {
      std::cerr << argv[1] << ": " << window.Document().OpenErrorText() << '\n';
      return 1;
    }
    window.ShowDocument();
    return application.exec();
  } catch (const std::exception& failure) {
    std::cerr << argv[1] << ": " << failure.what() << '\n';
    return 1;
  }
}
