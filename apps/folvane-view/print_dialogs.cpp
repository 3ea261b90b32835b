/*
 * Builds the printing dialogs from a common form whose controls write straight into the caller's
 * choice. The dialog functions add their rows, connect what depends on another row, and then call
 * Run, which waits for the user. Edits therefore reach the choice while the dialog is still open
 * and aren't taken back on Cancel; only the answer false tells that they don't count. The print
 * dialog holds a few values in locals until OK, then asks for a file name or about pages that are
 * too large.
 */
#include "apps/folvane-view/print_dialogs.h"

#include <QCheckBox>
#include <QComboBox>
#include <QDialog>
#include <QDialogButtonBox>
#include <QFormLayout>
#include <QMessageBox>
#include <QPushButton>
#include <QSpinBox>

#include "apps/folvane-view/file_dialogs.h"

using namespace Varkel::Folvane;

namespace {

// Each of its controls keeps one value up to date.
class FormDialog : public QDialog {
 public:
  FormDialog(QWidget* parent, const QString& title) : QDialog(parent) { setWindowTitle(title); }

  // For a choice kept as a place in the list, counted from 0. The connection holds a reference, so
  // the variable must outlive the dialog; this goes for the other controls too.
  QComboBox* AddList(const char* label, const std::vector<std::string>& items, int& place) {
    QComboBox* const list = AddList(label, items);
    list->setCurrentIndex(place);
    connect(list, &QComboBox::currentIndexChanged, [&place](int now) { place = now; });
    return list;
  }
  void AddList(const char* label, const std::vector<std::string>& items, std::string& text) {
    QComboBox* const list = AddList(label, items);
    list->setCurrentText(QString::fromStdString(text));
    // A text that isn't among the items leaves the first item selected, and the variable must
    // follow what is shown. With "A" and "B" in the list, an unknown "C" becomes "A" even if the
    // user touches nothing.
    text = list->currentText().toStdString();
    connect(list, &QComboBox::currentTextChanged,
            [&text](const QString& now) { text = now.toStdString(); });
  }
  void AddNumber(const char* label, int least, int most, int& number) {
    auto* const box = new QSpinBox;
    box->setRange(least, most);
    box->setValue(number);
    connect(box, &QSpinBox::valueChanged, [&number](int now) { number = now; });
    form_->addRow(label, box);
  }
  // Bound to no variable, for a caller that reads the box itself, as the print dialog does for its
  // third state.
  QCheckBox* AddSwitch(const char* label) {
    auto* const box = new QCheckBox(label);
    form_->addRow(box);
    return box;
  }
  void AddSwitch(const char* label, bool& is_on) {
    QCheckBox* const box = AddSwitch(label);
    box->setChecked(is_on);
    connect(box, &QCheckBox::toggled, [&is_on](bool now) { is_on = now; });
  }
  QPushButton* AddButton(const char* label, const std::function<void()>& work) {
    auto* const button = new QPushButton(label);
    // Otherwise Enter in another control could press this button instead of OK.
    button->setAutoDefault(false);
    connect(button, &QPushButton::clicked, work);
    form_->addRow("", button);
    return button;
  }

  // Puts OK and Cancel below the rows added so far, so it comes after all of them, and once per
  // dialog.
  bool Run() {
    auto* const buttons = new QDialogButtonBox(QDialogButtonBox::Ok | QDialogButtonBox::Cancel);
    connect(buttons, &QDialogButtonBox::accepted, this, &QDialog::accept);
    connect(buttons, &QDialogButtonBox::rejected, this, &QDialog::reject);
    form_->addRow(buttons);
    return exec() == Accepted;
  }

 private:
  QComboBox* AddList(const char* label, const std::vector<std::string>& items) {
    auto* const list = new QComboBox;
    for (const std::string& item : items)
      list->addItem(QString::fromStdString(item));
    // The form ties the label to the list, so the letter behind "&" leads to the list.
    form_->addRow(label, list);
    return list;
  }

  // Belongs to the dialog, as do the controls once their rows are added, so nothing here is
  // deleted by hand.
  QFormLayout* form_ = new QFormLayout(this);
};

// With an empty one first, which leaves the choice to the printer.
std::vector<std::string> OrNone(std::vector<std::string> names) {
  // The list is a copy, so the caller's own stays as it is: "Upper", "Lower" gives "", "Upper",
  // "Lower".
  names.emplace(names.begin());
  return names;
}

std::vector<std::string> NamesOf(const std::vector<IqvTrayChoice::Item>& items) {
  std::vector<std::string> names;
  for (const IqvTrayChoice::Item& item : items)
    names.push_back(item.name);
  return names;
}

// "Fit to paper" shows all of them. False when the user would rather not print.
bool AskAboutCutPages(QWidget* parent, IqvPrintChoice& choice) {
  const std::vector<int> pages = choice.list_cut_pages(choice);
  if (pages.empty()) return true;
  // Names just the first page and counts the rest: pages 3, 5 and 8 give "Page 3 and 2 more are
  // larger".
  QString which = QString("Page %1").arg(pages[0]);
  if (pages.size() > 1) which += QString(" and %1 more").arg(pages.size() - 1);
  QMessageBox box(QMessageBox::Warning, "Larger than the paper",
                  which + (pages.size() == 1 ? " is" : " are") + " larger than the paper of " +
                      QString::fromStdString(choice.printer) +
                      ". What reaches beyond it would not be printed.",
                  QMessageBox::Cancel, parent);
  box.setTextFormat(Qt::PlainText);
  QPushButton* const fit = box.addButton("&Fit to Paper", QMessageBox::AcceptRole);
  const QPushButton* const as_is = box.addButton("&Print Anyway", QMessageBox::DestructiveRole);
  box.setDefaultButton(fit);
  box.exec();
  if (box.clickedButton() == fit) choice.fit_to_paper = true;
  // Cancel, and closing the box, match neither button and so answer false.
  return box.clickedButton() == fit || box.clickedButton() == as_is;
}

}  // namespace

