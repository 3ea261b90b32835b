// The attributes of one object as a table, in a dock beside the document. Values are typed in as
// texts.
#pragma once

#include <QDockWidget>

#include "apps/folvane-view/panel_widget.h"

class QComboBox;
class QTableWidget;

class PropertiesTable : public QDockWidget, public IqvPropertiesCtrl {
 public:
  // Every call into the engine goes through the guard (PanelWidget::Guarded).
  using Guard = std::function<void(const std::function<void()>& work)>;
  explicit PropertiesTable(const Guard& guard);

  void SetObject(const IqvObject& object) override;
  void InitObjectList() override;
  void AddObject(const std::string& name) override;
  bool AlwaysVisible() const override { return true; }
  void DoModal() override { show(); }  // it stands beside the document in any case
  void DoModeless() override { show(); }

 private:
  void Fill();
  void Store(int row);

  IqvObject object_;
  QComboBox* names_;
  QTableWidget* table_;
};
