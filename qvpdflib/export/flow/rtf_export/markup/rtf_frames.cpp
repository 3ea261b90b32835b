#include "export/flow/rtf_export/markup/rtf_frames.h"

#include <algorithm>

#include "export/flow/rtf_export/markup/rtf_text_writer.h"
#include "export/flow/rtf_export/markup/rtf_words.h"
#include "platform/rounding.h"

namespace {

struct PlacedText {
  qvRect box;
  float angle = 0;
  std::string paragraph;  // what follows the words of its place
};

// Lines have an exact height, of which readers put four fifths above the baseline, whatever the
// face. The box is longer than the text, which must not wrap; but readers push back what
// reaches beyond the paper.
PlacedText PlaceLine(const qvDrawnLine& line, const qvRtfResources& resources,
                     const qvRectF& paper) {
  float ascent = 0;
  for (const qvDrawnRun& run : line.runs)
    ascent = std::max(ascent, run.style.size + std::max(run.rise, 0.0f));
  const float angle = qvRtfCanTurnBy(line.angle) ? line.angle : 0;
  const float room = angle == 0    ? paper.right - line.origin.x
                     : angle == 90 ? line.origin.y
                                   : paper.bottom - line.origin.y;
  const float width = line.GetWidth();
  const float length = std::clamp(room, 1.01f * width + ascent / 4, 1.1f * width + ascent);
  const qvRect box = qvRounded(qvMatrix::Rotation(-angle)
                                   .Then(qvMatrix::Translation(line.origin.x, line.origin.y))
                                   .BoundsOf({0, -ascent, length, ascent / 4}));
  qvRtfTextWriter text(resources, qvRtfTextWriter::Fit::Words);
  text.AddLine(line);
  return {box, angle,
          qvRtfDirection(line) + "\\ql" + qvRtfWord("sl", -std::max(qvRounded(1.25f * ascent), 1)) +
              text.GetText()};
}

PlacedText PlaceBlock(const qvTextBlock& block, const qvRtfResources& resources,
                      const qvRectF& paper) {
  if (const qvDrawnLine* const line = block.AsLine()) return PlaceLine(*line, resources, paper);
  using enum qvTextBlock::Alignment;
  const std::int32_t height = std::max(block.line_height, 1);
  const std::int32_t top = qvRounded(block.rows[0].pieces[0].origin.y) - height * 4 / 5;
  // Wrapped anew, it might grow into the next frame. Its rows are fitted, and so justified already.
  const qvTextBlock::Alignment alignment = block.alignment == Justified ? Left : block.alignment;
  const std::int32_t spare = 15 + block.box.Width() / 25;
  const std::int32_t left = block.box.left - (alignment == Right    ? spare
                                              : alignment == Center ? spare / 2
                                                                    : 0);
  qvRtfTextWriter text(resources, qvRtfTextWriter::Fit::Runs);
  text.AddBlock(block);
  return {{left, top, left + block.box.Width() + spare, block.box.bottom + height},
          0,
          qvRtfDirection(block) + qvRtfAlignment(alignment) + qvRtfFirstIndent(block) +
              qvRtfWord("sl", -height) + text.GetText()};
}

}  // namespace

bool qvRtfCanTurnBy(float angle) {
  return angle == 0 || angle == 90 || angle == 270;
}

std::string qvFormatRtfFrame(const qvTextBlock& block, const qvRtfResources& resources,
                             const qvRectF& paper) {
  const auto [box, angle, paragraph] = PlaceBlock(block, resources, paper);
  // A place of 0, and some below it, stand for an alignment.
  return "\\pard\\plain\\pvpg\\phpg" + qvRtfWord("posx", std::max(box.left, 1)) +
         qvRtfWord("posy", std::max(box.top, 1)) + qvRtfWord("absw", box.Width()) + paragraph +
         "\\par\r\n";
}

std::string qvFormatRtfTextBox(const qvTextBlock& block, const qvRtfResources& resources,
                               const qvRectF& paper, std::int64_t order) {
  constexpr std::int32_t spare = 84, text_box = 202, downwards = 1, upwards = 2;
  const auto [box, angle, paragraph] = PlaceBlock(block, resources, paper);
  std::string shape = qvRtfShapeOpening({box.left - (angle == 270 ? spare : 0), box.top,
                                         box.right + (angle == 270 ? 0 : spare),
                                         box.bottom + (angle == 90 ? 0 : spare)},
                                        order) +
                      qvRtfProperty("shapeType", text_box);
  for (const char* const name :
       {"fFilled", "fLine", "dxTextLeft", "dyTextTop", "dxTextRight", "dyTextBottom"})
    shape += qvRtfProperty(name, 0);
  if (angle != 0) shape += qvRtfProperty("txflTextFlow", angle == 90 ? upwards : downwards);
  // Readers that know no shapes show what stands behind them instead.
  const std::string text = "\\pard\\plain" + paragraph + "\\par}}";
  return shape + "{\\shptxt" + text + "{\\shprslt" + text + "\r\n";
}
