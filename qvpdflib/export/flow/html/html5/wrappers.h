// Clips, masks, blending and the opacity of groups are elements around what they hold for. These
// have the page's corner as theirs, and stay open for as long as the next element needs them too.
#pragma once

#include <map>
#include <string>
#include <tuple>
#include <vector>

#include "export/flow/html/shared/markup.h"
#include "export/flow/html/shared/paper_clip.h"

namespace html {

class Wrappers {
 public:
  using Styles = std::vector<std::string>;  // of one wrapper each, the outermost first

  explicit Wrappers(Markup& markup) : markup_(markup) {}

  // Adds those of the clip; a figure that is new on this page is defined in the markup.
  void AddClip(Styles& styles, const PaperClip& clip, bool with_box);
  // What is written next lies in these, and in those of the open layers.
  void Enter(Styles styles);
  void BeginLayer(Styles styles);
  void EndLayer();
  void EndPage();

 private:
  int Define(const qvClipRef& figure, const PaperClip& clip);

  Markup& markup_;
  std::vector<Styles> layers_;
  Styles open_;  // within the last layer
  int clip_counter_ = 0;
  std::map<std::tuple<qvClipRef, double, double>, int> clip_numbers_;  // by figure and shift
};

}  // namespace html
