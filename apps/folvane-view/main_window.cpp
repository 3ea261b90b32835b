/*
 * Shows one document at a time in a window, builds its menus from a table of commands, and stands
 * between the user and the loss of changes or signatures. Open puts a new DocumentWidget into
 * shown_, through which Document() reaches the document, so one must have succeeded before
 * Document() is used. Menus ask the document for the state of their commands as they open. Both
 * ways of saving end in SaveInto, which asks its questions first and updates file_ and signatures_
 * only after a successful write. OpenAnother and closeEvent go through MayLeave.
 */
#include "apps/folvane-view/main_window.h"

#include <QApplication>
#include <QCloseEvent>
#include <QInputDialog>
#include <QLabel>
#include <QMenuBar>
#include <QScreen>
#include <QSessionManager>
#include <QStatusBar>

#include "apps/folvane-view/file_dialogs.h"
#include "apps/folvane-view/properties_table.h"

namespace {

using enum IqvCommandTool;

// An entry written as {} takes all the defaults and so becomes a separator. Without a shortcut,
// the empty text gives an empty key sequence.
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
  // An action is checkable only while its command is pressed, so the other entries show no empty
  // check box.
  const bool is_pressed = Has(status, IqvCommandToolStatus::qvCommandToolStatusPressed);
  action.setEnabled(Has(status, IqvCommandToolStatus::qvCommandToolStatusEnabled));
  action.setCheckable(is_pressed);
  action.setChecked(is_pressed);
}

// Tries without a password first, so that the user is asked only when one is needed. After false,
// OpenError() tells the caller why; when the user gave up, it is still the wrong password.
bool OpenAskingForPassword(IqvDocument& document, const std::filesystem::path& file,
                           QWidget* parent) {
  std::string password;
  const char* question = "Password:";
  while (!document.Open(file, password)) {
    // Part of the document can be shown, so this counts as opened. Open tells the user about it
    // later.
    if (document.OpenError() == IqvOpenError::Incomplete) return true;
    if (document.OpenError() != IqvOpenError::WrongPassword) return false;
    bool is_given = false;
    password =
        QInputDialog::getText(parent, "Folvane", question, QLineEdit::Password, {}, &is_given)
            .toStdString();
    if (!is_given) return false;
    question = "This password doesn't open the document. Password:";
  }
  return true;
}

// What a signature's check can say.
constexpr int unsigned_field = 0, unchanged = 1, changed = 4;

}  // namespace

// The table runs its work through shown_ as it is at that moment, and so follows the window from
// one document to the next.
MainWindow::MainWindow()
    : properties_(new PropertiesTable([this](const auto& work) { shown_->Guarded(work); })),
      state_(new QLabel),
      signed_(new QLabel) {
  addDockWidget(Qt::RightDockWidgetArea, properties_);
  properties_->hide();
  statusBar()->addWidget(state_);
  statusBar()->addPermanentWidget(signed_);
  // A signer's name comes from the document, and markup in it must not take effect.
  signed_->setTextFormat(Qt::PlainText);
  AddFileMenu();
  AddCommandMenus();
  // The session waits for the answer, and may end the program without closing its window.
  connect(
      qApp, &QGuiApplication::commitDataRequest, this,
      [this](QSessionManager& session) {
        // No question may be put while the session allows no interaction, and without a document
        // there is nothing to ask about.
        if (!shown_ || !session.allowsInteraction()) return;
        // Whoever has answered isn't asked again when the window closes.
        MayLeave() ? Document().SetModified(false) : session.cancel();
        // Ends the interaction, so that the session can turn to other programs.
        session.release();
      },
      Qt::DirectConnection);
}

