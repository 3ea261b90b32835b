/*
 * Collects the small masks that came with a letter and writes them out as glyphs of Type 3 fonts.
 * Use brings a mask to em, so that equal letters get equal keys wherever they stand on a page, and
 * looks for it in codes_. Only a new one goes on to Add, which finds it a font where its code is
 * still free. Finish then builds the widths, encodings and glyph procedures from what fonts_
 * holds; it has to come after the last Use, and only once, because it appends to the arrays of the
 * fonts.
 */
#include "import/postscript/job_letters.h"

#include <algorithm>
#include <cmath>

#include "dc/pdf/content.h"
#include "platform/text.h"
#include "psinterpreter/graphics/path.h"

namespace {

// Finish puts 1/100 into FontMatrix, so one unit of glyph space is one sample, and widths and
// boxes are in samples too.
constexpr double samples_per_em = 100;

double RoundedTo(double value, double step) {
  return std::round(value / step) * step;
}

// The same for all letters of one size, whatever computing has left in the last digits.
qvMatrix EmOfSamples(const psImageRecord& record) {
  // The matrix takes the unit square to the page, so a division by the width gives the size of one
  // sample, and a hundred of those an em. A mask 50 samples wide with m.a = 6 has across = 2, thus
  // an em of 12.
  const qvMatrix& m = record.matrix;
  const double across = samples_per_em / record.samples->width;
  const double up = samples_per_em / record.samples->height;
  // The lower bound keeps the logarithm below from getting a zero.
  const double largest = std::max(std::fabs(m.a) + std::fabs(m.b), 1e-6) * across;
  // Leaves five digits of the largest: 12 has a logarithm of 1.08, rounded up to 2, and 10^(2-5)
  // is a step of 0.001. So 12.000004 and 11.999998 both become 12.
  const double step = std::pow(10, std::ceil(std::log10(largest)) - 5);
  return {RoundedTo(m.a * across, step),
          RoundedTo(m.b * across, step),
          RoundedTo(m.c * up, step),
          RoundedTo(m.d * up, step),
          0,
          0};
}

}  // namespace

// The pointer in the answer goes into codes_. It stays good while more letters come, as an
// unordered_map doesn't move its elements when it grows.
std::optional<qvPSJobLetters::Letter> qvPSJobLetters::Use(const psImageRecord& record) {
  constexpr std::size_t largest = 8192;  // bytes
  constexpr std::uint64_t bytes_of_a_letter = 2048;
  constexpr double farthest = 1000;  // em
  const psSamples& samples = *record.samples;
  if (!record.letter || samples.bytes.size() > largest) return std::nullopt;
  qvMatrix em_to_page = EmOfSamples(record);
  // In an image mask a 0 paints by default; a Decode that starts with 1 turns that round.
  Glyph glyph{.width = samples.width,
              .height = samples.height,
              .is_flipped = em_to_page.Determinant() < 0,
              .paints_ones = record.Decode[0] != 0};
  // The flip moves from the matrix into the glyph, so flipped and upright letters of one size
  // share a matrix. With a = 12 and d = -12 the determinant is -144, d becomes 12, and
  // WriteProcedure draws the rows the other way round.
  if (glyph.is_flipped) {
    em_to_page.c = -em_to_page.c;
    em_to_page.d = -em_to_page.d;
  }
  const std::optional<qvMatrix> page_to_em = em_to_page.Inverse();
  if (!page_to_em) return std::nullopt;

  const auto to_em = [&](double x, double y) {
    return psPoint{page_to_em->a * x + page_to_em->c * y, page_to_em->b * x + page_to_em->d * y};
  };
  // Measured from the origin of the letter, not of the page. With an em of 12, an origin at x =
  // 100 and a mask at 101.2, the corner is at 0.1 em, which is stored as 1000 and becomes a left
  // of 10 samples.
  const psPoint corner =
      to_em(record.matrix.e - record.letter->origin.x, record.matrix.f - record.letter->origin.y);
  const psPoint advance = to_em(record.letter->advance.x, record.letter->advance.y);
  for (const double distance : {corner.x, corner.y, advance.x}) {
    // A NaN fails this comparison too, and is turned away. The bound also keeps the products below
    // within 10^7, far inside what llround can answer.
    if (!(std::fabs(distance) < farthest)) return std::nullopt;
  }
  // Hundredths of a sample.
  const std::int64_t values[] = {samples.width,
                                 samples.height,
                                 std::llround(corner.x * samples_per_em * 100),
                                 std::llround(corner.y * samples_per_em * 100),
                                 std::llround(advance.x * samples_per_em * 100),
                                 glyph.is_flipped,
                                 glyph.paints_ones};
  // Neither the code nor the size on the page is in the key. The same glyph with the same text
  // under another code therefore gets the code of the first one.
  std::string key(reinterpret_cast<const char*>(values), sizeof values);
  key.append(reinterpret_cast<const char*>(samples.bytes.data()), samples.bytes.size());
  const std::u16string& text = record.letter->text;
  key.append(reinterpret_cast<const char*>(text.data()), text.size() * sizeof(char16_t));
  const auto [known, is_new] = codes_.try_emplace(std::move(key));
  if (is_new) {
    charge_.Add(bytes_of_a_letter + 4 * samples.bytes.size());
    // Taken from the rounded values of the key, not from the doubles, so the glyph doesn't depend
    // on which of several nearly equal letters came first.
    glyph.left = static_cast<double>(values[2]) / 100;
    glyph.bottom = static_cast<double>(values[3]) / 100;
    glyph.advance = static_cast<double>(values[4]) / 100 / samples_per_em;
    glyph.samples = samples.bytes;
    glyph.text = text;
    known->second = Add(std::move(glyph), record.letter->code);
  }
  return Letter{&known->second, em_to_page};
}