bool RunPrintDialog(QWidget* parent, IqvPrintChoice& choice) {
  constexpr int most_copies = 999, most_cells = 16;
  constexpr int manual = static_cast<int>(IqvPrintChoice::Trays::Manual);
  // Without any printer a file is the only way to print, so the switch starts on.
  bool to_file = !choice.file.empty() || choice.printers.empty();
  int trays = static_cast<int>(choice.trays);

  FormDialog dialog(parent, "Print");
  dialog.AddList("&Name:", choice.printers, choice.printer);
  // The list above keeps choice.printer up to date, so this works on the printer selected at the
  // moment of the click.
  dialog.AddButton("&Properties...", [&] { choice.set_up_printer(choice.printer); });
  dialog.AddSwitch("Print to fi&le", to_file);
  dialog.AddNumber("Pages &from:", choice.least_page, choice.most_page, choice.first_page);
  dialog.AddNumber("&to:", choice.least_page, choice.most_page, choice.last_page);
  dialog.AddNumber("&Copies:", 1, most_copies, choice.copies);
  dialog.AddSwitch("Collat&e", choice.collate);
  QCheckBox* const fit = dialog.AddSwitch("F&it to paper");
  // The middle state stands for a choice that has no value. Setting it also lets the user come
  // back to it by clicking; a box that starts on or off has only these two states.
  fit->setCheckState(!choice.fit_to_paper   ? Qt::PartiallyChecked
                     : *choice.fit_to_paper ? Qt::Checked
                                            : Qt::Unchecked);
  dialog.AddSwitch("Print as i&mage", choice.as_image);
  // The place in the list is cast to Trays after OK, so the order of these texts must follow the
  // values of that enum.
  QComboBox* const selection =
      dialog.AddList("Tray &selection:", {"PDF setting", "Automatic", "Manual"}, trays);
  QPushButton* const assign =
      dialog.AddButton("&...", [&] { choice.assign_trays(choice.printer); });
  // The signal below comes only with a change, so the first state has to be set here.
  assign->setEnabled(trays == manual);
  QObject::connect(selection, &QComboBox::currentIndexChanged,
                   [assign](int now) { assign->setEnabled(now == manual); });
  dialog.AddNumber("Ro&ws", 1, most_cells, choice.rows);
  dialog.AddNumber("C&olumns", 1, most_cells, choice.columns);
  if (!dialog.Run()) return false;

  choice.trays = static_cast<IqvPrintChoice::Trays>(trays);
  // Cleared first, so that the middle state leaves no value behind.
  choice.fit_to_paper.reset();
  if (fit->checkState() != Qt::PartiallyChecked) choice.fit_to_paper = fit->isChecked();
  if (!to_file) {
    choice.file.clear();
    // Comes after the fields are up to date, since the list of cut pages is worked out from
    // choice.
    return AskAboutCutPages(parent, choice);
  }
  // Backing out of the file name leaves choice.file empty and cancels the printing.
  const auto file = AskForNewName(parent, "Print to file", choice.file);
  choice.file = file.value_or("").string();
  return file.has_value();
}

bool RunPrinterSetup(QWidget* parent, IqvPrinterChoice& choice) {
  FormDialog dialog(parent, QString::fromStdString(choice.printer));
  dialog.AddList("&Paper:", choice.papers, choice.paper);
  dialog.AddSwitch("&Landscape", choice.landscape);
  dialog.AddList("&Tray:", OrNone(choice.trays), choice.tray);
  dialog.AddList("&Media type:", OrNone(choice.media_types), choice.media_type);
  // choice.sides is the place in this list, so 0 leaves it to the printer. A printer that has no
  // two sides still shows the row, but disabled.
  dialog
      .AddList("&Sides:", {"Printer default", "One side", "Both, long edge", "Both, short edge"},
               choice.sides)
      ->setEnabled(choice.has_two_sides);
  return dialog.Run();
}

bool RunTrayDialog(QWidget* parent, IqvTrayChoice& choice) {
  int paper = 0, tray = 0;  // places in their lists
  FormDialog dialog(parent, "Paper Tray Assignment");
  QComboBox* const papers = dialog.AddList("Paper &format", NamesOf(choice.papers), paper);
  QComboBox* const trays = dialog.AddList("Printer &tray", NamesOf(choice.trays), tray);
  // Shows the tray of the selected paper. A paper without an assignment looks for the tray
  // numbered 0. It reads choice.papers at once, so there must be at least one paper.
  const auto show_tray = [&] {
    const auto assigned = choice.tray_of_paper.find(choice.papers[paper].number);
    const int number = assigned != choice.tray_of_paper.end() ? assigned->second : 0;
    const auto item = std::ranges::find(choice.trays, number, &IqvTrayChoice::Item::number);
    if (item != choice.trays.end()) trays->setCurrentIndex(int(item - choice.trays.begin()));
  };
  show_tray();
  // Qt calls the connected functions in the order of their connection. The one from AddList came
  // first, so paper already has its new value when show_tray reads it.
  QObject::connect(papers, &QComboBox::currentIndexChanged, show_tray);
  // activated comes only from the user. With currentIndexChanged, show_tray would store an
  // assignment merely by showing another paper.
  QObject::connect(trays, &QComboBox::activated, [&](int now) {
    choice.tray_of_paper[choice.papers[paper].number] = choice.trays[now].number;
  });
  return dialog.Run();
}
