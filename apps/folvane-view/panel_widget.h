// The engine's panel as a widget: it hands on mouse and keys, shows the pixels, and answers the
// hooks with Qt's menus, dialogs and clipboard. It knows nothing of what is shown in it.
#pragma once

#include <QSinglePointEvent>
#include <QTimer>
#include <QWidget>

#include "apps/folvane-view/find_dialog.h"
#include "managed/folvane.h"

using namespace Varkel::Folvane;

class PanelWidget : public QWidget, public IqvPanel {
 public:
  PanelWidget();

  // Every call into the engine from an event of Qt goes through this, for Qt lets nothing be
  // thrown.
  void Guarded(const std::function<void()>& work);

  void RequestPaint() override { paint_timer_.start(0); }
  void ShowCursor(IqvCursor cursor) override;
  void ShowToolTip(const std::string& text) override;
  void Beep() override;
  int ShowMenu(const std::vector<IqvMenuItem>& items, int x, int y) override;
  void ShowMessage(const std::string& text, const std::string& caption) override;
  bool ChooseFont(IqvFontChoice& font) override;
  bool ChooseFile(IqvFileChoice& file) override;
  bool ChoosePrint(IqvPrintChoice& choice) override;
  bool SetUpPrinter(IqvPrinterChoice& choice) override;
  bool ChooseTrays(IqvTrayChoice& choice) override;
  bool ShowFindDialog(bool with_replace) override;
  void WriteClipboard(const IqvClipboardData& data) override;
  std::optional<std::string> ReadClipboard(const std::string& format) override;

 protected:
  // Where the last search has ended, in the widget; invalid without a match.
  virtual QRect FindMatch() { return {}; }
  virtual void PaintChanges();
  void paintEvent(QPaintEvent* event) override;
  void mousePressEvent(QMouseEvent* event) override;
  void mouseReleaseEvent(QMouseEvent* event) override;
  void mouseDoubleClickEvent(QMouseEvent* event) override;
  void mouseMoveEvent(QMouseEvent* event) override;
  void wheelEvent(QWheelEvent* event) override;
  void leaveEvent(QEvent* event) override;
  void keyPressEvent(QKeyEvent* event) override;
  void keyReleaseEvent(QKeyEvent* event) override;
  bool focusNextPrevChild(bool) override { return false; }  // Tab belongs to the fields

 private:
  void Forward(IqvMouseEvent::Kind kind, const QSinglePointEvent& event, int wheel = 0);
  void Find(const IqvFindRequest& request);

  QTimer paint_timer_;
  QTimer engine_timer_;
  FindDialog find_dialog_;
  bool is_pressed_ = false;  // the left button, as the engine knows it
  bool is_finding_ = false;
};