std::string MainWindow::Open(const std::filesystem::path& file) {
  // Kept apart from shown_ until it has opened: after a failure, the window still has its former
  // document with its changes.
  auto opened = std::make_unique<DocumentWidget>();
  IqvDocument& document = opened->Document();
  // Before the first document the window isn't visible, and the password dialog then stands
  // without a parent.
  if (!OpenAskingForPassword(document, file, isVisible() ? this : nullptr))
    return document.OpenErrorText();
  if (document.HasOnlyFormData()) return "has only the values of a form, and no page";
  // The table lets go of its object before the document that is being replaced is destroyed below.
  properties_->SetObject({});
  // Takes the old widget out without deleting it, for shown_ owns it. Left in place, it would be
  // deleted by setCentralWidget as well. At the first opening there is none, which does no harm.
  takeCentralWidget();
  shown_ = std::move(opened);
  setCentralWidget(shown_.get());
  shown_->View().SetPropertiesCtrlInterface(properties_);
  file_ = file;
  // Needs the new shown_, and must come before ShowState, which writes out signatures_.
  FindSignatures();
  document.Events().Refresh.Add([this](IqvEventSender*, EventArgs&) { ShowState(); });
  document.Attribute("ZoomWithCtrlPlusMinusZero").SetValue(true);
  document.SetScaleToWindow(IqvScaleType::qvScaleBoth);
  // Only for the first document; later ones keep the size that the user has given the window.
  // Where 1024 by 768 pixels are available, the window gets just that.
  if (!isVisible()) resize(QSize(1100, 960).boundedTo(screen()->availableSize()));
  ShowState();  // at once, for an empty line at the lower edge would be lower
  show();
  shown_->setFocus();
  // Comes last, when what could be read is already in view. The opening still counts as a success.
  if (document.OpenError() == IqvOpenError::Incomplete)
    shown_->ShowMessage(document.OpenErrorText(), "Not complete");
  return {};
}

void MainWindow::ShowState() {
  // Qt puts its mark for unsaved changes in place of [*] while the window is set as modified.
  setWindowTitle(QString::fromStdString(file_.filename().string()) + "[*] - Folvane");
  setWindowModified(Document().Modified());
  state_->setText(QString("Page %1 of %2, zoom %3")
                      .arg(Document().CurrentPageNumber())
                      .arg(Document().PageCount())
                      .arg(Document().ZoomFactor()));
  QStringList signatures;
  for (const auto& [signer, result] : signatures_) {
    // Two entries may read "Signed, unchanged since; Signed, can't be checked". Results other than
    // unchanged and changed all fall under the last wording.
    signatures +=
        (signer.empty() ? "Signed, " : "Signed by " + QString::fromStdString(signer) + ", ") +
        (result == unchanged ? "unchanged since"
         : result == changed ? "changed since"
                             : "can't be checked");
  }
  signed_->setText(signatures.join("; "));
}

// Reads the results once for each opened document. From then on signatures_ is the window's own
// record, which SaveInto corrects after it has written changes.
void MainWindow::FindSignatures() {
  signatures_.clear();
  for (const IqvObject& field : Document().Attribute("FormFields").Value().ToObjects()) {
    const IqvAttribute verification = field.Attribute("SignatureResult");
    // A field without this attribute counts as unsigned and gets no entry.
    const int result = verification ? verification.Value().ToInt() : unsigned_field;
    if (result != unsigned_field)
      signatures_.push_back({field.Attribute("SignerName").Value().ToString(), result});
  }
}

// ---- Menus ----

