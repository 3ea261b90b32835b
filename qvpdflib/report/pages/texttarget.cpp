/*
 * Turns the glyphs drawn on a device into plain text. DrawText lays out a single run and hands it
 * to TakeText, which goes glyph by glyph: BeginAt compares the glyph's place with the end of the
 * last text and adds a separator where needed, then the font appends its characters. The text
 * grows over all calls until Finish takes it out.
 */
#include "report/pages/texttarget.h"

#include <cmath>

#include "dc/textline.h"
#include "platform/text.h"

float qvTextTarget::DrawText(const qvTextRun& run) {
  const qvPDFFont* const font = State().font.get();
  if (!font) return run.x;
  const qvTextLine line(*font, run, reverse_text);
  TakeText({*font, line.Codes(), line.Places(), line.ToPage().Apply({line.Width(), 0}),
            line.EmToPage()});
  return run.x + line.Width();
}

bool qvTextTarget::TakeText(const qvContentText& text) {
  const qvMatrix& em = text.em_to_page;
  const bool is_upright = text.font.IsUpright();
  const qvPointF along = em.ApplyVector(is_upright ? qvPointF{0, -1} : qvPointF{1, 0});
  const float em_length = std::hypot(along.x, along.y);
  // A collapsed matrix gives no direction to divide by, so its text is skipped but still counts as
  // taken.
  if (em_length == 0) return true;
  const qvPointF direction{along.x / em_length, along.y / em_length};
  const double size = std::hypot(em.c, em.d);
  for (std::size_t i = 0; i < text.codes.size(); ++i) {
    const qvPointF place = text.places[i];
    BeginAt(place, direction, size);
    const std::size_t length = text_.size();
    text.font.AppendText(text.codes[i].code, text_);
    // Blanks of a line's end are no gap before the next one.
    if (text_.size() == length) continue;
    OnCode(text, i, text_.size() - length);
    const float advance = text.codes[i].advance * em_length;
    end_ = {place.x + direction.x * advance, place.y + direction.y * advance};
  }
  return true;
}

void qvTextTarget::BeginAt(qvPointF place, qvPointF direction, double size) {
  if (std::exchange(has_line_, true)) {
    const double x = place.x - end_.x;
    const double y = place.y - end_.y;
    // At size 10, a glyph 1.5 behind the end joins the word, one 2.5 behind it gets a blank, and
    // one 1.2 off the baseline starts a new line. A jump back counts as a gap too.
    const double gap = x * direction.x + y * direction.y;
    const double off = std::fabs(y * direction.x - x * direction.y);
    constexpr double same_line = 0.1;
    constexpr double widest_gap = 0.199;  // a fifth, as rounded numbers have it
    const bool turned = direction.x * direction_.x + direction.y * direction_.y < 0.99;
    if (turned || off > same_line * size) {
      text_ += u'\n';
    } else if (std::fabs(gap) > widest_gap * size && text_.back() != u' ') {
      text_ += u' ';
    }
  }
  direction_ = direction;
}

std::string qvTextTarget::Finish() {
  if (!text_.empty() && text_.back() != u'\n') text_ += u'\n';
  has_line_ = false;
  return WideToUTF8(std::exchange(text_, {}));
}
