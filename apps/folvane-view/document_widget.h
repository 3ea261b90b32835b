// One document in its view, with the rulers above and to the left and the scroll bars opposite. It
// answers what the document asks of a user.
#pragma once

#include "apps/folvane-view/panel_widget.h"

class DocumentWidget : public PanelWidget, private IqvGridCtrl {
 public:
  DocumentWidget();

  IqvDocument& Document() { return document_; }
  IqvReportView& View() { return view_; }
  // How often the document's scripts have had something to say.
  int AlertCount() const { return alert_count_; }

  int ScrollWindow(int x, int y) override { return view_.Scroll(x, y); }
  int FireClickHyperlinkHandler(Sender, IqvEventArgs& click) override;
  int FireAlertHandler(Sender, IqvAlertEventArgs& alert) override;
  int FireMouseDownHandler(Sender, IqvEventArgs& press) override;
  // Says below the document why it doesn't do what its user wants.
  void ExplainProtection();

 protected:
  void resizeEvent(QResizeEvent* event) override;
  void mouseDoubleClickEvent(QMouseEvent* event) override;
  QRect FindMatch() override;
  void PaintChanges() override;

 private:
  bool DoModal() override;
  int GridSteps() const override { return grid_step_; }

  IqvDocument document_{*this};
  IqvReportView view_{*this, document_};
  IqvScrollBar across_{*this, document_, ScrollBarPosition::POS_HORZ};
  IqvScrollBar down_{*this, document_, ScrollBarPosition::POS_VERT};
  IqvRulerBar top_ruler_{*this, view_, RulerBarPosition::POS_HORZ};
  IqvRulerBar left_ruler_{*this, view_, RulerBarPosition::POS_VERT};
  IqvRulerBar corner_{*this, view_, RulerBarPosition::POS_CORNER};
  int grid_step_ = 0;
  int alert_count_ = 0;
  bool has_told_loss_ = false;
  bool is_on_object_ = false;  // the last press of a button
};
