/*
 * Writes the HTML files and the frame around each page. Markup gathers in one buffer, which moves
 * to the open file at the end of each page and again when the file is closed. StartDocument opens
 * the first file; with MultiplePages, StartPage closes it and opens another for each later page.
 * EndPage adds the pictures of the drawings, the links and an end marker, and only then moves the
 * page offset and index on, since places, names and ids depend on them.
 */
#include "export/flow/html/classic/html_dc.h"

#include <algorithm>

#include "export/flow/html/classic/navigation.h"
#include "export/flow/html/shared/fitted_text.h"
#include "platform/system/clock.h"
#include "platform/units.h"

namespace html {
namespace {

// "31/12/2026 11:59:00 ", by the clock of twelve hours.
std::string CreationDate() {
  const std::int64_t now = qvNow();
  const qvDateTime date = qvDateFromSeconds(now + qvLocalOffset(now));
  // Adding 100 and dropping the first digit keeps a leading zero: 7 becomes 107, then 07.
  const auto two_digits = [](int number) { return std::to_string(100 + number).substr(1); };
  // Hours run from 12 through 1 to 11: hour 0 gives 12, hour 12 gives 12 and hour 13 gives 1.
  return (Markup() << two_digits(date.day) << "/" << two_digits(date.month) << "/" << date.year
                   << " " << two_digits((date.hour + 11) % 12 + 1) << ":" << two_digits(date.minute)
                   << ":" << two_digits(date.second) << " ")
      .Take();
}

std::string IdOfPage(std::size_t index) {
  return "Page" + std::to_string(index + 1);
}

}  // namespace

qvHtmlDC::qvHtmlDC(const std::filesystem::path& file, SiteFiles& files, Options options)
    : qvWebDC(files), path_(file), options_(std::move(options)) {}

// ---- Files ----

bool qvHtmlDC::StartDocument() {
  OpenFile(0);
  return true;
}

bool qvHtmlDC::EndDocument() {
  const bool has_layers = options_.page_mode == PageMode::Layers;
  // Has to come before CloseFile, which ends the body.
  if (has_layers && options_.pages.size() > 1)
    markup_ << MarkupOfLayerNavigation(options_.pages.size());
  CloseFile();
  if (has_layers || options_.page_mode == PageMode::MultiplePages)
    WriteButtonPictures(files_, path_.parent_path());
  return true;
}

std::filesystem::path qvHtmlDC::FileOfPage(std::size_t index) const {
  // The first page keeps the name that was asked for; later ones add their index, so report.html
  // is followed by report1.html.
  if (index == 0) return path_;
  return path_.parent_path() /
         (path_.stem().string() + std::to_string(index) + path_.extension().string());
}

void qvHtmlDC::OpenFile(std::size_t page_index) {
  file_ = &files_.Open(FileOfPage(page_index));
  markup_ << byte_order_mark << "<!DOCTYPE HTML PUBLIC \"-//-//W3C//DTD HTML 3.2//EN\">\r\n"
          << "<HTML>\r\n<HEAD>\r\n"
          << "<META name=\"generator\" content=\"" << EscapeText(options_.generator) << "\">\r\n"
          << "<META name=\"creation-date\" content=\"" << CreationDate() << "\">\r\n"
          << "<TITLE>" << EscapeText(options_.title)
          << "</TITLE>\r\n"
          // Letters take no room in their lines, so that a baseline is the middle of its line.
          << "<STYLE>BODY {font-size:0; " << exact_widths_style << "} FONT {line-height:0;} "
          << "IMG {display:block;} P {margin:0;} TABLE {border-collapse:collapse;} "
          << "TD {padding:0; box-sizing:border-box;}</STYLE>\r\n</HEAD>\r\n"
          << "<BODY bgcolor=\"#" << ColorToHex(options_.background)
          << "\" text=\"#000000\" topmargin=0 leftmargin=0 marginheight=0 marginwidth=0 >\r\n";
}

void qvHtmlDC::CloseFile() {
  (markup_ << "</BODY>\r\n</HTML>").MoveTo(file_->Stream(), false);
  file_->Finish();
}

std::string qvHtmlDC::SavePicture(const std::string& folder, const std::string& name,
                                  const qvImageFile& picture) {
  // A root is dropped from the folder and, below, from the joined path, because joining an
  // absolute path would replace the folder of the page instead of going below it.
  const std::filesystem::path below = std::filesystem::path(folder).relative_path() / name;
  const std::filesystem::path file = path_.parent_path() / below.relative_path();
  files_.WritePicture(file.parent_path(), file.filename().string(), picture);
  return PathToAddress(below.relative_path().generic_string());
}

// ---- Pages ----

void qvHtmlDC::StartPage(int width, int height) {
  qvWebDC::StartPage(width, height);
  if (options_.page_mode == PageMode::MultiplePages && page_index_ > 0) {
    CloseFile();
    OpenFile(page_index_);
  }
  // This span stays open until EndPage, so that everything on the page is shown or hidden with it.
  if (options_.page_mode == PageMode::Layers) {
    markup_ << "\r\n<SPAN ID=Span" << page_index_ + 1
            << " STYLE=\"position:absolute;visibility:" << (page_index_ == 0 ? "visible" : "hidden")
            << "\">\r\n";
  }
}

void qvHtmlDC::EndPage() {
  qvWebDC::EndPage();
  // Overlay and background still need the clip, offset and index of this page, so they are written
  // before any of that is reset or moved on.
  WriteOverlay();
  WriteBackground();
  WriteOtherLinks(page_offset_);
  background_.reset();
  overlay_.reset();
  picture_area_ = {};
  known_clip_ = {};
  if (options_.page_mode != PageMode::Piled) {
    // Lets the browser scroll to the end of the paper, where the next page may begin.
    const bool has_next = options_.page_mode == PageMode::SinglePage;
    // The marker at the end of one page is the target for links to the next: the first page writes
    // the id Page2, which AttributesOfPage uses for index 1.
    markup_ << "<SPAN" << (has_next ? " ID=" + IdOfPage(page_index_ + 1) : "")
            << " STYLE=\"position:absolute;left:71.76pt;top:"
            << WithDecimals(qvTwipsToPoints(page_offset_ + paper.bottom), 2)
            << "pt;font-size:1px\">&#160;</SPAN>\r\n";
  }
  if (options_.page_mode == PageMode::Layers) markup_ << "</SPAN>\r\n";
  if (options_.page_mode == PageMode::MultiplePages) WritePageLinks();
  if (options_.page_mode == PageMode::SinglePage) page_offset_ += paper.bottom;
  markup_.MoveTo(file_->Stream(), false);
  ++page_index_;
}

void qvHtmlDC::WritePageLinks() {
  const auto write = [&](Button button, std::size_t index) {
    const std::string address = PathToAddress(FileOfPage(index).filename().string());
    markup_ << MarkupOfButton(button, "href=\"" + address + "\"");
  };
  if (page_index_ > 0) write(Button::Previous, page_index_ - 1);
  if (page_index_ + 1 < options_.pages.size()) write(Button::Next, page_index_ + 1);
}

std::string qvHtmlDC::AttributesOfPage(std::size_t index) const {
  using enum PageMode;
  if (options_.page_mode == MultiplePages)
    return " href=\"" + PathToAddress(FileOfPage(index).filename().string()) + "\"";
  // A bare # leads to the top of the file, where the first page begins. With layers the script
  // does the work, and its numbers count from one like the ids of the spans.
  const bool is_below = options_.page_mode == SinglePage && index > 0;
  const std::string action = options_.page_mode == Layers
                                 ? " onClick=\"showPage(" + std::to_string(index + 1) + ")\""
                                 : std::string();
  return " href=\"#" + (is_below ? IdOfPage(index) : "") + "\"" + action;
}

// Adds the page offset itself, so callers give places on their own page. The span is left open;
// the caller writes its content and closes it.
void qvHtmlDC::WriteSpan(qvPointF corner, Level level, std::string_view style) {
  markup_ << "<SPAN STYLE=\"color:#000000;position:absolute;left:"
          << WithDecimals(qvTwipsToPoints(corner.x), 2)
          << "pt;top:" << WithDecimals(qvTwipsToPoints(corner.y + page_offset_), 2) << "pt;"
          << style << "z-index:" << static_cast<int>(level) << ";\">";
}

}  // namespace html
