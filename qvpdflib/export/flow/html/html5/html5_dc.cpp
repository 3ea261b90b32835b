/*
 * Writes the frame of the document and of each page, and surrounds drawn elements with the
 * blending, masks and clips they need. Markup gathers in markup_ and moves to the stream at the
 * end of a page, or earlier when it grows long, so what is written cannot be changed later.
 * Drawing goes through EnterDrawing or Enter, which collect styles and hand them to wrappers_;
 * layers do the same through BeginLayer. A soft mask becomes an embedded picture whose style is
 * kept for reuse within the page.
 */
#include "export/flow/html/html5/html5_dc.h"

#include "export/flow/html/shared/fitted_text.h"
#include "platform/units.h"

namespace html {
namespace {

// The names stand in the order of the BlendMode values, which index them directly. A value beyond
// the table gives "normal".
std::string_view NameOfBlendMode(BlendMode mode) {
  constexpr std::string_view names[] = {"normal",     "multiply",   "screen",      "overlay",
                                        "darken",     "lighten",    "color-dodge", "color-burn",
                                        "hard-light", "soft-light", "difference",  "exclusion",
                                        "hue",        "saturation", "color",       "luminosity"};
  const auto index = static_cast<std::size_t>(mode);
  return names[index < std::size(names) ? index : 0];
}

std::string IdOfPage(std::size_t number) {
  return "Page_" + std::to_string(number);
}

}  // namespace

qvHtml5DC::qvHtml5DC(qvIOBasic& stream, SiteFiles& files, Options options)
    : qvWebDC(files), stream_(stream), options_(std::move(options)) {
  // The member is inherited, so it can only be set in the body, not in the initializer list.
  makes_controls = true;
}

// ---- Document and pages ----

bool qvHtml5DC::StartDocument() {
  page_number_ = 1;
  // Only UTF-16 output starts with the mark, and it has to precede all other markup, even when
  // just the page blocks are wanted.
  if (!options_.is_utf8) markup_ << byte_order_mark;
  if (!options_.is_full_document) return true;
  markup_ << "<!DOCTYPE html>\n<html>\n<head>\n"
          << "<meta http-equiv=\"Content-Type\" content=\"text/html; charset="
          << (options_.is_utf8 ? "UTF-8" : "UTF-16") << "\"/>\n"
          << "<title>" << EscapeText(options_.title) << "</title>\n"
          << "<style type=\"text/css\">\n<!--\nsvg {display:block;}\n-->\n</style>\n</head>\n"
          << "<body style=\"background-color:#ffffff; color:#000000; margin:0pt;\" >\n"
          << "<form method=\"post\" >\n";
  return true;
}

bool qvHtml5DC::EndDocument() {
  if (options_.is_full_document) markup_ << "</form >\n</body>\n</html>\n";
  markup_.MoveTo(stream_, options_.is_utf8);
  return true;
}

void qvHtml5DC::StartPage(int width, int height) {
  qvWebDC::StartPage(width, height);
  markup_ << "<div id=\"" << IdOfPage(page_number_)
          << "\" style=\"position:relative; margin:0pt; background-color:#ffffff; width:"
          << qvTwipsToPoints(width) << "pt; height:" << qvTwipsToPoints(height)
          << "pt; overflow:hidden; border:1pt solid #000000; display:block; " << exact_widths_style
          << "\">\n";
}

void qvHtml5DC::EndPage() {
  qvWebDC::EndPage();
  // Open wrappers lie inside the page's div, so they must be closed before the links that belong
  // to the page itself and before its end tag.
  wrappers_.EndPage();
  WriteOtherLinks(0);
  markup_ << "</div>\n";
  markup_.MoveTo(stream_, options_.is_utf8);
  known_mask_ = {};
  rasterized_pixels_ = 0;
  ++page_number_;
}

std::string qvHtml5DC::AttributesOfPage(std::size_t index) const {
  // The index counts from 0 and page ids from 1: index 0 leads to "#Page_1".
  return " href=\"#" + IdOfPage(index + 1) + "\"";
}

// ---- Surroundings ----

void qvHtml5DC::BeginLayer(const qvTransparency& transparency) {
  Wrappers::Styles styles;
  AddMixing(styles, transparency);
  if (transparency.fill_alpha < 1)
    styles.push_back((Markup() << "opacity:" << transparency.fill_alpha << ";").Take());
  const PaperClip& clip = OnPaper(State().clip);
  wrappers_.AddClip(styles, clip, clip.box != paper);
  wrappers_.BeginLayer(std::move(styles));
}

void qvHtml5DC::Enter(const qvRectF& box, const qvClipRef& clip,
                      const qvTransparency& transparency) {
  constexpr std::size_t longest_wait = 1 << 20;
  // Past 1,048,576 characters the text goes out in mid-page, which keeps memory bounded on pages
  // with much drawing.
  if (markup_.Text().size() > longest_wait) markup_.MoveTo(stream_, options_.is_utf8);
  // Each element blends with those before it.
  if (transparency.blend_mode != BlendMode::Normal) wrappers_.Enter({});
  Wrappers::Styles styles;
  AddMixing(styles, transparency);
  const PaperClip& on_paper = OnPaper(clip);
  // A clip that does not cut the element's box is left out, which spares a wrapper.
  wrappers_.AddClip(styles, on_paper, on_paper.box != paper && on_paper.Cuts(box));
  wrappers_.Enter(std::move(styles));
}

// On false the caller must draw nothing, as no wrappers have been entered.
bool qvHtml5DC::EnterDrawing(const qvRectF& box) {
  if (ShownPartOf(box).IsEmpty()) return false;
  // Waiting text was drawn earlier and may enter wrappers of its own, so it must be written before
  // this drawing's are chosen.
  FlushText();
  Enter(GetMatrixToPaper().BoundsOf(box), State().clip, AsShown(State().transparency));
  return true;
}

// Blending comes first: within a mask or a clip there would be nothing to blend with.
void qvHtml5DC::AddMixing(Wrappers::Styles& styles, const qvTransparency& transparency) {
  if (transparency.blend_mode != BlendMode::Normal)
    styles.push_back("mix-blend-mode:" + std::string(NameOfBlendMode(transparency.blend_mode)) +
                     ";");
  if (transparency.soft_mask) styles.push_back(StyleOfMask(transparency.soft_mask));
}

// Always embedded: a browser takes no mask from a file of the same machine.
const std::string& qvHtml5DC::StyleOfMask(const qvRef<IqvSoftMask>& mask) {
  // The style holds positions on paper, so the same mask under another origin has to be made anew.
  if (known_mask_.mask == mask && known_mask_.origin == origin_) return known_mask_.style;
  // True when the mask is 0 everywhere outside its box: its backdrop gives 0, and the transfer, if
  // there is one, maps 0 to 0. The picture then needs only the box; otherwise it has to cover the
  // whole paper.
  const bool hides_the_rest = (!mask->IsLuminosity() || mask->GetBackdrop() == 0) &&
                              (mask->GetTransfer().empty() || mask->GetTransfer().front() == 0);
  const qvMatrix to_paper = GetMatrixToPaper();
  const qvRectF area =
      hides_the_rest ? paper.Intersected(to_paper.BoundsOf(mask->GetBox())) : paper;
  const qvImageFile picture = Rasterize(area, [&](qvDC& dc) {
    dc.SetTransparency({.soft_mask = mask});
    dc.SelectPen(qvPen::None());
    dc.SelectBrush(qvFill::Solid(0));
    // A filled rectangle drawn under the mask leaves the mask's values as the picture's alpha,
    // which is what CSS masks with. The extra 20 twips keep the rectangle's own edges out of the
    // picture.
    dc.DrawRectangle(to_paper.Inverse().value_or(qvMatrix()).BoundsOf(area.Inflated(20, 20)));
  });
  Markup style;
  // The element reaches from the paper's corner to the far edges of the area. An area from 200 to
  // 1000 twips gives a width of 50pt, with the mask at 10pt and 40pt wide.
  style << "width:" << ToPoints(area.right) << "pt; height:" << ToPoints(area.bottom)
        << "pt; mask:url('" << DataAddressOf(picture) << "') " << ToPoints(area.left) << "pt "
        << ToPoints(area.top) << "pt / " << ToPoints(area.Width()) << "pt "
        << ToPoints(area.Height()) << "pt no-repeat;";
  known_mask_ = {mask, origin_, style.Take()};
  // The reference points into known_mask_, so it holds only until the next mask is made or the
  // page ends.
  return known_mask_.style;
}

}  // namespace html
