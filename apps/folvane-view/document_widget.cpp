/*
 * Lays out a document view with its rulers and scroll bars, and answers what the document reports:
 * a clicked link, an alert, a mouse press, lost page data. The constructor joins the parts once,
 * and each resize places them. A press is remembered in is_on_object_ for the double click that
 * may follow. Layout and search matches both count from ruler_depth, so the two must change
 * together.
 */
#include "apps/folvane-view/document_widget.h"

#include <QDesktopServices>
#include <QInputDialog>
#include <QMainWindow>
#include <QMessageBox>
#include <QStatusBar>
#include <QUrl>

constexpr int ruler_depth = 22;

DocumentWidget::DocumentWidget() {
  view_.Create({});
  document_.SetView(&view_);
  view_.SetHorzScrollBar(&across_);
  view_.SetVertScrollBar(&down_);
  view_.SetHorzRulerBar(&top_ruler_);
  view_.SetVertRulerBar(&left_ruler_);
  view_.SetGridCtrlInterface(this);
  view_.SetFocus();
}

void DocumentWidget::resizeEvent(QResizeEvent*) {
  constexpr int ruler = ruler_depth, bar = 16;
  // A widget 1000 pixels wide leaves 1000 - 22 - 16 = 962 for the view. Each scroll bar also runs
  // along the end of a ruler but stops where the other begins, which leaves a square of 16 pixels
  // free at the lower right.
  const int inner_width = width() - ruler - bar, inner_height = height() - ruler - bar;
  Guarded([&] {
    Resize(width(), height());
    corner_.MoveWindow(0, 0, ruler, ruler);
    top_ruler_.MoveWindow(ruler, 0, inner_width, ruler);
    left_ruler_.MoveWindow(0, ruler, ruler, inner_height);
    across_.MoveWindow(0, ruler + inner_height, ruler + inner_width, bar);
    down_.MoveWindow(ruler + inner_width, 0, bar, ruler + inner_height);
    view_.MoveWindow(ruler, ruler, inner_width, inner_height);
    Paint();  // Qt shows all of it next
  });
}

// A document may name any address, and the system would start a program for most kinds.
int DocumentWidget::FireClickHyperlinkHandler(Sender, IqvEventArgs& click) {
  const QString link = QString::fromStdString(click.hyperlink);
  const QUrl address(link.startsWith("www.") ? "https://" + link : link);
  if (!address.isValid() || !QStringList{"http", "https", "mailto"}.contains(address.scheme())) {
    ShowMessage("Only links to the web and to mail addresses are opened:\n" + click.hyperlink,
                "Link");
    return 0;
  }
  QMessageBox box(QMessageBox::Question, "Link", "Open this link?\n" + address.toEncoded(),
                  QMessageBox::Yes | QMessageBox::No, this);
  box.setTextFormat(Qt::PlainText);
  box.setDefaultButton(QMessageBox::No);
  return box.exec() == QMessageBox::Yes && QDesktopServices::openUrl(address);
}

// Icons, buttons and answers have the numbers that scripts know.
int DocumentWidget::FireAlertHandler(Sender, IqvAlertEventArgs& alert) {
  using Box = QMessageBox;
  // MainWindow::MayLeave compares this count before and after it takes in typed text.
  ++alert_count_;
  constexpr Box::Icon icons[] = {Box::Critical, Box::Warning, Box::Question, Box::Information};
  const Box::StandardButtons buttons[] = {Box::Ok, Box::Ok | Box::Cancel, Box::Yes | Box::No,
                                          Box::Yes | Box::No | Box::Cancel};
  // Both numbers are clamped to the tables: a type of 7 becomes 3, which is Yes, No and Cancel.
  Box box(icons[std::clamp(alert.icon, 0, 3)], QString::fromStdString(alert.title),
          QString::fromStdString(alert.message), buttons[std::clamp(alert.type, 0, 3)], this);
  box.setTextFormat(Qt::PlainText);
  const int chosen = box.exec();
  return chosen == Box::Ok ? 1 : chosen == Box::No ? 3 : chosen == Box::Yes ? 4 : 2;
}

int DocumentWidget::FireMouseDownHandler(Sender, IqvEventArgs& press) {
  is_on_object_ = static_cast<bool>(press.qvObject);
  return IqvNoAnswer;
}

// Who reads hits no content, and may well try to change it.
void DocumentWidget::mouseDoubleClickEvent(QMouseEvent* event) {
  PanelWidget::mouseDoubleClickEvent(event);
  Guarded([&] {
    if (!is_on_object_ && !document_.CanModify()) ExplainProtection();
  });
}

void DocumentWidget::ExplainProtection() {
  constexpr int milliseconds = 10'000;
  if (const auto* const main = qobject_cast<QMainWindow*>(window())) {
    main->statusBar()->showMessage("This document is protected: it may be read, but not changed.",
                                   milliseconds);
  }
}

QRect DocumentWidget::FindMatch() {
  const IqvDocument::TextMatch match = document_.LastMatch();
  if (match.page_number == 0) return {};
  const IqvRectangle page = view_.GetScreenCoordinates(document_.GetPage(match.page_number).Name());
  // With a zoom of 100, 1440 twips become 1440 * 100 / 2000 = 72 pixels.
  const auto pixels = [&](int twips) { return twips * document_.ZoomFactor() / 2000; };
  QRect all;
  for (const IqvRectangle& rect : match.rectangles) {
    // The view starts one ruler's depth from the widget's edges, hence the shift. Uniting with the
    // null rectangle at first adds nothing, so the result just spans the parts of the match.
    all |= QRect(ruler_depth + page.left + pixels(rect.left),
                 ruler_depth + page.top + pixels(rect.top), pixels(rect.Width()),
                 pixels(rect.Height()));
  }
  return all;
}

// A page whose bytes are lost would pass for an empty one.
void DocumentWidget::PaintChanges() {
  PanelWidget::PaintChanges();
  if (has_told_loss_) return;
  const std::string loss = document_.ReadErrorText();
  // Set before the message, so that a paint that comes while it is up doesn't tell the loss again.
  has_told_loss_ = !loss.empty();
  if (has_told_loss_) ShowMessage("Some pages can't be shown: " + loss + ".", "Not complete");
}

bool DocumentWidget::DoModal() {
  bool is_given = false;
  // On Cancel, getInt returns the number it started with, so grid_step_ then holds the view's
  // present step.
  grid_step_ = QInputDialog::getInt(
      this, "Grid Spacing", "Twips (0 for no grid):", view_.GridStep(), 0, 14400, 20, &is_given);
  return is_given;
}
