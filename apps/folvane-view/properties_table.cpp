/*
 * Shows one object's attributes in rows and writes an edited cell back to the object. SetObject
 * and a choice in the name list both lead to Fill, which builds all rows anew. An edit leads to
 * Store, which sets the attribute, refreshes the document and has Fill run again a little later.
 * Rows are tied to attributes by the name in their first column, not by their number, because some
 * attributes get no row.
 */
#include "apps/folvane-view/properties_table.h"

#include <QComboBox>
#include <QHeaderView>
#include <QTableWidget>
#include <QVBoxLayout>

namespace {

// Bits of an attribute's options.
constexpr std::uint32_t hidden_attribute = 1, read_only_attribute = 2;

// Values of other kinds have no text that could be typed in, so Fill leaves their attributes out.
bool CanBeTyped(const IqvValue& value) {
  const IqvValue::Variant& held = value.Get();
  return std::holds_alternative<bool>(held) || std::holds_alternative<int>(held) ||
         std::holds_alternative<double>(held) || std::holds_alternative<std::string>(held);
}

// Colours are typed in hexadecimal.
QString AsTyped(const IqvAttribute& attribute) {
  // The cast to unsigned avoids a minus sign: -1 shows as FFFFFFFF, and 255 as FF, without leading
  // zeros.
  if (attribute.Type() == IqvAttributeType::Color)
    return QString::number(static_cast<std::uint32_t>(attribute.Value().ToInt()), 16).toUpper();
  return QString::fromStdString(attribute.Value().ToString());
}

}  // namespace

PropertiesTable::PropertiesTable(const Guard& guard)
    : QDockWidget("Properties"), names_(new QComboBox), table_(new QTableWidget(0, 2)) {
  setWidget(new QWidget);
  auto* const layout = new QVBoxLayout(widget());
  layout->addWidget(names_);
  layout->addWidget(table_);
  table_->setHorizontalHeaderLabels({"Attribute", "Value"});
  table_->horizontalHeader()->setStretchLastSection(true);
  table_->verticalHeader()->hide();
  // The guard is copied into the connection, because the reference given to the constructor may
  // end before the table does.
  connect(table_, &QTableWidget::cellChanged, [=, this](int row) { guard([&] { Store(row); }); });
  // textActivated comes only from the user, so Fill can select a name without setting the object
  // again.
  connect(names_, &QComboBox::textActivated, [=, this](const QString& name) {
    guard([&] {
      if (IqvDocument* const document = object_.GetDocument())
        SetObject(document->ObjectByName(name.toStdString()));
    });
  });
}

void PropertiesTable::InitObjectList() {
  names_->clear();
}

void PropertiesTable::AddObject(const std::string& name) {
  names_->addItem(QString::fromStdString(name));
}

void PropertiesTable::SetObject(const IqvObject& object) {
  object_ = object;
  Fill();
}

void PropertiesTable::Fill() {
  // Filling changes cells too, and without this each of them would be taken for an edit and
  // stored.
  const QSignalBlocker quiet(table_);
  table_->setRowCount(0);
  if (!object_.IsAlive()) return;
  // A name missing from the list gives -1, which leaves nothing selected.
  names_->setCurrentIndex(names_->findText(QString::fromStdString(object_.Name())));
  const bool may_change = object_.GetDocument()->CanModify();
  const bool is_locked = object_.IsOnLockedPage(),
             is_page = object_.Type() == IqvObjectType::qvObjectTypePage;
  for (int index = 0; index < object_.AttributeCount(); ++index) {
    const IqvAttribute attribute = object_.AttributeByIndex(index);
    if (attribute.Options() & hidden_attribute || !CanBeTyped(attribute.Value())) continue;
    auto* const name = new QTableWidgetItem(QString::fromStdString(attribute.Name()));
    auto* const value = new QTableWidgetItem(AsTyped(attribute));
    name->setFlags(Qt::ItemIsEnabled);
    name->setToolTip(QString::fromStdString(attribute.HelpString()));
    value->setToolTip(QString::fromStdString(attribute.Values()));
    // On a locked page everything is fixed except the page's own "Locked", or the page could never
    // be unlocked here.
    const bool is_kept = is_locked && !(is_page && attribute.Name() == "Locked");
    if (!may_change || is_kept || attribute.Options() & read_only_attribute)
      value->setFlags(Qt::NoItemFlags);
    const int row = table_->rowCount();
    table_->insertRow(row);
    table_->setItem(row, 0, name);
    table_->setItem(row, 1, value);
  }
}

void PropertiesTable::Store(int row) {
  if (object_.IsAlive()) {
    object_.Attribute(table_->item(row, 0)->text().toStdString())
        .SetValue(table_->item(row, 1)->text().toStdString());
    // Makes the document show the new value.
    object_.GetDocument()->Refresh();
  }
  // Others may have changed with it. The table is still at work on this cell.
  QTimer::singleShot(0, this, [this] { Fill(); });
}
