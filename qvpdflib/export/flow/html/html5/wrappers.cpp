/*
 * Keeps a stack of nested div elements open around the drawing and changes only the part that
 * differs from what the next element needs. AddClip turns a clip into styles and writes new clip
 * paths at once, so it is called before the Enter that uses those styles. A layer puts its own
 * wrappers aside, so that Enter can't close them until EndLayer, which needs a matching
 * BeginLayer.
 */
#include "export/flow/html/html5/wrappers.h"

#include <algorithm>

#include "export/flow/html/html5/svg_shapes.h"

namespace html {

void Wrappers::AddClip(Styles& styles, const PaperClip& clip, bool with_box) {
  if (with_box) styles.push_back(ClipStyle(clip.box));
  for (const qvClipRef& figure : clip.figures)
    styles.push_back((Markup() << "clip-path:url(#clip" << Define(figure, clip) << ");").Take());
}

int Wrappers::Define(const qvClipRef& figure, const PaperClip& clip) {
  // A new entry starts as 0, which no clip has as its number, since the counter is raised before
  // use.
  int& number = clip_numbers_[{figure, clip.to_paper.e, clip.to_paper.f}];
  if (number != 0) return number;
  number = ++clip_counter_;
  qvPathRef path = figure->GetPath();
  if (!path) {
    // A figure without a path stands for everything outside its rectangle. Under the even-odd rule
    // a point in the rectangle lies in both frames and is cut away, while one outside lies only in
    // the large frame and stays.
    constexpr float far = 1e6;
    qvPathBuilder frame;
    frame.AddRectangle(figure->GetRectangle());
    frame.AddRectangle({-far, -far, far, far});
    path = frame.Finish();
  }
  const bool is_winding = figure->GetPath() && figure->GetRule() == FillRule::Winding;
  // Outside of an svg element, the unit of a clip is a pixel.
  markup_ << "<svg style=\"position:absolute\" width=\"0\" height=\"0\"><defs><clipPath id=\"clip"
          << number << "\"><path d=\"";
  // WritePathData writes points, so the scale makes its numbers pixels: 72 points come out as 96.
  WritePathData(markup_, *path, clip.to_paper.Then(qvMatrix::Scale(96.0 / 72, 96.0 / 72)));
  markup_ << "\" clip-rule=\"" << (is_winding ? "nonzero" : "evenodd")
          << "\" /></clipPath></defs></svg>\n";
  return number;
}

void Wrappers::Enter(Styles styles) {
  // With A, B, C open and A, D wanted, A stays, two elements are closed and one is opened. The
  // iterators point into both lists, so open_ is replaced last.
  const auto [first_closed, first_opened] = std::ranges::mismatch(open_, styles);
  for (auto style = first_closed; style != open_.end(); ++style)
    markup_ << "</div>\n";
  for (auto style = first_opened; style != styles.end(); ++style)
    markup_ << "<div style=\"position:absolute; top:0pt; left:0pt; " << *style << "\">\n";
  open_ = std::move(styles);
}

void Wrappers::BeginLayer(Styles styles) {
  // Closing everything first gives the layer elements of its own, which no earlier content shares.
  Enter({});
  Enter(std::move(styles));
  layers_.push_back(std::exchange(open_, {}));
}

void Wrappers::EndLayer() {
  Enter({});
  // The content's wrappers are closed by now. The layer's own ones become the open ones again, so
  // that the last Enter closes them.
  open_ = std::move(layers_.back());
  layers_.pop_back();
  Enter({});
}

void Wrappers::EndPage() {
  Enter({});
  // Each page defines its clips anew. The counter runs on, so an id isn't used twice in the
  // document.
  clip_numbers_.clear();
}

}  // namespace html
