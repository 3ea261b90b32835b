// The dialog for finding and replacing. It stays open, and hands on each press of its buttons.
#pragma once

#include <QDialog>
#include <functional>

#include "managed/folvane.h"

class QFormLayout;
class QLineEdit;

class FindDialog : public QDialog {
 public:
  using Request = Varkel::Folvane::IqvFindRequest;

  FindDialog(QWidget* parent, const std::function<void(const Request&)>& send);
  void Show(bool with_replace);

 private:
  QFormLayout* form_;
  QLineEdit* text_;
  QLineEdit* replacement_;
  std::vector<QWidget*> replace_buttons_;
};
