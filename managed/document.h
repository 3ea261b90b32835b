// A document as a host program uses it: open it, look at it, change it, save it. It is an object
// itself, with attributes such as "Title", "Author", "Errors" and "FormFields".
//
// The IqvDocument owns all that is in it; pages, objects and bookmarks are handles (object.h). One
// thread at a time uses a document, and any number of documents can work side by side. Page
// numbers count from 1, lengths are twips (1440 to the inch), texts are UTF-8.
#pragma once

#include <cstdint>
#include <filesystem>
#include <iosfwd>
#include <memory>
#include <span>
#include <string>
#include <string_view>
#include <vector>

#include "core/vocabulary.h"
#include "managed/bookmark.h"
#include "managed/events.h"
#include "managed/exceptions.h"
#include "managed/export.h"
#include "managed/page.h"
#include "managed/stream.h"

class qvPageJob;

namespace Varkel::Folvane {

namespace Inside {
class Session;
}
class IqvPanel;
class IqvReportView;

// Why a document could not be opened. After WrongPassword it is worth asking for another one. After
// Incomplete the document can be used: it has all that a PostScript job drew before an error, and
// OpenErrorText says which error on which page.
enum class IqvOpenError {
  None,
  CannotRead,
  NotPDF,
  Damaged,
  WrongPassword,
  UnsupportedEncryption,
  Incomplete,
};

// The form of a saved file. Compressed files are the smallest, Classic ones suit old programs, and
// Linearized ones show their first page while the rest is still on its way.
enum class IqvSaveForm { Classic, Compressed, Linearized };

// How Merge lays pages on each other: the sum of any of these.
enum IqvMergeOptions : std::uint32_t {
  qvMergeCyclic = 1,       // begin with the first page again when all were drawn
  qvMergeOver = 2,         // over the other document's content, not beneath it
  qvMergeLayers = 4,       // the content of each document in a layer of its own
  qvMergeAtOrigin = 8,     // lower left corner on lower left corner, as seen: the usual
  qvMergeAtTop = 16,       // the same with the upper left corners
  qvMergeTurned = 32,      // upright, when the pages are turned differently
  qvMergeRepeatLast = 64,  // draw the last page on all that are left
};

// What a document's warning level can say; it is the sum of these.
enum IqvWarnings : std::uint32_t {
  qvWarningKeyNotKept = 0x40,         // a key came twice, or its value made no sense
  qvWarningNoResources = 0x200,       // a page lacks its list of fonts and pictures
  qvWarningDesignDamaged = 0x400,     // what only this library reads: tables, formulas
  qvWarningRepaired = 0x800,          // something was damaged, and repaired or left out
  qvWarningCompressedTable = 0x1000,  // no fault: files from PDF 1.5 on may be written so
  qvWarningNotAtStart = 0x80000,      // other bytes stand before the document
  qvWarningBytesBehindEnd = 0x100000,
  qvWarningSevere = 0x80000000,  // beside one of the others; no fault beside CompressedTable alone
};

// Pixels of the host, row by row without gaps: 0xAARRGGBB.
struct IqvSurface {
  std::span<std::uint32_t> pixels;
  int width = 0;
};

// A surface with the scale at which is drawn on it: zoom_factor pixels for scale_factor twips.
struct IqvWindowsDC {
  IqvSurface surface;
  // How many twips a point of dashes takes. With 1, and both factors alike, all that is drawn
  // counts in pixels.
  int drawing_unit = 20;
  int zoom_factor = 100;
  int scale_factor = 2000;
};

class FOLVANE_API IqvUndo {
 public:
  // False when there is nothing to take back, or to do again.
  virtual bool Undo() = 0;
  virtual bool Redo() = 0;
  virtual int UndoLevels() const = 0;
  virtual int RedoLevels() const = 0;

 protected:
  ~IqvUndo() = default;
};

// A name is that of a printer which the spooler lists; an empty one stands for the attribute
// "PrinterName", then for the default printer. With a prompt the panel is asked (ChoosePrint).
class FOLVANE_API IqvPrint {
 public:
  // The pages that "PrintSequence" lists, where -1 is a blank sheet, or else all of them.
  virtual bool Print(const std::string& printer_name, bool prompt) = 0;
  // Page by page, each as it is then. Nothing is sent before EndPrint; a second StartPrint, and
  // opening another file, give the job up.
  virtual bool StartPrint(const std::string& printer_name, bool prompt) = 0;
  virtual bool PrintPageIndex(int page_index) = 0;  // from 0
  virtual bool PrintPage(const IqvPage& page) = 0;
  virtual bool EndPrint() = 0;