void MainWindow::AddFileMenu() {
  QMenu* const menu = menuBar()->addMenu("&File");
  // Doesn't run within shown_->Guarded as the actions below do: Open replaces shown_, and would
  // destroy the widget in the middle of its own method.
  menu->addAction("&Open...", QKeySequence("Ctrl+O"), [this] { OpenAnother(); });
  menu->addAction("&Save", QKeySequence("Ctrl+S"), [this] { shown_->Guarded([&] { Save(); }); });
  menu->addAction("Save &As...", QKeySequence("Ctrl+Shift+S"),
                  [this] { shown_->Guarded([&] { SaveAs(); }); });
  menu->addSeparator();
  const auto add_printing = [&](const char* text, const char* keys, std::function<bool()> work) {
    // The work is copied, since the action outlives this function. A false result is reported
    // unless the user has cancelled, which is no failure.
    menu->addAction(text, QKeySequence(keys), [this, work] {
      shown_->Guarded([&] {
        if (!work() && Document().PrintErrorText() != "cancelled")
          shown_->ShowMessage(Document().PrintErrorText(), "Not printed");
      });
    });
  };
  add_printing("P&rinter Setup...", "", [this] { return Document().PrinterSetup(); });
  add_printing("&Print...", "Ctrl+P", [this] { return Document().Print({}, true); });
  menu->addSeparator();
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
      // entry may be held by reference, for it lies in command_menus, which lasts as long as the
      // program.
      QAction* const action = menu->addAction(entry.text, QKeySequence(entry.shortcut), [&] {
        shown_->Guarded([&] {
          const bool is_done = Document().DoCommandTool(entry.command);
          // Of the commands that fail, only the change to design mode in a protected document is
          // explained here.
          if (!is_done && entry.command == qvCommandToolDesignMode && !Document().CanModify())
            shown_->ExplainProtection();
        });
      });
      // The state is fetched each time the menu opens, so nothing has to update the actions in
      // between.
      connect(menu, &QMenu::aboutToShow, [this, action, &entry] {
        shown_->Guarded([&] { ShowStatus(*action, Document().UpdateCommandTool(entry.command)); });
      });
      // Shortcuts always reach the document, which knows best whether they can be carried out.
      connect(menu, &QMenu::aboutToHide, [action] { action->setEnabled(true); });
    }
    // The menus that get more entries are known by their first command. If another is put first in
    // the table, these entries go missing; a menu without entries would have no front() at all.
    if (commands.entries.front().command == qvCommandToolZoomIn) AddViewTypes(*menu);
    if (commands.entries.front().command == qvCommandToolUndo) AddJoiningOfLines(*menu);
  }
}

// Most files have several texts in a line, and none of them gives way to what is typed into
// another.
void MainWindow::AddJoiningOfLines(QMenu& menu) {
  menu.addSeparator();
  QAction* const action = menu.addAction("Join &Lines into Paragraphs", [this] {
    shown_->Guarded([&] {
      Document().ActivateObject({});
      // Only the page that is being shown is worked on.
      Document().OptimizeDocument(2, Document().CurrentPageNumber());
    });
  });
  connect(&menu, &QMenu::aboutToShow, [this, action] {
    // This action has no shortcut, so it can stay disabled after the menu closes, unlike those
    // from the table.
    const bool designs = Document().ReportState() == IqvReportState::qvReportStateDesign;
    action->setEnabled(designs && Document().CanModify() &&
                       !Document().CurrentPage().IsOnLockedPage());
  });
}

void MainWindow::AddViewTypes(QMenu& menu) {
  using enum IqvReportViewType;
  constexpr std::pair<const char*, IqvReportViewType> types[] = {
      {"Single &Page", qvReportViewPage},
      {"&Continuous", qvReportViewPageContinuous},
      {"&Facing Pages", qvReportViewFacingPages},
      {"Facing Pages, Co&ntinuous", qvReportViewFacingPagesContinuous}};
  for (const auto& entry : types) {
    // The type is copied, because the array it stands in ends with this function.
    QAction* const action = menu.addAction(entry.first, [this, type = entry.second] {
      shown_->Guarded([&] {
        // All pages of a long document can't be made to fit.
        const bool is_long =
            type == qvReportViewPageContinuous || type == qvReportViewFacingPagesContinuous;
        // A zoom that the user has chosen stays as it is. Only a document that is being fitted to
        // the window changes its way of fitting: from Single Page to Continuous, it goes from the
        // whole page to the width.
        if (Document().ScaleToWindow() != IqvScaleType::qvScaleNone)
          Document().SetScaleToWindow(is_long ? IqvScaleType::qvScaleHorizontal
                                              : IqvScaleType::qvScaleBoth);
        shown_->View().SetReportView(type);
      });
    });
    action->setCheckable(true);
    // A click switches the mark of its own action only. Setting all four from the view at each
    // opening leaves just the present type marked.
    connect(&menu, &QMenu::aboutToShow, [this, action, type = entry.second] {
      action->setChecked(shown_->View().ReportView() == type);
    });
  }
}

// ---- The document's file ----