// Letters keep the code that the job has for them, from which readers guess the text. So those of
// another font go into another one, where the line probably goes on.
qvPSJobFonts::Code qvPSJobLetters::Add(Glyph glyph, std::uint32_t code) {
  // Strings of a Type 3 font have one byte for each code: 321 becomes 65.
  code &= 255;
  const auto is_free = [&](const Font& font) { return !font.glyphs.contains(code); };
  // The font used last is tried first, then all from the beginning. If none is free, last_ ends up
  // at the size of the list, and that is the place of the font added next.
  if (last_ >= fonts_.size() || !is_free(fonts_[last_]))
    last_ = static_cast<std::size_t>(std::ranges::find_if(fonts_, is_free) - fonts_.begin());
  if (last_ == fonts_.size()) fonts_.push_back({qvMakeRef<qvPSJobFont>(), {}});
  const double advance = glyph.advance;
  fonts_[last_].glyphs.emplace(code, std::move(glyph));
  return {fonts_[last_].font, code, 1, advance};
}

Bytes qvPSJobLetters::WriteProcedure(const Glyph& glyph) {
  // The corner of a flipped glyph is its upper one. With bottom = 30 and height = 20 the box goes
  // from 10 to 30, and the negative height below draws from 30 down to 10.
  const double bottom = glyph.is_flipped ? glyph.bottom - glyph.height : glyph.bottom;
  std::string text = qvExactOperator({glyph.advance * samples_per_em, 0, glyph.left, bottom,
                                      glyph.left + glyph.width, bottom + glyph.height},
                                     "d1");
  const double height = glyph.is_flipped ? -glyph.height : glyph.height;
  text += qvExactOperator(
      {static_cast<double>(glyph.width), 0, 0, height, glyph.left, glyph.bottom}, "cm");
  text += "BI /W " + std::to_string(glyph.width) + " /H " + std::to_string(glyph.height) +
          " /BPC 1 /IM true" + (glyph.paints_ones ? " /D [1 0]" : "") + " ID ";
  // The samples go in raw, right after the one space that ends ID.
  text.append(reinterpret_cast<const char*>(glyph.samples.data()), glyph.samples.size());
  text += "\nEI\n";
  return {text.begin(), text.end()};
}

// Nothing where readers come to the same by the codes.
void qvPSJobLetters::SetTexts(qvPDFFont& font, const std::map<std::uint32_t, Glyph>& glyphs) {
  std::map<std::uint32_t, std::u16string> texts;
  bool is_told_by_codes = true;
  for (const auto& [code, glyph] : glyphs) {
    if (glyph.text.empty()) continue;
    texts.emplace(code, glyph.text);
    // A letter "A" at 65 says nothing new, but an "fi" at 12 does, and one such glyph is enough to
    // have the texts of all written.
    is_told_by_codes &= glyph.text.size() == 1 && glyph.text[0] == code;
  }
  // The cast holds because Add makes each font as a qvPSJobFont.
  if (!is_told_by_codes) static_cast<qvPSJobFont&>(font).SetToUnicode(texts, 1);
}

void qvPSJobLetters::Finish() {
  for (const auto& [font, glyphs] : fonts_) {
    auto encoding = qvMakeRef<qvPDFFontEncoding>();
    auto procedures = qvMakeRef<qvPDFCoreObject>();
    encoding->Type = "Encoding";
    qvRectF box;
    // There is a first glyph, since Add puts one into each font it makes.
    std::uint32_t next = glyphs.begin()->first;
    font->Subtype = qvPDFFontSubtypeName(FontKind::Type3);
    font->FirstChar = static_cast<std::int32_t>(next);
    font->LastChar = static_cast<std::int32_t>(glyphs.rbegin()->first);
    for (const auto& [code, glyph] : glyphs) {
      const std::string name = "c" + std::to_string(code);
      // A number in Differences starts a run of names. Codes 65, 66 and 70 give [65 /c65 /c66 70
      // /c70], and the loop below fills the widths of 67 to 69 with zeros. The test has to come
      // before that loop, which moves `next` up to the code.
      if (code != next || font->Widths.IsEmpty())
        encoding->Differences.Add(qvVariant::Integer(code));
      encoding->Differences.Add(qvVariant::Name(name));
      for (; next < code; ++next)
        font->Widths.Add(qvVariant::Integer(0));
      font->Widths.Add(qvVariant::Real(glyph.advance * samples_per_em));
      ++next;
      auto procedure = qvMakeRef<qvPDFCoreObject>();
      procedure->GetBody().SetData(WriteProcedure(glyph));
      procedures->Set(name, qvVariant::Object(std::move(procedure)));
      const double bottom = glyph.is_flipped ? glyph.bottom - glyph.height : glyph.bottom;
      box = box.United({static_cast<float>(glyph.left), static_cast<float>(bottom),
                        static_cast<float>(glyph.left + glyph.width),
                        static_cast<float>(bottom + glyph.height)});
    }
    font->Set("FirstChar", qvVariant::Integer(font->FirstChar));
    font->Set("LastChar", qvVariant::Integer(font->LastChar));
    font->Encoding.Set(std::move(encoding));
    font->CharProcs.Set(std::move(procedures));
    font->FontMatrix = {1 / samples_per_em, 0, 0, 1 / samples_per_em, 0, 0};
    // A reader that finds a letter outside of it draws that slowly.
    font->FontBBox = {std::floor(box.left) - 1, std::floor(box.top) - 1, std::ceil(box.right) + 1,
                      std::ceil(box.bottom) + 1};
    SetTexts(*font, glyphs);
    font->UpdateEncoding();
  }
}
