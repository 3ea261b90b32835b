#include "apps/folvane-view/main_window.h"

#include <QMenuBar>
#include <QScreen>
#include <QStatusBar>

#include "apps/folvane-view/properties_table.h"

namespace {

using enum IqvCommandTool;

struct MenuEntry {
  const char* text = nullptr;  // null: a separator
  IqvCommandTool command = qvCommandToolUnknown;
  const char* shortcut = "";
};
struct CommandMenu {
  const char* title;
  std::vector<MenuEntry> entries;
};

// clang-format off
const CommandMenu command_menus[] = {
    {"&Edit", {
        {"&Undo", qvCommandToolUndo, "Ctrl+Z"}, {"&Redo", qvCommandToolRedo, "Ctrl+Y"}, {},
        {"Cu&t", qvCommandToolCut, "Ctrl+X"}, {"&Copy", qvCommandToolCopy, "Ctrl+C"},
        {"&Paste", qvCommandToolPaste, "Ctrl+V"}, {"&Delete", qvCommandToolDelete}, {},
        {"&Find...", qvCommandToolSearch, "Ctrl+F"}, {"R&eplace...", qvCommandToolReplace, "Ctrl+H"}, {},
        {"&Activate", qvCommandToolActivate, "F2"}, {"Pr&operties", qvCommandToolProperties, "F4"},
        {"Pa&ge Properties", qvCommandToolPageProperties},
        {"Docu&ment Properties", qvCommandToolDocumentProperties}}},
    {"&View", {
        {"Zoom &In", qvCommandToolZoomIn}, {"Zoom &Out", qvCommandToolZoomOut}, {},
        {"&Grid Lines", qvCommandToolViewGrids}, {"Grid &Spacing...", qvCommandToolGridSpacing}, {}}},
    {"&Mode", {
        {"&Run", qvCommandToolRunDocument, "F5"}, {"&Design", qvCommandToolDesignMode, "F6"},
        {"&Annotate", qvCommandToolAnnotationMode, "F7"}}},
    {"&Page", {
        {"&First", qvCommandToolPageHome}, {"&Previous", qvCommandToolPageUp},
        {"&Next", qvCommandToolPageDown}, {"&Last", qvCommandToolPageEnd}, {},
        {"&Insert", qvCommandToolInsertPage}, {"&Append", qvCommandToolAppendPage},
        {"D&uplicate", qvCommandToolDuplicatePage}, {"&Delete", qvCommandToolDeletePage}, {},
        {"Rotate L&eft", qvCommandToolRotateLeft}, {"Rotate &Right", qvCommandToolRotateRight}}},
    {"&Tools", {
        {"&Select", qvCommandToolSelect}, {"&Hand", qvCommandToolPanningMode},
        {"&Zoom Glass", qvCommandToolZoomGlass}, {},
        {"&Line", qvCommandToolLine}, {"&Arrow", qvCommandToolArrow}, {"&Frame", qvCommandToolFrame},
        {"&Round Frame", qvCommandToolRoundFrame}, {"&Ellipse", qvCommandToolEllipse},
        {"&Polygon", qvCommandToolPolygon}, {"Freehan&d", qvCommandToolFreehand},
        {"&Text", qvCommandToolLabel}, {"P&icture", qvCommandToolPicture},
        {"&Barcode", qvCommandToolBarcode}, {"Table", qvCommandToolTable}, {},
        {"Te&xt Field", qvCommandToolField}, {"&Check Box", qvCommandToolCheckBox},
        {"Ch&oice", qvCommandToolSelection}, {},
        {"Sticky &Note", qvCommandToolStickyNote}, {"Hi&ghlight", qvCommandToolHighlight}}},
    {"F&ormat", {
        {"&Bold", qvCommandToolBold, "Ctrl+B"}, {"&Italic", qvCommandToolItalic, "Ctrl+I"},
        {"&Underline", qvCommandToolUnderline, "Ctrl+U"}, {"&Font...", qvCommandToolFont}, {},
        {"&Left", qvCommandToolAlignLeft}, {"&Center", qvCommandToolAlignCenter},
        {"&Right", qvCommandToolAlignRight}, {"&Justify", qvCommandToolAlignJustify}}},
    {"&Arrange", {
        {"Bring to &Front", qvCommandToolBringForward}, {"Send to Bac&k", qvCommandToolBringBackward}, {},
        {"&Left Edges", qvCommandToolAlignLeftEdges}, {"&Right Edges", qvCommandToolAlignRightEdges},
        {"&Top Edges", qvCommandToolAlignTopEdges}, {"&Bottom Edges", qvCommandToolAlignBottomEdges},
        {"&Horizontal Centers", qvCommandToolAlignHorizontalCenters},
        {"&Vertical Centers", qvCommandToolAlignVerticalCenters}, {},
        {"Same &Widths", qvCommandToolMakeSameWidths}, {"Same H&eights", qvCommandToolMakeSameHeights}}},
    {"Ta&ble", {
        {"&Convert to Table", qvCommandToolConvToTable}, {},
        {"&Merge Cells", qvCommandToolMergeCells}, {"&Split Cells", qvCommandToolSplitCells},
        {"&Insert Column", qvCommandToolInsertColumn}, {"&Remove Column", qvCommandToolRemoveColumn},
        {"I&nsert Row", qvCommandToolInsertRow}, {"R&emove Row", qvCommandToolRemoveRow}}},
};
// clang-format on

void ShowStatus(QAction& action, IqvCommandToolStatus status) {
  const bool is_pressed = Has(status, IqvCommandToolStatus::qvCommandToolStatusPressed);
  action.setEnabled(Has(status, IqvCommandToolStatus::qvCommandToolStatusEnabled));
  action.setCheckable(is_pressed);
  action.setChecked(is_pressed);
}

}  // namespace

