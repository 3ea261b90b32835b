/*
 * Carries Qt's events into the engine and the engine's answers back to the screen. An input
 * handler translates its event into the engine's types and sends it inside Guarded, which then
 * runs the engine's due timers and sets engine_timer_ for the next one. Painting takes two steps:
 * PaintChanges lets the engine draw and marks the changed rectangles, and paintEvent copies these
 * from the engine's surface. Some hooks open dialogs that run an event loop of their own, so
 * handlers can be entered again before an earlier call has returned.
 */
#include "apps/folvane-view/panel_widget.h"

#include <QApplication>
#include <QBuffer>
#include <QClipboard>
#include <QFileDialog>
#include <QFontDialog>
#include <QKeyEvent>
#include <QMenu>
#include <QMessageBox>
#include <QMimeData>
#include <QPainter>
#include <QTextDocument>
#include <QUrl>

#include "apps/folvane-view/print_dialogs.h"

namespace {

using MouseKind = IqvMouseEvent::Kind;

IqvModifiers ModifiersOf(const QInputEvent& event) {
  return {event.modifiers().testFlag(Qt::ShiftModifier),
          event.modifiers().testFlag(Qt::ControlModifier)};
}

// Letters and digits keep their number, since Qt's codes for them are the ASCII ones: A is 65 and
// becomes IqvKey(65), so the engine's enum has to agree there. Other keys go through the table,
// and one that isn't in it becomes None, which keyPressEvent doesn't send.
IqvKeyEvent ToEngine(const QKeyEvent& event) {
  using enum IqvKey;
  // Qt reports Shift+Tab as Key_Backtab. It goes on as Tab, and the modifiers still tell the
  // direction.
  constexpr std::pair<int, IqvKey> keys[] = {
      {Qt::Key_Backspace, Backspace}, {Qt::Key_Tab, Tab},           {Qt::Key_Backtab, Tab},
      {Qt::Key_Return, Enter},        {Qt::Key_Enter, Enter},       {Qt::Key_Shift, Shift},
      {Qt::Key_Control, Control},     {Qt::Key_Escape, Escape},     {Qt::Key_Space, Space},
      {Qt::Key_PageUp, PageUp},       {Qt::Key_PageDown, PageDown}, {Qt::Key_End, End},
      {Qt::Key_Home, Home},           {Qt::Key_Left, Left},         {Qt::Key_Up, Up},
      {Qt::Key_Right, Right},         {Qt::Key_Down, Down},         {Qt::Key_Insert, Insert},
      {Qt::Key_Delete, Delete},       {Qt::Key_Plus, Plus},         {Qt::Key_Equal, Plus},
      {Qt::Key_Minus, Minus}};
  const int code = event.key();
  const bool is_plain = (code >= 'A' && code <= 'Z') || (code >= '0' && code <= '9');
  const auto known = std::ranges::find(keys, code, &std::pair<int, IqvKey>::first);
  return {is_plain                  ? IqvKey(code)
          : known != std::end(keys) ? known->second
                                    : None,
          ModifiersOf(event)};
}

Qt::CursorShape ShapeOf(IqvCursor cursor) {
  using enum IqvCursor;
  constexpr std::pair<IqvCursor, Qt::CursorShape> shapes[] = {{Arrow, Qt::ArrowCursor},
                                                              {Busy, Qt::BusyCursor},
                                                              {Text, Qt::IBeamCursor},
                                                              {Finger, Qt::PointingHandCursor},
                                                              {Hand, Qt::OpenHandCursor},
                                                              {Move, Qt::SizeAllCursor},
                                                              {SizeFalling, Qt::SizeFDiagCursor},
                                                              {SizeRising, Qt::SizeBDiagCursor},
                                                              {SizeAcross, Qt::SizeHorCursor},
                                                              {SizeDown, Qt::SizeVerCursor}};
  const auto known =
      std::ranges::find(shapes, cursor, &std::pair<IqvCursor, Qt::CursorShape>::first);
  // A cursor without an entry in the table shows as a cross.
  return known != std::end(shapes) ? known->second : Qt::CrossCursor;
}

// Reading and writing must both build the type here, or a format wouldn't be found again. The
// encoding keeps characters out that a type can't hold: "a b" ends in "a%20b".
QString MimeTypeOf(const std::string& format) {
  return "application/x-folvane-" + QUrl::toPercentEncoding(QString::fromStdString(format));
}

}  // namespace

