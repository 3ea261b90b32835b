/*
 * Collects a text, its replacement and the case option, and passes them to the given function at
 * each press of a button; it does no searching itself. One dialog serves for finding and for
 * replacing, as Show switches the parts that only replacing needs. Closing merely hides it, so the
 * texts are still there at the next Show.
 */
#include "apps/folvane-view/find_dialog.h"

#include <QCheckBox>
#include <QDialogButtonBox>
#include <QFormLayout>
#include <QLabel>
#include <QLineEdit>
#include <QPushButton>
#include <QScreen>

FindDialog::FindDialog(QWidget* parent, const std::function<void(const Request&)>& send)
    : QDialog(parent),
      form_(new QFormLayout(this)),
      text_(new QLineEdit),
      replacement_(new QLineEdit),
      note_(new QLabel) {
  auto* const match_case = new QCheckBox("Match &case");
  auto* const buttons = new QDialogButtonBox(QDialogButtonBox::Close);
  form_->addRow("Fi&nd what:", text_);
  form_->addRow("Re&place with:", replacement_);
  form_->addRow(match_case);
  form_->addRow(note_);
  form_->addRow(buttons);
  const auto add = [&](const char* title, Request::Kind kind) {
    QPushButton* const button = buttons->addButton(title, QDialogButtonBox::ActionRole);
    // Copies the function and the pointers, for the constructor's own variables are gone when a
    // button is pressed. The fields are read at the press, not here.
    connect(button, &QPushButton::clicked, [=, this] {
      send({kind, text_->text().toStdString(), replacement_->text().toStdString(),
            match_case->isChecked()});
    });
    return button;
  };
  add("&Find Next", Request::Kind::FindNext)->setDefault(true);
  replace_buttons_ = {add("&Replace", Request::Kind::Replace),
                      add("Replace &All", Request::Kind::ReplaceAll)};
  connect(buttons, &QDialogButtonBox::rejected, this, &QDialog::hide);
}

void FindDialog::Show(bool with_replace) {
  setWindowTitle(with_replace ? "Replace" : "Find");
  // Takes the row's label along with the field. A hidden replacement keeps its text, which still
  // goes into each request.
  form_->setRowVisible(replacement_, with_replace);
  for (QWidget* const button : replace_buttons_)
    button->setVisible(with_replace);
  ShowNote({});
  show();
  activateWindow();
  text_->selectAll();
  text_->setFocus();
}

void FindDialog::ShowNote(const std::string& text) {
  note_->setText(QString::fromStdString(text));
}

void FindDialog::LeaveFree(const QRect& place) {
  // The frame is measured, since move() places a window by its frame.
  const QRect now = frameGeometry(), room = screen()->availableGeometry();
  constexpr int distance = 20;
  const QRect taken = place.adjusted(-distance, -distance, distance, distance);
  if (!isVisible() || !place.isValid() || !now.intersects(taken)) return;
  // Tried in order: below, above, right, left. bottom() is the last row inside, hence the + 1: a
  // place at y 100 with height 30 ends at 129, with the distance at 149, and the dialog goes to
  // 150. If it fits nowhere on the screen, it stays.
  const QPoint beside[] = {{now.x(), taken.bottom() + 1},
                           {now.x(), taken.top() - now.height()},
                           {taken.right() + 1, now.y()},
                           {taken.left() - now.width(), now.y()}};
  for (const QPoint& corner : beside) {
    if (room.contains(QRect(corner, now.size()))) return move(corner);
  }
}