MainWindow::MainWindow(std::filesystem::path file) : file_(std::move(file)) {
  setWindowTitle(QString::fromStdString(file_.filename().string()) + " - Folvane");
  setCentralWidget(&shown_);
  auto* const properties = new PropertiesTable(shown_);
  addDockWidget(Qt::RightDockWidgetArea, properties);
  properties->hide();
  shown_.View().SetPropertiesCtrlInterface(properties);
  AddFileMenu();
  AddCommandMenus();
  Document().Events().Refresh.Add([this](IqvEventSender*, EventArgs&) {
    statusBar()->showMessage(QString("Page %1 of %2, zoom %3")
                                 .arg(Document().CurrentPageNumber())
                                 .arg(Document().PageCount())
                                 .arg(Document().ZoomFactor()));
  });
}

void MainWindow::ShowDocument() {
  Document().Attribute("ZoomWithCtrlPlusMinusZero").SetValue(true);
  Document().SetScaleToWindow(IqvScaleType::qvScaleBoth);
  resize(QSize(1100, 960).boundedTo(screen()->availableSize()));
  show();
  shown_.setFocus();
}

void MainWindow::AddFileMenu() {
  QMenu* const menu = menuBar()->addMenu("&File");
  menu->addAction("&Save", QKeySequence("Ctrl+S"), [this] { shown_.Guarded([&] { Save(); }); });
  const auto add_printing = [&](const char* text, const char* keys, std::function<bool()> work) {
    menu->addAction(text, QKeySequence(keys), [this, work] {
      shown_.Guarded([&] {
        if (!work() && Document().PrintErrorText() != "cancelled")
          shown_.ShowMessage(Document().PrintErrorText(), "Not printed");
      });
    });
  };
  add_printing("P&rinter Setup...", "", [this] { return Document().PrinterSetup(); });
  add_printing("&Print...", "Ctrl+P", [this] {
    Document().ActivateObject({});
    return Document().Print({}, true);
  });
  menu->addAction("&Quit", QKeySequence("Ctrl+Q"), [this] { close(); });
}

void MainWindow::AddCommandMenus() {
  for (const CommandMenu& commands : command_menus) {
    QMenu* const menu = menuBar()->addMenu(commands.title);
    for (const MenuEntry& entry : commands.entries) {
      if (!entry.text) {
        menu->addSeparator();
        continue;
      }
      QAction* const action = menu->addAction(entry.text, QKeySequence(entry.shortcut), [&] {
        shown_.Guarded([&] { Document().DoCommandTool(entry.command); });
      });
      connect(menu, &QMenu::aboutToShow, [this, action, &entry] {
        shown_.Guarded([&] { ShowStatus(*action, Document().UpdateCommandTool(entry.command)); });
      });
      // Shortcuts always reach the document, which knows best whether they can be carried out.
      connect(menu, &QMenu::aboutToHide, [action] { action->setEnabled(true); });
    }
    if (commands.entries.front().command == qvCommandToolZoomIn) AddViewTypes(*menu);
  }
}

void MainWindow::AddViewTypes(QMenu& menu) {
  using enum IqvReportViewType;
  constexpr std::pair<const char*, IqvReportViewType> types[] = {
      {"Single &Page", qvReportViewPage},
      {"&Continuous", qvReportViewPageContinuous},
      {"&Facing Pages", qvReportViewFacingPages},
      {"Facing Pages, Co&ntinuous", qvReportViewFacingPagesContinuous}};
  for (const auto& entry : types) {
    QAction* const action = menu.addAction(entry.first, [this, type = entry.second] {
      shown_.Guarded([&] {
        // All pages of a long document can't be made to fit.
        const bool is_long =
            type == qvReportViewPageContinuous || type == qvReportViewFacingPagesContinuous;
        if (Document().ScaleToWindow() != IqvScaleType::qvScaleNone)
          Document().SetScaleToWindow(is_long ? IqvScaleType::qvScaleHorizontal
                                              : IqvScaleType::qvScaleBoth);
        shown_.View().SetReportView(type);
      });
    });
    action->setCheckable(true);
    connect(&menu, &QMenu::aboutToShow, [this, action, type = entry.second] {
      action->setChecked(shown_.View().ReportView() == type);
    });
  }
}

void MainWindow::Save() {
  Document().ActivateObject({});
  if (!Document().Save(file_)) shown_.ShowMessage(Document().SaveErrorText(), "Not saved");
}