PanelWidget::PanelWidget()
    : find_dialog_(this, [this](const IqvFindRequest& request) { Find(request); }) {
  setFocusPolicy(Qt::StrongFocus);
  // Without tracking, Qt would report moves only while a button is down.
  setMouseTracking(true);
  // Qt then leaves out clearing the background, so paintEvent has to cover the whole rectangle it
  // is asked for.
  setAttribute(Qt::WA_OpaquePaintEvent);
  // As both timers fire once per start, several calls of RequestPaint before the event loop runs
  // again end in a single PaintChanges.
  paint_timer_.setSingleShot(true);
  engine_timer_.setSingleShot(true);
  connect(&paint_timer_, &QTimer::timeout, [this] { Guarded([&] { PaintChanges(); }); });
  // The work is empty because Guarded itself runs the engine's timers after any work.
  connect(&engine_timer_, &QTimer::timeout, [this] { Guarded([] {}); });
}

// Work comes first, so that timers it has set in the engine already count in the wait. What is
// thrown ends up as a message to the user, or as a note in the find dialog during a search.
void PanelWidget::Guarded(const std::function<void()>& work) {
  try {
    work();
    // A negative wait means that there is nothing to wait for. Starting a timer that is already
    // running replaces its earlier wait.
    if (const int wait = RunTimers(); wait >= 0) engine_timer_.start(wait);
  } catch (const std::exception& failure) {
    ShowMessage(failure.what(), {});
  }
}

// ---- Pixels ----

void PanelWidget::PaintChanges() {
  // update() only marks the area; Qt calls paintEvent later, with the marked parts joined.
  for (const IqvRectangle& rect : Paint())
    update(rect.left, rect.top, rect.Width(), rect.Height());
}

void PanelWidget::paintEvent(QPaintEvent* event) {
  const IqvSurface surface = Surface();
  // An empty surface has nothing to draw, and its width of 0 would be the divisor below.
  if (surface.width == 0) return;
  // The image uses the engine's pixels in place, without a copy, so the surface must stay
  // unchanged until it is drawn. The height follows from the count: 480000 pixels at a width of
  // 800 make 600 rows.
  const QImage image(reinterpret_cast<const uchar*>(surface.pixels.data()), surface.width,
                     static_cast<int>(surface.pixels.size()) / surface.width, QImage::Format_RGB32);
  QPainter(this).drawImage(event->rect(), image, event->rect());
}

// ---- Mouse and keys ----

void PanelWidget::Forward(MouseKind kind, const QSinglePointEvent& event, int wheel) {
  const QPoint at = event.position().toPoint();
  // Noted before the engine is called, since that call may open a dialog, and events that arrive
  // meanwhile need the new state.
  if (kind == MouseKind::LeftDown || kind == MouseKind::LeftDoubleClick) is_pressed_ = true;
  if (kind == MouseKind::LeftUp) is_pressed_ = false;
  Guarded([&] { SendMouse({kind, at.x(), at.y(), ModifiersOf(event), wheel}); });
}

void PanelWidget::mousePressEvent(QMouseEvent* event) {
  if (event->button() == Qt::LeftButton) Forward(MouseKind::LeftDown, *event);
  if (event->button() == Qt::RightButton) Forward(MouseKind::RightDown, *event);
  if (event->button() == Qt::BackButton) Guarded([&] { SendAppCommand(IqvAppCommand::Backward); });
  if (event->button() == Qt::ForwardButton)
    Guarded([&] { SendAppCommand(IqvAppCommand::Forward); });
}