  // While there is one, jobs become this PDF file, and no printer is asked.
  virtual std::filesystem::path PrintFileName() const = 0;
  virtual void SetPrintFileName(const std::filesystem::path& file) = 0;
  virtual int Copies() const = 0;
  virtual void SetCopies(int copies) = 0;  // a job fails with more than 999
  virtual IqvDuplexPrinting Duplex() const = 0;
  virtual void SetDuplex(IqvDuplexPrinting duplex) = 0;
  // Without scaling each page asks for paper of its own size.
  virtual IqvScaleType ScaleToPrinter() const = 0;
  virtual void SetScaleToPrinter(IqvScaleType scale) = 0;

 protected:
  ~IqvPrint() = default;
};

// For work that comes back to the same pages, as a search before a redaction does, and a look at
// the saved file after it: while one lives, all that this thread does to a page counts as one when
// the user's time limit ends it.
class FOLVANE_API IqvPageJob {
 public:
  IqvPageJob();
  ~IqvPageJob();
  IqvPageJob(const IqvPageJob&) = delete;
  IqvPageJob& operator=(const IqvPageJob&) = delete;

 private:
  std::unique_ptr<qvPageJob> job_;
};

class FOLVANE_API IqvDocument : public IqvObject,
                                public IqvEventSender,
                                public IqvUndo,
                                public IqvPrint {
 public:
  // A document without pages.
  IqvDocument();
  // The panel's handlers are the first in its lists of events.
  explicit IqvDocument(IqvPanel& panel);
  ~IqvDocument() override;
  // Handles and handlers go along; what is left behind is an empty handle.
  IqvDocument(IqvDocument&& other) noexcept;
  IqvDocument& operator=(IqvDocument&& other) noexcept;

  IqvEvents& Events();

  // ---- Opening ----
  // Each of these takes the place of what the document held.
  void InitBlank();  // one empty page
  // A table document: its cells are "Cells[1,1]" and so on, its rows "Rows[1]". False without any,
  // or with too many.
  bool InitTable(int row_count, int column_count);
  // What other programs write into the file later, or append, doesn't reach the document: a file of
  // up to 32 MB stays in memory. Of a larger one, no more is read than is needed: what writes over
  // it takes pages away. Then ReadErrorText says so, and a save fails; only parts that nobody has
  // read yet may change unseen. False when it can't be opened as a whole: OpenError says why, and
  // the document has one empty page, unless that is Incomplete.
  bool Open(const std::filesystem::path& file, const std::string& password = {});
  // The stream is read to its end and not needed afterwards. ArgumentException for one that can't
  // be read.
  bool Open(IqvStream& stream, const std::string& password = {});
  bool Open(std::istream& stream, const std::string& password = {});
  // The document keeps a stream that can seek, and reads pages from it when they are needed.
  bool OpenEx(std::shared_ptr<IqvStream> stream, const std::string& password = {});
  IqvOpenError OpenError() const;
  std::string OpenErrorText() const;  // "wrong password"
  // Why parts of the document or its template can't be read any more; empty as long as all can.
  std::string ReadErrorText() const;
  // Of a file that has the values of a form and one empty page. Merge puts them into a form.
  bool HasOnlyFormData() const;

  // For documents that arrive piece by piece: the text of one PDF object, and the end of a page.
  bool DataReceived(std::span<const std::uint8_t> data);
  bool PageReceived();
  bool IsLoading() const;
  void CancelLoading();

  // ---- Joining ----
  // The other document stays as it is; ArgumentException when it is modified. No undo takes its
  // pages away again.
  bool Append(const IqvDocument& other);
  bool Append(IqvStream& stream);
  // Draws the pages on those of the other document, which take their place: a letterhead merges the
  // letter (see IqvMergeOptions). Form data go into the fields. No undo reaches back beyond it.
  bool Merge(const IqvDocument& other, std::uint32_t options = 0);
  bool Merge(IqvStream& stream, std::uint32_t options = 0);

  // ---- Saving ----
  // Only the pages that the attribute "PageSequence" lists are in the file, when it lists any.
  // Tables, formulas and the names of objects come back only from a save with qvFileSaveAll, and
  // with "IgnoreDesignInformationOnOpen" off before the file is opened; otherwise they are the
  // texts and lines that they show.
  //
  // A file that is there stays as it was until the new one is complete, also when the document was
  // opened from it. False when something failed: SaveErrorText says what. An option holds for later
  // saves too, a form for this one only. What a standard or an older version forbids is left out of
  // the file, and stays in the document; the attribute "Log" names it, and says where a file can't
  // claim the standard. Only PDF/A-3 ("PDFALevel") has attachments.
  bool Save(const std::filesystem::path& file,
            IqvFileSaveOption option = IqvFileSaveOption::qvFileSaveDefault);
  bool Save(const std::filesystem::path& file, IqvSaveForm form);
  // From the stream's position on. ArgumentException for one that can't be written.
  bool Save(IqvStream& stream, IqvFileSaveOption option = IqvFileSaveOption::qvFileSaveDefault);
  bool Save(std::ostream& stream, IqvFileSaveOption option = IqvFileSaveOption::qvFileSaveDefault);
  bool Save(std::ostream& stream, IqvSaveForm form);
  std::string SaveErrorText() const;
  // Has another program, or another document, written that file since this one was opened from it
  // or saved there? Ask before a save that would take the place of what they wrote.
  bool HasFileChanged(const std::filesystem::path& file) const;
  bool Linearized() const;
  void SetLinearized(bool linearized);

  // Page by page, in any order; each is in the stream when SavePage returns (but for a linearized
  // or signed file). Passwords and signatures must be there before the first page. A field, link or
  // comment that changes after its page was saved stays a picture or a copy of what it was then,
  // and so does each one on a page that is saved again. A second StartSave gives the first one up.
  bool StartSave(std::shared_ptr<IqvStream> stream,
                 IqvFileSaveOption option = IqvFileSaveOption::qvFileSaveDefault);
  bool SavePage(const IqvPage& page);
  bool SavePageNumber(int page_number);
  bool EndSave();
  // The same into several files side by side, each with its handle; 0 when it can't begin, as
  // between StartSave and EndSave.
  int StartSaveEx(std::shared_ptr<IqvStream> stream,
                  IqvFileSaveOption option = IqvFileSaveOption::qvFileSaveDefault);
  bool SavePageEx(int handle, const IqvPage& page);
  bool SavePageNumberEx(int handle, int page_number);
  bool EndSaveEx(int handle);

  // Files saved from now on open with these passwords only, the owner's or the user's; who has the
  // user's may do no more than is permitted. The key has 40, 128 or 256 bits; false for other
  // lengths. 40 bits are for old readers and protect nothing: use Encrypt256. Without any password,
  // the files are not encrypted. A document that was opened encrypted stays so by itself. PDF/A has
  // no passwords: one that is set after an archive was saved ends that option of Save.
  //
  // What the permissions of such a document forbid to whoever has only the user's password is
  // refused to the host as well: members answer false or an empty handle, and those without an
  // answer throw "Access denied". Reading, exports and saves are always open.
  bool Encrypt(const std::string& owner_password, const std::string& user_password,
               IqvPermissions permissions = qvAllowEverything, int key_length = 40);
  bool Encrypt128(const std::string& owner_password, const std::string& user_password,
                  IqvPermissions permissions = qvAllowEverything);
  bool Encrypt256(const std::string& owner_password, const std::string& user_password,
                  IqvPermissions permissions = qvAllowEverything);
  // How much of the fonts of that name goes with the saved files: nothing, the glyphs in use, or
  // (any other option) the whole face. False when there is none, when the machine lacks the face or
  // the glyphs, and for NoEmbed where the text means nothing without the program.
  bool EmbedFont(std::string_view name,
                 IqvEmbedFontOption option = IqvEmbedFontOption::qvEmbedFontOptionDefault);

  // ---- Signatures ----
  // Adds the field "Signature", which the next save signs with the first certificate whose subject
  // has `signed_by` in it (see qvFolvaneLib). Page 0 is the first, -1 the last; without a size
  // nothing shows. The flags are a sum: it shows 1 signer, 2 reason, 4 location, 8 date, 16
  // picture; 256 makes it CAdES with a time stamp, 512 with validation data too. The date's format
  // is that of strftime. False, with the reason in the attribute "Log", also for a document that is
  // signed already.
  //
  // A signed document that wasn't changed is saved as it was read. Any other save breaks its
  // signatures, and says so in "Errors". The attribute "SignatureResult" of a field verifies it.
  bool DigitalSignature(std::string_view signed_by, std::string_view reason,
                        std::string_view image_file, std::string_view location, int page_number,
                        int left, int top, int width, int height, int flags = 255);
  bool DigitalSignatureEx(std::string_view signed_by, std::string_view reason,
                          std::string_view image_file, std::string_view location, int page_number,
                          int left, int top, int width, int height, int flags,
                          std::string_view store, std::string_view date_format);

  // ---- Exports ----
  // They take the pages that the attribute "PageSequence" lists, or else those of the range, and
  // leave the document as it is. The event ProcessingProgress can cancel them. False when something
  // failed: ExportErrorText says what, and files that were there stay as they were.
  static constexpr int to_the_end = 0x7FFFFFFF;
  std::string ExportErrorText() const;

  // All pages in one file. Formats: 0 plain colours; 1 and 257 a palette of 256 (257 with a
  // predictor); 2 to 9 JPEG of that level; 10 black and white for fax. A resolution of 0 is 200.
  bool ExportToTiff(const std::filesystem::path& file, unsigned resolution, unsigned format,
                    int first_page = 1, int last_page = to_the_end);
  // A file for each page: out.jpg, out1.jpg, out2.jpg. Levels go from 1 to 10, the best; 0 gives
  // BMP.
  bool ExportToJPeg(const std::filesystem::path& file, unsigned resolution, unsigned level,
                    int first_page = 1, int last_page = to_the_end);
  // One picture of the selected objects of the current page.
  bool ExportSelectionToJPeg(const std::filesystem::path& file, unsigned resolution,
                             unsigned level);

  // Prose becomes paragraphs that flow, the rest stays at its place. Settings go by their keys, and
  // flags are "t" and "f": {{"Special:UseLineBreaks", "f"}}. An unknown key is a failure.
  using DocxSettings = std::vector<std::pair<std::string, std::string>>;
  bool ExportToDOCX(const std::filesystem::path& file, int first_page = 1,
                    int last_page = to_the_end, const DocxSettings& settings = {});
  bool ExportToDOCX(IqvStream& stream, int first_page = 1, int last_page = to_the_end,
                    const DocxSettings& settings = {});

  bool ExportToXPS(const std::filesystem::path& file,
                   IqvXPSExportOptions options = IqvXPSExportOptions::qvXPSExportOptionsNone,
                   int first_page = 1, int last_page = to_the_end);

  // The texts of each page as a table, in which numbers are numbers. Options may be added up. False
  // also for a table of more than 256 columns. Of longer cells, it has the first 32767 characters.
  bool ExportToExcel(const std::filesystem::path& file, IqvExcelExportOption options = {},
                     int first_page = 1, int last_page = to_the_end);

  // Advanced RTF keeps each line at its place, full RTF lets the text flow, RTF text is that
  // without drawings, and text is UTF-8. `use_tabs` parts the pieces of a line of text by tabs, not
  // blanks.
  bool ExportToRTF(const std::filesystem::path& file, IqvRtfExportOption option = {},
                   bool use_tabs = false, int first_page = 1, int last_page = to_the_end);
  bool ExportToRTF(IqvStream& stream, IqvRtfExportOption option = {}, bool use_tabs = false,
                   int first_page = 1, int last_page = to_the_end);
  // One of the three page modes, to which the other options may be added. The naming is "folder of
  // pictures|folder of backgrounds|prefix of names"; a resolution of 0 leaves pictures as they are.
  bool ExportToHTML(const std::filesystem::path& file, IqvHtmlExportOption options,
                    int first_page = 1, int last_page = to_the_end);
  bool ExportToHTMLEx(const std::filesystem::path& file, IqvHtmlExportOption options,
                      std::string_view image_naming, int downsampling_resolution,
                      int first_page = 1, int last_page = to_the_end);
  // Pictures that aren't embedded go into the folder NAME_images beside the file; for a stream the
  // naming is "prefix of names|folder|address of that folder".
  bool ExportToHTML5(
      const std::filesystem::path& file,
      IqvHtml5ExportOptions options = IqvHtml5ExportOptions::qvHtml5ExportOptionDefault,
      int first_page = 1, int last_page = to_the_end);
  bool ExportToHTML5Ex(IqvStream& stream, IqvHtml5ExportOptions options,
                       std::string_view image_naming, int first_page = 1,
                       int last_page = to_the_end);
  // RTF or plain text becomes pages. After a failure (ExportErrorText) the document is as it was.
  bool ImportFromRtf(const std::filesystem::path& file);

  // ---- Recognition of text ----
  // Lays the words that the pages show over them as texts, invisible ones unless the option says
  // otherwise. The language is one like "eng" or "eng+deu"; without one, the attribute
  // "OCRLanguage" counts. False when a page failed: ExportErrorText says why.
  bool OCRPageRange(int first_page, int last_page, std::string_view language = {},
                    IqvOCROptions options = {});

  // ---- Printing ----
  // Attributes say the rest: "XPagesPerSheet" and "YPagesPerSheet", "PrintMultipleSheets" for
  // tiles, "PrintAsImage", "TraySelection" with "FormToBinMap", "MediaMap"; and of a page "Copies",
  // "Duplex", "PaperBin" and "MediaType". False when something failed: PrintErrorText says what.
  bool Print(const std::string& printer_name = {}, bool prompt = false) override;
  bool StartPrint(const std::string& printer_name = {}, bool prompt = false) override;
  bool PrintPageIndex(int page_index) override;
  bool PrintPage(const IqvPage& page) override;
  bool EndPrint() override;
  // Asks the panel (SetUpPrinter), and keeps the answer in "PrinterDevMode".
  bool PrinterSetup();
  std::string PrintErrorText() const;  // "cancelled", "there is no such printer"
  // Of the last job: the numbers of pages that are larger than their paper, which has only a part
  // of them. Scaled (SetScaleToPrinter), they lose nothing.
  std::vector<int> PagesCutOff() const;
  std::filesystem::path PrintFileName() const override;
  void SetPrintFileName(const std::filesystem::path& file) override;
  int Copies() const override;
  void SetCopies(int copies) override;
  IqvDuplexPrinting Duplex() const override;
  void SetDuplex(IqvDuplexPrinting duplex) override;
  IqvScaleType ScaleToPrinter() const override;
  void SetScaleToPrinter(IqvScaleType scale) override;

  // ---- About the document ----
  std::string Title() const;
  std::string Version() const;  // "1.7"
  // Was it opened from an encrypted file?
  bool Protected() const;
  // False when that file forbids changes to whoever has only the user's password.
  bool CanModify() const;
  // False when it forbids even to fill in and to sign.
  bool CanFillForms() const;
  // What was wrong or unusual in the file: a sum of IqvWarnings. Reading pages may add some, and
  // the attribute "Errors" says more. GetWarningLevel also sets it back to 0.
  std::uint32_t WarningLevel() const;
  std::uint32_t GetWarningLevel();

  // ---- Pages ----
  int PageCount() const;
  IqvPage GetPage(int page_number) const;  // empty when it isn't there
  IqvPage CurrentPage() const;
  int CurrentPageNumber() const;
  // Nothing happens for a page that isn't there. In print preview, a number is a place in the
  // attribute "PrintSequence", when that lists any pages.
  void SetCurrentPage(const IqvPage& page);
  void SetCurrentPageNumber(int page_number);
  // An empty one behind so many pages: 0 puts it first.
  bool AddPage(int index);
  bool DuplicatePage(int page_number);
  // The only page can't be deleted.
  bool DeletePage(int page_number, bool can_undo = true);
  // The first of them has the number `destination` afterwards.
  bool MovePages(int page_number, int page_count, int destination);
  bool RotatePage(int page_number, IqvRotatePageOption option);
  bool ScalePageContents(int page_number, int percent, IqvScalePageOption option);
  // One picture in place of all that is on a page, but for its annotations; what was done on
  // that page can't be undone any more.
  bool FlattenPageContents(int page_number, int dots_per_inch);
  // ArgumentException for a page that isn't there or can't be made a picture.
  bool RasterizePageRange(int first_page, int last_page, int dots_per_inch,
                          IqvRasterizeColorOption color, IqvImageCompressionConstants compression);
  // Writes a number on each page from the first one on, in a format such as "Page #page of #pages"
  // and a font such as "Helvetica,9". The margins are twips from the edges of the page. It takes
  // the place of an earlier numbering, also of one that came with the file.
  bool SetPageNumbering(IqvPageNumbersPosition position, std::string_view font,
                        int horizontal_margin, int vertical_margin, int color, int first_page,
                        std::string_view format);

  IqvPageFormat GetPageFormat() const { return IqvPageFormat(*this); }
  // The size that is seen of the current page, or of the first one that is made, in twips.
  int PageWidth() const;
  int PageLength() const;
  bool SetPageWidth(int width);
  bool SetPageLength(int length);
  // On paper, in points, as the page is shown: cut by its crop box, and turned. Coordinates,
  // lengths and font sizes count in the page's own points, which are larger where it has a
  // /UserUnit.
  struct PageSize {
    double width;
    double height;
  };
  // Throws IqvException for a page that isn't there.
  PageSize GetPageSize(int page_number) const;

  // ---- Showing pages ----
  // Draws a page as it is shown, annotations included, and writes the picture as a PNG file. False
  // when the page isn't there or too large, its file was written over, or the stream takes no more.
  bool DrawPage(int page_number, std::ostream& png, double dots_per_inch = 72);
  // The text of a page as it is drawn, line by line. Throws IqvException for a page that isn't
  // there.
  std::string GetPageText(int page_number);
  // A zoom is the number of pixels for 2000 twips: 100 gives 72 to the inch. Without one,
  // ZoomFactor counts. These throw IqvException when the page can't be drawn.
  std::vector<std::uint8_t> GetCurrentPageAsImage(int zoom);  // a PNG file
  void DrawCurrentPage(const IqvSurface& surface);
  void DrawCurrentPageEx(const IqvSurface& surface, int zoom);
  // The pixel of the page that is scrolled to comes into the surface's corner.
  void DrawCurrentPageRT(const IqvSurface& surface, int scroll_x, int scroll_y);
  void DrawCurrentPageRTEx(const IqvSurface& surface, int scroll_x, int scroll_y, float scale);
  // With edges that aren't smoothed: the current page, and only the rows of a table document.
  void DrawAllObjects(const IqvWindowsDC& dc);
  void DrawAllRows(const IqvWindowsDC& dc);

  // ---- Objects ----
  // A sub type is what the object's "ButtonType", "SelectionType", "PolygonType" or "FrameType"
  // takes; 0 is the usual one.
  //
  // In place of a page's number.
  static constexpr int on_template = -2, on_current_page = -1, on_no_page = 0;
  // Empty when the page isn't there, the type can't be made, or the document forbids it. Without a
  // name, or with one that is taken, the document makes one: the object's Name says which.
  IqvObject CreateObjectEx(IqvObjectType type, std::string_view name, int sub_type,
                           int page_number);
  // From another document it brings all it needs, and outlives it. Of a field, the first place.
  IqvObject CreateObjectCopy(const IqvObject& source, std::string_view name, int page_number);
  // "Document", "Pages[2]", "Attachments[1]", the name of an object, or that of a form field:
  // "customer.name". The parts of a table are "name.Cells[1,3]" (row and column) and
  // "name.Rows[1]".
  IqvObject ObjectByName(std::string_view name) const;
  // The one on top. This member counts pages from 0.
  IqvObject ObjectByXY(int page_index, int x, int y) const;
  // On the current page. Optimised, they are lines made of copies of the texts, on no page.
  std::vector<IqvObject> GetObjectsInRectangle(
      int left, int top, int right, int bottom,
      IqvGetRectObjectsConstants flags =
          IqvGetRectObjectsConstants::qvGetRectObjectsInMainDocument) const;
  void LockAllObjects(bool lock);
  // Level 1 makes one text of each line and of each cell in a row, level 2 one of each paragraph;
  // all texts then lie above the other objects. With 4 added, texts that overlap stay apart, with 8
  // those that have more than a blank between them. One step of undo. Each page has a level, which
  // its duplicate shares, and is joined only beyond that; "OptimizationLevel" is the lowest.
  bool OptimizeDocument(int level);
  bool OptimizeDocument(int level, int page_number);

  // Selects those of the current page, or deselects all. No cell stays selected.
  void SelectAllObjects(bool select);
  int GetSelectedObjectCount() const;
  IqvObject GetLastSelectedObject() const;
  // Where no object is selected, the selected cells of a table get it. One step of undo for all of
  // them. False when none has such an attribute, and on a locked page, where nobody changes what is
  // selected.
  bool SetAttributeForMultipleSelection(std::string_view name, const IqvValue& value,
                                        bool can_undo = true);
  // Opens the object's editor in the document's window; false without one. An empty name only
  // closes the editor that is open.
  bool ActivateObject(std::string_view name);
  // What a user is typing becomes part of the document, and the editor stays open, with its caret
  // and its selection. Saves, exports and printing do the same.
  void TakeTypedText();

  IqvObject GetFontByName(std::string_view name) const;
  struct FontHeights {
    int descent;
    int ascent;
  };
  // In twips, of a font such as "Arial,12". Throws IqvException when there is none.
  FontHeights GetFontAttributes(std::string_view font) const;

  // ---- Finding text, and removing it ----
  // The next place where the text stands, also across objects and lines, in forms, fields and
  // annotations; a blank stands for any gap. Its page becomes the current one and its objects are
  // selected. Answers the name of the first of them; "" when there is no further match. With a size
  // in points, only text in that font is found.
  std::string ReachText(IqvReachTextOption option, std::string_view text,
                        std::string_view font_name = {}, int font_size = 0, bool bold = false,
                        bool italic = false);
  struct TextMatch {
    int page_number = 0;                   // 0 without a match, and once the document has changed
    std::vector<IqvRectangle> rectangles;  // one for each line, and column
    bool is_hidden = false;                // nobody sees it; only FindAll finds such ones
  };
  TextMatch LastMatch() const;
  // All places at once, in these capitals; the document doesn't turn to them. With everything come
  // those in hidden layers, beyond the paper and without any size, too, and slanted words have a
  // rectangle for each letter, to be redacted without their neighbours. What the end of a page
  // parts counts as two. Nothing when ProcessingProgress cancels it.
  std::vector<TextMatch> FindAll(std::string_view text, bool everything = false);
  struct TextPlace {
    int page_number = 0;  // 0 for what belongs to the whole document
    std::string place;    // "title", "bookmark", "note"; empty for the page's own text
    std::string text;     // what stands there, with some words around it
    bool has_same_capitals = false;
  };
  // Where a saved document would still say the text, to look at what a redaction has left: on the
  // pages, also in hidden layers and beyond the paper, and beside them from the title to the
  // attachments. Capitals, blanks, and the ends of lines and pages make no difference. Where it
  // may stand in what can't be searched, as a scan, the place begins with "perhaps". Throws
  // IqvException when the document can't be read.
  std::vector<TextPlace> FindEverywhere(std::string_view text) const;
  // Removes for good what lies in a rectangle of the current page, and fills that with the colour,
  // unless it is IqvNoColor. A text that crosses the edge loses the characters inside, a picture
  // those pixels; a field or an annotation that shows text there goes whole, and "Errors" names it.
  // What the template has there goes too, from all pages beneath which it lies. No undo reaches
  // back beyond it. False, and nothing has changed, when something there can't be read, for an
  // empty rectangle, and when CanModify is false.
  bool Redact(int left, int top, int right, int bottom,
              IqvRedactOptions options = IqvRedactOptions::qvRedactOptionAllObjects, int color = 0);
  // Any number of rectangles at the cost of one.
  bool Redact(std::span<const IqvRectangle> rectangles,
              IqvRedactOptions options = IqvRedactOptions::qvRedactOptionAllObjects, int color = 0);
  // For matches that are hidden: removes only text that nobody sees, and fills nothing.
  bool RedactHiddenText(std::span<const IqvRectangle> rectangles);
  // Photos name those whom they show, inside their own files. Takes such notes out of all pictures
  // of the document where they say the text, in whatever capitals, and leaves the pixels as they
  // are. Answers how many pictures had any; 0, too, when CanModify is false.
  int RedactPictureNotes(std::string_view text);
  // For a page of which "Errors" tells that some of its content can't be read: that leaves the page
  // too, so that a saved file has nothing there that nobody could look at. Without rectangles, only
  // that goes.
  bool RedactDamagedPage(std::span<const IqvRectangle> rectangles,
                         IqvRedactOptions options = IqvRedactOptions::qvRedactOptionAllObjects,
                         int color = 0);

  // ---- The document's scripts ----
  // They run by themselves, unless "AllowJavaScript" or the allowed categories of actions forbid
  // it; their errors come as the event JSConsolePrintLn. Only their timers wait for this call,
  // which answers the milliseconds until the next one is due, or -1.
  int RunTimers();
  // All scripts of one call have "ScriptTimeLimit" milliseconds; the rest of them doesn't run.
  // True when that has happened since the document was opened: totals may be wrong then.
  bool ScriptsRanOutOfTime() const;

  // ---- Undo ----
  // Of attachments, only taking one out can be undone. Putting a file in, also in place of another,
  // and describing it leaves no level.
  bool Undo() override;
  bool Redo() override;
  int UndoLevels() const override;
  int RedoLevels() const override;

  // ---- Bookmarks, links, layers ----
  IqvBookmark RootBookmark() const;
  // The page of the first one with that title becomes the current one.
  bool ReachBookmark(std::string_view title);
  void DeleteAllBookmarks();
  // Makes bookmarks of the headings from a page on. The fonts say what those of each level look
  // like: "Arial,18,700;Arial,14". Without any, the largest texts are headings.
  bool AutoBookmarks(int levels, std::string_view fonts, int first_page);
  // Makes links of all words that begin in one of these ways: "http://;https://;www.".
  bool AutoHyperlinks(std::string_view prefixes);
  bool AutoHyperlinksEx(std::string_view prefixes, bool clear_existing);
  // Deletes the links that lead to addresses; those within the document stay.
  bool DeleteAllHyperlinks();
  // Answers the id that goes into the attribute "LayerID" of objects. Where another layer has the
  // name, this one becomes "Layer-" and a number.
  std::string AddLayer(std::string_view name);
  // Answers its place in the attribute "LayerConfigs".
  int AddLayerConfiguration(std::string_view name = {});
  void DeleteAllLayers();

  // ---- The template: a second document that lies beneath the pages, like a printed form ----
  // It is shown, printed and exported with them, but is in no saved file: for a letterhead that
  // stays, use Merge. While its mode is on, what is opened or received goes into the template, and
  // InitBlank makes an empty one. Its pages give those above them their size.
  bool TemplateMode() const;
  void SetTemplateMode(bool mode);
  bool TemplateVisible() const;
  void SetTemplateVisible(bool visible);
  bool TemplatePrint() const;
  void SetTemplatePrint(bool print);
  bool TemplateRepeat() const;
  void SetTemplateRepeat(bool repeat);

  // ---- For hosts that show the document to a user ----
  IqvReportState ReportState() const;
  // Throws IqvException "Access denied" for a state that an encrypted file forbids.
  bool SetReportState(IqvReportState state);
  // The one that follows the document and carries out its commands; may be null. ArgumentException
  // for the view of another document.
  IqvReportView* GetView() const;
  void SetView(IqvReportView* view);
  IqvObjectType ActiveTool() const;  // Unknown while the mouse draws nothing
  // The panel is asked first. Without a view, the commands that need one are disabled and answer
  // false.
  bool DoCommandTool(IqvCommandTool command);
  IqvCommandToolStatus UpdateCommandTool(IqvCommandTool command) const;
  IqvActionCategoriesConstants AllowedActionCategories() const;
  void SetAllowedActionCategories(IqvActionCategoriesConstants categories);
  // Whether the event Refresh follows each change.
  bool AutoRefresh() const;
  void SetAutoRefresh(bool refresh);
  // With 0x80000 where the view has scrolled to reach another page.
  qvRefreshEventReasons RefreshEventReason() const;
  void SetRefreshEventReason(qvRefreshEventReasons reason, bool add);
  int ZoomFactor() const;
  void SetZoomFactor(int zoom);  // from 10 to 1000, else ArgumentException
  IqvScaleType ScaleToWindow() const;
  void SetScaleToWindow(IqvScaleType scale);
  int MinimumGap() const;  // around the pages
  void SetMinimumGap(int gap);
  // Hosts may call this; nothing depends on it.
  void ShowFieldsOnVirtualPage(bool show);
  // From here on, the advanced attributes of all objects have the option "hidden".
  void HideAdvancedProperties();

 private:
  std::shared_ptr<Inside::Session> session_;
};

}  // namespace Varkel::Folvane
