// folvane-view FILE: shows a document in a window, where it can be read, filled and edited.
#include <QApplication>
#include <iostream>

#include "apps/folvane-view/main_window.h"

int main(int argc, char** argv) {
  QApplication application(argc, argv);
  if (argc != 2) {
    std::cerr << "Usage: folvane-view FILE\n";
    return 2;
  }
  try {
    MainWindow window;
    const std::string failure = window.Open(argv[1]);
    if (failure.empty()) return application.exec();
    std::cerr << argv[1] << ": " << failure << '\n';
  } catch (const std::exception& failure) {
    std::cerr << argv[1] << ": " << failure.what() << '\n';
  }
  return 1;
}