void PanelWidget::mouseReleaseEvent(QMouseEvent* event) {
  if (event->button() == Qt::LeftButton) Forward(MouseKind::LeftUp, *event);
  if (event->button() == Qt::RightButton) Forward(MouseKind::RightUp, *event);
}

void PanelWidget::mouseDoubleClickEvent(QMouseEvent* event) {
  // Qt sends a double click in place of the second press. For the other buttons it counts as that
  // press, or every second one of a quick series would be lost.
  if (event->button() != Qt::LeftButton) return mousePressEvent(event);
  Forward(MouseKind::LeftDoubleClick, *event);
}

void PanelWidget::mouseMoveEvent(QMouseEvent* event) {
  // A dialog that opened while the button was down has taken its release.
  if (is_pressed_ && !event->buttons().testFlag(Qt::LeftButton)) Forward(MouseKind::LeftUp, *event);
  Forward(MouseKind::Move, *event);
}

void PanelWidget::wheelEvent(QWheelEvent* event) {
  Forward(MouseKind::Wheel, *event, event->angleDelta().y());
}

void PanelWidget::leaveEvent(QEvent*) {
  Guarded([&] { SendMouse({MouseKind::Leave}); });
}

void PanelWidget::keyPressEvent(QKeyEvent* event) {
  const IqvKeyEvent key = ToEngine(*event);
  const QString text = event->text();
  // Return gives "\r", which isn't printable but belongs to the text. A surrogate starts a
  // character outside the first 65536, whose halves aren't printable one by one.
  const bool types =
      !text.isEmpty() && (text[0].isPrint() || text[0].isSurrogate() || text == "\r");
  // The key goes first, then its text: typing "a" sends IqvKey(65) and after it "a". With Control
  // held only the key is sent, so a shortcut types nothing.
  Guarded([&] {
    if (key.key != IqvKey::None) SendKeyDown(key);
    if (types && !key.held.control) SendText(text.toStdString());
  });
}

void PanelWidget::keyReleaseEvent(QKeyEvent* event) {
  // A key held down makes Qt send releases between the repeats. Only the last one, when the key
  // really comes up, reaches the engine.
  if (!event->isAutoRepeat()) Guarded([&] { SendKeyUp(ToEngine(*event)); });
}

// ---- Hooks ----

void PanelWidget::ShowCursor(IqvCursor cursor) {
  setCursor(ShapeOf(cursor));
}

// What a document says is never taken for markup.
void PanelWidget::ShowToolTip(const std::string& text) {
  setToolTip(text.empty() ? QString() : Qt::convertFromPlainText(QString::fromStdString(text)));
}

void PanelWidget::Beep() {
  QApplication::beep();
}

// Waits until the menu closes and answers the id of the chosen item. An id of 0 marks a separator,
// which can't be chosen, so 0 is free to mean that nothing was.
int PanelWidget::ShowMenu(const std::vector<IqvMenuItem>& items, int x, int y) {
  QMenu menu(this);
  for (const IqvMenuItem& item : items) {
    QAction* const action = menu.addAction(QString::fromStdString(item.text));
    action->setSeparator(item.id == 0);
    action->setData(item.id);
    action->setEnabled(item.enabled);
    // Must come before setChecked, which has no effect on an action that isn't checkable.
    action->setCheckable(item.checked);
    action->setChecked(item.checked);
  }
  const QAction* const chosen = menu.exec(mapToGlobal(QPoint(x, y)));
  return chosen ? chosen->data().toInt() : 0;
}

void PanelWidget::Find(const IqvFindRequest& request) {
  find_dialog_.ShowNote({});
  // Sends messages into the find dialog instead of a box over it. It stays set until Guarded has
  // returned, because Guarded may itself report a failure through ShowMessage.
  is_finding_ = true;
  Guarded([&] {
    SendFind(request);
    const QRect match = FindMatch();
    // FindMatch answers in the widget's coordinates; adding the global position of the widget's
    // corner turns them into those of the screen.
    find_dialog_.LeaveFree(match.translated(mapToGlobal(QPoint())));
  });
  is_finding_ = false;
}

