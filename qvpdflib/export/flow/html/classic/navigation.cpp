/*
 * Produces the previous and next buttons as linked pictures, their image files, and a script that
 * turns pages within one document. The markup and the picture writer take the file names from the
 * same function, so the two must stay in step. Pictures are addressed by bare name and must
 * therefore lie where the page's relative addresses lead.
 */
#include "export/flow/html/classic/navigation.h"

#include "export/flow/html/shared/markup.h"

namespace html {
namespace {

// The next button's left offset of 26px in MarkupOfButton is this width, so that the two buttons
// touch.
constexpr int button_width = 26, button_height = 24;

std::string FileOfButton(Button button) {
  return button == Button::Previous ? "prev.png" : "next.png";
}

qvImageFile DrawButton(Button button) {
  constexpr std::uint32_t light = 0xFFFFFFFF, face = 0xFFC0C0C0, shadow = 0xFF606060;
  qvCanvas canvas(button_width, button_height, shadow);
  // Three fills on top of each other make a raised edge: the second leaves the shadow visible at
  // the right and bottom, the third leaves the light at the left and top.
  canvas.FillPixels({0, 0, button_width - 1, button_height - 1}, {.color = light});
  canvas.FillPixels({1, 1, button_width - 1, button_height - 1}, {.color = face});
  // The base mirrors the tip within the width of 26: a tip at 8 has its base at 18, and a tip at
  // 18 has it at 8.
  const float tip = button == Button::Previous ? 8 : 18;
  qvPathBuilder triangle;
  triangle.MoveTo({tip, 12});
  triangle.LineTo({button_width - tip, 6});
  triangle.LineTo({button_width - tip, 18});
  canvas.FillPath(*triangle.Finish(), FillRule::Winding, {.color = 0xFF202020});
  return qvMakeImageFile(canvas);
}

}  // namespace

// The attributes are written as they come, so they must be finished markup.
std::string MarkupOfButton(Button button, std::string_view attributes) {
  return (Markup() << "<SPAN STYLE=\"position:absolute;left:"
                   << (button == Button::Previous ? "0" : "26px") << ";top:0;z-index:4;\"><a "
                   << attributes << "><IMG SRC=\"" << FileOfButton(button) << "\" border=0 alt=\""
                   << (button == Button::Previous ? "Previous page" : "Next page")
                   << "\"></a></SPAN>")
      .Take();
}

// The script starts at page 1, so "Span1" must be visible at first and the others hidden. Numbers
// outside the range are ignored: with three pages, "next" on the third asks for 4 and changes
// nothing.
std::string MarkupOfLayerNavigation(std::size_t page_count) {
  return (Markup()
          << MarkupOfButton(Button::Previous, "href=\"#\" onClick=\"prevPage()\"")
          << MarkupOfButton(Button::Next, "href=\"#\" onClick=\"nextPage()\"")
          << "<SCRIPT language=\"JavaScript\">var page = 1, maxpage = " << page_count
          << ";\r\n"
             "function showPage(number){if ( number < 1 || number > maxpage ) return;"
             "document.getElementById(\"Span\" + page).style.visibility = \"hidden\";"
             "page = number;"
             "document.getElementById(\"Span\" + page).style.visibility = \"visible\";}\r\n"
             "function nextPage(){showPage(page + 1);}\r\n"
             "function prevPage(){showPage(page - 1);}</SCRIPT>\r\n")
      .Take();
}

void WriteButtonPictures(SiteFiles& files, const std::filesystem::path& folder) {
  for (const Button button : {Button::Previous, Button::Next})
    files.WritePicture(folder, FileOfButton(button), DrawButton(button));
}

}  // namespace html