void MainWindow::OpenAnother() {
  const auto file = AskForDocument(this, file_.parent_path());
  // The file is chosen first, so whoever cancels that dialog isn't asked about changes.
  if (!file || !MayLeave()) return;
  const std::string failure = Open(*file);
  if (!failure.empty())
    shown_->ShowMessage(file->filename().string() + ": " + failure, "Not opened");
}

bool MainWindow::Save() {
  // The content decides, not the name: a picture that was opened isn't written over but leads to
  // Save As. So does a file that can't be read any more.
  return IsPdfFile(file_) ? SaveInto(file_) : SaveAs();
}

bool MainWindow::SaveAs(const std::string& addition) {
  std::filesystem::path proposal = file_;
  // With the addition " changed", "plan.pdf" is proposed as "plan changed.pdf". Without one,
  // "scan.tif" becomes "scan.pdf".
  const std::string extension = IsPdfFile(file_) ? file_.extension().string() : ".pdf";
  proposal.replace_filename(file_.stem().string() + addition + extension);
  const auto file = AskForNewName(this, "Save as PDF", proposal);
  return file && SaveInto(*file);
}

bool MainWindow::SaveInto(const std::filesystem::path& file) {
  // Comes first, so that Modified() below takes account of an entry that is still being typed.
  Document().TakeTypedText();
  // Finds the first signature that these changes would break; one that can't be checked counts
  // too. Without changes there is none, and the signatures keep their results. It is settled
  // before the save, after which Modified() may answer otherwise.
  const auto intact =
      Document().Modified()
          ? std::ranges::find_if(signatures_, [](auto& one) { return one.result != changed; })
          : signatures_.end();
  std::error_code is_new;
  // Only writing over the opened file loses the signed version. equivalent() compares the files
  // and not the spelling of their paths; for a target that doesn't exist it gives false, and no
  // question is asked.
  if (intact != signatures_.end() && std::filesystem::equivalent(file, file_, is_new)) {
    const SaveAnswer answer = AskAboutSignature(this, intact->signer);
    if (answer == SaveAnswer::Cancel) return false;
    // SaveAs comes back to this method with the new name and passes through all the checks again,
    // so its result is final here.
    if (answer == SaveAnswer::SaveAs) return SaveAs(" changed");
  }
  // Also reached after Save Anyway above, so one save may bring both questions.
  if (Document().HasFileChanged(file)) {
    const SaveAnswer answer = AskAboutOtherVersion(this, file);
    if (answer == SaveAnswer::Cancel) return false;
    if (answer == SaveAnswer::SaveAs) return SaveAs(" changed");
  }
  // After a failure, file_ and signatures_ are as before. The result is true only if a save under
  // another name succeeds.
  if (!Document().Save(file)) {
    const std::string failure = file.filename().string() + ": " + Document().SaveErrorText();
    return OfferAnotherName(this, failure) && SaveAs();
  }
  // Of a new file; the document still knows the one that was opened.
  if (intact != signatures_.end()) {
    for (Signature& signature : signatures_)
      signature.result = changed;
  }
  // From here on, Save writes to the new name.
  file_ = file;
  ShowState();
  return true;
}

bool MainWindow::MayLeave() {
  // Taking in the text may make a script of the document raise an alert, which FireAlertHandler
  // counts. If the count goes from 3 to 4, the user stays with the entry.
  const int alerts = shown_->AlertCount();
  shown_->Guarded([&] { Document().TakeTypedText(); });
  // The last entry was refused, and is worth another try.
  if (shown_->AlertCount() != alerts) return false;
  if (!Document().Modified()) return true;
  switch (AskAboutChanges(this, file_)) {
    case ChangesAnswer::Save: {
      // Starts as false, so that a save that doesn't run to its end keeps the document open. A
      // cancelled Save As does the same.
      bool is_saved = false;
      shown_->Guarded([&] { is_saved = Save(); });
      return is_saved;
    }
    case ChangesAnswer::Discard:
      // The document still counts as modified after this; the session's handler clears that
      // itself, to avoid a second question.
      return true;
    case ChangesAnswer::Cancel:
      break;
  }
  return false;
}

void MainWindow::closeEvent(QCloseEvent* event) {
  // An event that isn't accepted leaves the window open.
  event->setAccepted(MayLeave());
}