void PanelWidget::ShowMessage(const std::string& text, const std::string& caption) {
  if (is_finding_) return find_dialog_.ShowNote(text);
  QMessageBox box(QMessageBox::Information, QString::fromStdString(caption),
                  QString::fromStdString(text), QMessageBox::Ok, this);
  box.setTextFormat(Qt::PlainText);
  box.exec();
}

bool PanelWidget::ChooseFont(IqvFontChoice& choice) {
  // A size of -1 asks Qt for its default, which stays when the choice has no size. The clamp is
  // only for the dialog: a weight of 0 shows as 100, yet choice keeps its 0 unless another weight
  // is picked.
  QFont font(QString::fromStdString(choice.face), -1, std::clamp(choice.weight, 100, 900),
             choice.italic);
  if (choice.points > 0) font.setPointSizeF(choice.points);
  font.setStrikeOut(choice.strike_out);
  QFontDialog dialog(font, this);
  // Taken before the dialog runs, as the state to compare with. If 10.5 points show up as 10 and
  // the user leaves them alone, both fonts say 10 and choice keeps its 10.5.
  const QFont shown = dialog.currentFont();
  if (dialog.exec() != QDialog::Accepted) return false;
  const QFont chosen = dialog.selectedFont();
  // In place of a face that only the document has, the dialog shows another one, in whole points.
  // Who just wants the text larger hasn't chosen that.
  if (chosen.family() != shown.family()) choice.face = chosen.family().toStdString();
  if (chosen.weight() != shown.weight()) choice.weight = chosen.weight();
  if (chosen.italic() != shown.italic()) choice.italic = chosen.italic();
  if (chosen.pointSizeF() != shown.pointSizeF()) choice.points = chosen.pointSizeF();
  choice.strike_out = chosen.strikeOut();
  return true;
}

bool PanelWidget::ChooseFile(IqvFileChoice& file) {
  // Qt answers an empty name when the user cancels, and this replaces the earlier path too.
  file.path = QFileDialog::getOpenFileName(this, QString::fromStdString(file.title),
                                           QString::fromStdString(file.folder),
                                           QString::fromStdString(file.filter))
                  .toStdString();
  return !file.path.empty();
}

bool PanelWidget::ChoosePrint(IqvPrintChoice& choice) {
  return RunPrintDialog(this, choice);
}

bool PanelWidget::SetUpPrinter(IqvPrinterChoice& choice) {
  return RunPrinterSetup(this, choice);
}

bool PanelWidget::ChooseTrays(IqvTrayChoice& choice) {
  return RunTrayDialog(this, choice);
}

bool PanelWidget::ShowFindDialog(bool with_replace) {
  find_dialog_.Show(with_replace);
  return true;
}

void PanelWidget::WriteClipboard(const IqvClipboardData& data) {
  // Collects all formats in one object, since each setMimeData replaces the whole clipboard. The
  // clipboard takes ownership of it, so it isn't deleted here.
  auto* const mime = new QMimeData;
  for (const auto& [format, bytes] : data) {
    if (format == IqvClipboardText) {
      mime->setText(QString::fromStdString(bytes));
    } else {
      mime->setData(MimeTypeOf(format), QByteArray::fromStdString(bytes));
    }
  }
  QApplication::clipboard()->setMimeData(mime);
}

std::optional<std::string> PanelWidget::ReadClipboard(const std::string& format) {
  const QClipboard* const clipboard = QApplication::clipboard();
  if (format == IqvClipboardText) return clipboard->text().toStdString();
  // Pictures are read through Qt's image, whatever format they were copied in, and handed on as a
  // PNG file. Without a picture on the clipboard the result is empty.
  if (format == IqvClipboardPicture) {
    QBuffer file;
    clipboard->image().save(&file, "PNG");
    return file.data().toStdString();
  }
  const QMimeData* const mime = clipboard->mimeData();
  return mime ? mime->data(MimeTypeOf(format)).toStdString() : std::string();
}
