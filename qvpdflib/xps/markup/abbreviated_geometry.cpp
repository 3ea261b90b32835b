// The short syntax of geometry: "F1 M 10,10 L 100,10 100,100 Z". Each letter takes its numbers for
// as long as more follow; small letters count from the current point.
#include <algorithm>
#include <limits>
#include <utility>

#include "platform/text.h"
#include "xps/markup/value_parsers.h"

namespace xps {
namespace {

// Separators are skipped at the start and after everything taken, so the rest is either empty or
// begins with a letter or a number. TakeLetter needs a rest that is not empty.
class GeometryScanner {
 public:
  explicit GeometryScanner(std::string_view text) : rest_(text) { SkipSeparators(); }

  bool IsAtEnd() const { return rest_.empty(); }
  // Everything from 'A' upwards counts, so an unknown letter reaches GeometryParser::Run and fails
  // there.
  bool IsAtLetter() const { return !IsAtEnd() && rest_.front() >= 'A'; }
  char TakeLetter() {
    const char letter = rest_.front();
    Advance(1);
    return letter;
  }
  float TakeNumber() {
    // A number too large for a float is held at the largest one, as the cast of such a double
    // would be undefined.
    constexpr double most = std::numeric_limits<float>::max();
    std::size_t used = 0;
    const double number = ReadNumber(rest_, &used);
    if (used == 0) Fail();
    Advance(used);
    return static_cast<float>(std::clamp(number, -most, most));
  }
  Point2D TakePoint() {
    const float x = TakeNumber();
    return {x, TakeNumber()};
  }
  // Complains of what was taken last, and of what stands in the way.
  [[noreturn]] void Fail() const {
    constexpr std::size_t shown = 40;
    // In "M 10,x" the number 10 was taken last, so the message reads "10,x".
    throw MetroException(MetroString(opc::Trim(last_.substr(0, shown))), ErrorType::ParserError);
  }

 private:
  void Advance(std::size_t count) {
    last_ = rest_;
    rest_.remove_prefix(count);
    SkipSeparators();
  }
  void SkipSeparators() {
    // Where char is signed, bytes beyond ASCII are negative; the test for more than 0 keeps them
    // from passing as blanks.
    while (!IsAtEnd() && (rest_.front() == ',' || (rest_.front() > 0 && rest_.front() <= ' ')))
      rest_.remove_prefix(1);
  }

  std::string_view rest_;
  std::string_view last_ = rest_;
};

class GeometryParser {
 public:
  explicit GeometryParser(std::string_view text) : scanner_(text) {}

  PathGeometry Parse() && {
    // The command 0 stands for none: a number before the first letter, or after F with its number
    // or after Z, ends in Fail.
    char command = 0;
    while (!scanner_.IsAtEnd()) {
      if (scanner_.IsAtLetter()) command = scanner_.TakeLetter();
      is_relative_ = command >= 'a';
      command = Run(command);
    }
    return std::move(geometry_);
  }

 private:
  // Answers the command that further numbers belong to.
  char Run(char command) {
    // Each command clears the control point, so S finds one only directly after a cubic curve.
    // Otherwise it gets the current point.
    const Point2D control = std::exchange(last_control_, std::nullopt).value_or(current_);
    switch (is_relative_ ? command - ('a' - 'A') : command) {
      case 'F':
        if (scanner_.TakeNumber() == 1) geometry_.FillRule = ST_FillRule::NonZero;
        return 0;
      case 'M':
        current_ = TakePoint();
        geometry_.Figures.push_back({.StartPoint = current_});
        // Further pairs after a move are lines: "M 0,0 10,0" draws one to 10,0.
        return is_relative_ ? 'l' : 'L';
      case 'L':
        OnLine(TakePoint());
        break;
      case 'H':
        OnLine({scanner_.TakeNumber() + Origin().x, current_.y});
        break;
      case 'V':
        OnLine({current_.x, scanner_.TakeNumber() + Origin().y});
        break;
      case 'C':
        OnCubic(TakePoint());
        break;
      case 'S':
        // The old control point is mirrored at the current point: 8,6 seen from 10,10 gives 12,14.
        // Without one, the result is the current point itself.
        OnCubic({2 * current_.x - control.x, 2 * current_.y - control.y});
        break;
      case 'Q':
        OnQuadratic();
        break;
      case 'A':
        OnArc();
        break;
      case 'Z':
        OnClose();
        return 0;
      default:
        scanner_.Fail();
    }
    return command;
  }

  Point2D Origin() const { return is_relative_ ? current_ : Point2D(); }
  Point2D TakePoint() {
    const Point2D point = scanner_.TakePoint();
    return {point.x + Origin().x, point.y + Origin().y};
  }

  // Drawing without a move begins a figure at the current point.
  PathFigure& Figure() {
    if (geometry_.Figures.empty() || geometry_.Figures.back().IsClosed)
      geometry_.Figures.push_back({.StartPoint = current_});
    return geometry_.Figures.back();
  }

  void OnLine(Point2D end) {
    Figure().AddPoints<PolyLineSegment>({end});
    current_ = end;
  }
  void OnCubic(Point2D first) {
    last_control_ = TakePoint();
    // In a relative curve all points count from where the curve begins, so the current point may
    // change only after the last is taken.
    const Point2D end = TakePoint();
    Figure().AddPoints<PolyBezierSegment>({first, *last_control_, end});
    current_ = end;
  }
  void OnQuadratic() {
    const Point2D control = TakePoint();
    const Point2D end = TakePoint();
    Figure().AddPoints<PolyQuadraticBezierSegment>({control, end});
    current_ = end;
  }
  void OnArc() {
    ArcSegment arc;
    // The radii come straight from the scanner, because they are lengths and must not be moved by
    // the current point.
    arc.Size = scanner_.TakePoint();
    arc.RotationAngle = scanner_.TakeNumber();
    arc.IsLargeArc = scanner_.TakeNumber() != 0;
    if (scanner_.TakeNumber() != 0) arc.SweepDirection = ST_SweepDirection::Clockwise;
    arc.Point = TakePoint();
    Figure().Segments.emplace_back(arc);
    current_ = arc.Point;
  }
  void OnClose() {
    if (geometry_.Figures.empty()) return;
    geometry_.Figures.back().IsClosed = true;
    // Drawing goes on from the start of the closed figure: "M 1,1 L 5,1 Z l 2,0" begins a second
    // figure at 1,1 and ends it at 3,1.
    current_ = geometry_.Figures.back().StartPoint;
  }

  GeometryScanner scanner_;
  PathGeometry geometry_;
  Point2D current_;
  std::optional<Point2D> last_control_;  // when the last command was a cubic curve
  bool is_relative_ = false;
};

}  // namespace

std::vector<Point2D> ParsePoints(std::string_view text) {
  std::vector<Point2D> points;
  // Coordinates have to come in pairs; "1,2 3" throws, as the last point lacks its second number.
  for (GeometryScanner scanner(text); !scanner.IsAtEnd();)
    points.push_back(scanner.TakePoint());
  return points;
}

PathGeometry ParseAbbreviatedGeometry(std::string_view text) {
  return GeometryParser(text).Parse();
}

}  // namespace xps
