/*
 * Writes the operators of a content stream and keeps track of what they leave in force. Operators
 * gather in text_ until Flush; names, strings and values go straight to the stream, so their
 * methods flush first to keep the order. NameOf finds or makes the name of a resource and
 * remembers it. CloseLevels takes back the saved state with each Q, so that the record still fits
 * the text.
 */
#include "dc/pdf/content.h"

#include <algorithm>
#include <cmath>

#include "pdf/document/document.h"
#include "pdf/syntax/stream_wrapper.h"
#include "platform/text.h"

bool operator==(const qvPdfPaint& a, const qvPdfPaint& b) {
  if (a.document_color != b.document_color) {
    // Two objects with equal content count as equal; a document colour on one side only makes the
    // paints differ.
    if (!a.document_color || !b.document_color || !(*a.document_color == *b.document_color)) {
      return false;
    }
  }
  return a.fill == b.fill;
}

// ---- Text ----------------------------------------------------------------------

// Ten digits in all, so that the errors of computing with sixteen don't show.
std::string qvExactOperator(std::initializer_list<double> operands, std::string_view name) {
  std::string text;
  for (const double operand : operands) {
    const double number = std::isfinite(operand) ? std::clamp(operand, -1e9, 1e9) : 0;
    // More decimals than this one gets would show what should have been 0.
    constexpr double least = 1e-2;
    // The decimals are 10 less the whole digits: 123.4 has three and gets seven, and from 0.01
    // down it stays at eleven.
    const auto whole_digits =
        static_cast<int>(std::floor(std::log10(std::max(std::fabs(number), least)))) + 1;
    std::string digits;
    // Without at least one decimal, stripping the zeros would turn 1000000000 into 1.
    WriteNumber(digits, number, NumberFormat::Fixed(std::max(10 - whole_digits, 1)));
    digits.erase(digits.find_last_not_of('0') + 1);
    if (digits.ends_with('.')) digits.pop_back();
    text.append(digits == "-0" ? "0" : digits).append(" ");
  }
  return name.empty() ? text : text.append(name).append("\n");
}

std::string qvExactConcatenation(const qvMatrix& m) {
  // Comparing the text also drops a matrix that differs from the identity only beyond the digits
  // written.
  std::string text = qvExactOperator({m.a, m.b, m.c, m.d, m.e, m.f}, "cm");
  return text == "1 0 0 1 0 0 cm\n" ? std::string() : text;
}

void qvPdfContent::Separate() {
  if (text_.empty()) return;
  const char last = text_.back();
  if (std::string_view("\n [])").find(last) == std::string_view::npos) text_ += ' ';
}

qvPdfContent& qvPdfContent::Number(double value) {
  Separate();
  WriteNumber(text_, value, NumberFormat::Plain());
  return *this;
}

// Three decimals tell all 256 steps apart.
qvPdfContent& qvPdfContent::Component(std::uint32_t color) {
  // 128 gives 501.96, rounded to 502, so 0.502.
  return Number(std::round((color & 255) * 1000 / 255.0) / 1000);
}

qvPdfContent& qvPdfContent::Numbers(const qvMatrix& m) {
  return Number(m.a).Number(m.b).Number(m.c).Number(m.d).Number(m.e).Number(m.f);
}

qvPdfContent& qvPdfContent::Word(std::string_view word) {
  Separate();
  text_ += word;
  return *this;
}

qvPdfContent& qvPdfContent::Name(std::string_view name) {
  Flush();
  out_.WriteName(name);
  // The blank ends the name, and because it waits in text_, Separate adds no second one.
  text_.assign(1, ' ');
  return *this;
}

void qvPdfContent::Operator(std::string_view name) {
  Separate();
  text_ += name;
  text_ += '\n';
}

void qvPdfContent::String(std::string_view bytes) {
  Flush();
  out_.WriteEncryptedString(bytes);
}

void qvPdfContent::Value(const qvVariant& value) {
  Flush();
  out_.WriteValue(value);
}

void qvPdfContent::Flush() {
  if (text_.empty()) return;
  out_.Write(text_);
  text_.clear();
}

// ---- Resources -----------------------------------------------------------------

const std::string& qvPdfContent::NameOf(const qvRef<qvPDFResource>& resource) {
  // The reference kept beside the name holds on to the resource, so its address can't come to mean
  // another one.
  const auto [place, is_new] = known_.try_emplace(resource.get(), resource, std::string());
  std::string& name = place->second.second;
  if (!is_new) return name;
  if (document_) {
    document_->AddPageResource(resource, name);
    return name;
  }
  const ResourceType type = resource->GetResourceType();
  // To compare patterns takes long, and a page may have thousands that all differ.
  int patterns_to_compare = 50;
  for (const auto& [key, link] : names_->GetLinks()) {
    if (key.type != type) continue;
    // After 50 patterns the search ends and a new name is made, at worst a second one for an equal
    // pattern.
    if (type == ResourceType::Pattern && patterns_to_compare-- == 0) break;
    const qvPDFResource* const other = link.Get();
    if (!other || (other != resource.get() && !other->IsSameResource(*resource))) continue;
    return name = key.name;
  }
  name = names_->MakeName(type);
  names_->SetAt(name, resource);
  return name;
}

// ---- State ---------------------------------------------------------------------

void qvPdfContent::SetPageDefaults() {
  now.fill = now.stroke = qvPdfPaint();
  now.line = qvStroke();
  now.text_render_mode = TextRenderMode::Fill;
  now.character_spacing = now.word_spacing = 0;
}

void qvPdfContent::CloseLevels(std::size_t left_open) {
  while (levels.size() > left_open) {
    Operator("Q");
    // Q brings back what was in force at its q; with a stale record, operators that are needed
    // again would be left out.
    now = std::move(levels.back().before);
    levels.pop_back();
  }
}
