// The dialog for finding and replacing. It stays open, and hands on each press of its buttons.
#pragma once

#include <QDialog>
#include <functional>

#include "managed/folvane.h"

class QFormLayout;
class QLabel;
class QLineEdit;

class FindDialog : public QDialog {
 public:
  using Request = Varkel::Folvane::IqvFindRequest;

  FindDialog(QWidget* parent, const std::function<void(const Request&)>& send);
  void Show(bool with_replace);
  // What came of the last press.
  void ShowNote(const std::string& text);
  // Moves beside a place on the screen that it covers.
  void LeaveFree(const QRect& place);

 private:
  QFormLayout* form_;
  QLineEdit* text_;
  QLineEdit* replacement_;
  QLabel* note_;
  std::vector<QWidget*> replace_buttons_;
};
