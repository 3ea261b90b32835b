/*
 * Runs the small programs that describe glyphs in Type 1 and Type 2 (CFF) fonts, and gives back
 * outline, metrics and stem hints. The common machine decrypts a program, puts its numbers on a
 * stack, follows subroutine calls and hands other operators to Operate of the derived machine for
 * the format. That one draws with the pen methods of the base, and tells by its answer whether the
 * stack is to be cleared. Path, hints and the budget of bytes lie in one shared struct, so that
 * the parts of an accented glyph, which run on machines of their own, end up in one outline. A
 * failure at any depth gives no glyph at all.
 */
#include "psinterpreter/fonts/char_string.h"

#include <algorithm>
#include <array>
#include <cmath>
#include <span>

#include "fonts/codes/glyph_names.h"
#include "fonts/writers/sfnt.h"

namespace {

constexpr int deepest_subroutine = 10;
constexpr std::size_t most_bytes_run = 1 << 18;  // for one glyph, with all that it calls

// Undoes the Type 1 encryption; a negative `lead_bytes` says that the program is plain already.
// The key for a byte depends on the encrypted bytes before it, so decoding has to begin at the
// first one. The key starts as 0x10EA, so a first byte of 0x10 gives 0.
Bytes DecryptCharString(ByteView program, int lead_bytes) {
  Bytes plain(program.begin(), program.end());
  if (lead_bytes < 0) return plain;
  std::uint16_t key = 4330;
  for (std::uint8_t& byte : plain) {
    const std::uint8_t cipher = byte;
    byte ^= static_cast<std::uint8_t>(key >> 8);
    key = static_cast<std::uint16_t>((cipher + key) * 52845u + 22719u);
  }
  // The leading bytes are only filler, but had to be decrypted for the key's sake. A program
  // shorter than that becomes empty.
  plain.erase(plain.begin(),
              plain.begin() + std::min<std::ptrdiff_t>(lead_bytes, std::ssize(plain)));
  return plain;
}

// What both formats have: numbers on a stack, a pen, subroutines, accents.
class CharStringMachine {
 public:
  struct Shared {
    const psCharStringFont& font;
    qvPathBuilder path = {};
    std::size_t bytes_left = most_bytes_run;
    // Stays set once a glyph is composed, so a part can't be composed of parts again.
    bool is_in_part = false;
    // Counts moves, lines, curves and closings alike. A set of hints notes the count at which it
    // begins to hold.
    std::size_t verbs = 0;  // of the path
    std::vector<qvCFFHints> hints = {};
  };

  CharStringMachine(Shared& shared, double x, double y) : shared_(shared), x_(x), y_(y) {}
  virtual ~CharStringMachine() = default;

  // Closes a figure that the program left open. An empty program succeeds, with an empty outline.
  bool Run(ByteView program) {
    Execute(program, 0);
    ClosePath();
    return !has_failed_;
  }

  qvPointF side_bearing;
  qvPointF width;

 protected:
  // Those of two bytes begin with 12.
  // clang-format off
  enum Operator {
    // A code of two bytes is 12 << 8 plus the second byte, so 12 12 is 0xC0C, Div. Names without a
    // number count on from the one before, so their order matters.
    HStem = 1, VStem = 3, VMoveTo, RLineTo, HLineTo, VLineTo, RRCurveTo, CloseFigure, CallSubr,
    Return, Escape, HSbw, EndChar, HStemHM = 18, HintMask, CntrMask, RMoveTo, HMoveTo, VStemHM,
    RCurveLine, RLineCurve, VVCurveTo, HHCurveTo, ShortInt, CallGSubr, VHCurveTo, HVCurveTo,
    VStem3 = 0xC01, HStem3, And, Or, Not, Seac, Sbw, Abs = 0xC09, Add, Sub, Div, Neg = 0xC0E, Eq, CallOtherSubr,
    PopResult, Drop, Put = 0xC14, Get, IfElse, Random, Mul, Sqrt = 0xC1A, Dup, Exch, Index, Roll,
    SetCurrentPoint = 0xC21, HFlex, Flex, HFlex1, Flex1
  };
  // clang-format on

  // True when the operator is done with the stack. `rest` is what stands behind it.
  virtual bool Operate(int code, ByteView& rest) = 0;

  void Push(double value) {
    // Written as a negation so that NaN fails too. The limit lets any operand of 32 bits through,
    // and keeps PopInteger within the range of its type.
    if (count_ == stack_.size() || !(std::fabs(value) < 3e9)) return Fail();
    stack_[count_++] = value;
  }
  // An empty stack gives 0 without failing; operators that insist on operands call Need first.
  double Pop() { return count_ > 0 ? stack_[--count_] : 0; }
  std::int64_t PopInteger() { return static_cast<std::int64_t>(Pop()); }
  bool Need(std::size_t count) {
    if (count_ >= count) return !has_failed_;
    Fail();
    return false;
  }
  // Ending as well as failing stops the loops of all the calling subroutines.
  void Fail() { has_failed_ = has_ended_ = true; }

  void MoveBy(double dx, double dy) {
    ClosePath();
    Step(dx, dy);
  }
  void LineBy(double dx, double dy) {
    BeginFigure();
    shared_.path.LineTo(Step(dx, dy));
    ++shared_.verbs;
  }
  void CurveBy(double dx1, double dy1, double dx2, double dy2, double dx3, double dy3) {
    BeginFigure();
    const qvPointF first = Step(dx1, dy1);
    const qvPointF second = Step(dx2, dy2);
    shared_.path.CurveTo(first, second, Step(dx3, dy3));
    ++shared_.verbs;
  }
  void CurveBy(const double* d) { CurveBy(d[0], d[1], d[2], d[3], d[4], d[5]); }
  void ClosePath() {
    if (!std::exchange(is_drawing_, false)) return;
    shared_.path.Close();
    ++shared_.verbs;
  }

  // Other stems hold from here on.
  void BeginHints() {
    std::vector<qvCFFHints>& hints = shared_.hints;
    // When nothing was drawn since the last set began, that set is replaced, so no two sets begin
    // at the same verb.
    if (hints.empty() || hints.back().verb != shared_.verbs) hints.emplace_back();
    hints.back() = {.verb = shared_.verbs};
  }
  void AddStem(bool is_level, qvCFFHints::Stem stem) {
    if (shared_.hints.empty()) BeginHints();
    qvCFFHints& hints = shared_.hints.back();
    (is_level ? hints.level : hints.upright).push_back(stem);
  }
  // The pen is kept in double, so rounding to float doesn't add up along the outline. Step(0, 0)
  // just asks where it is.
  qvPointF Step(double dx, double dy) {
    x_ += dx;
    y_ += dy;
    return {static_cast<float>(x_), static_cast<float>(y_)};
  }

  // The parts are named by their codes in the standard encoding.
  template <class Machine>
  void Compose(double base, double accent, double accent_x, double accent_y) {
    if (std::exchange(shared_.is_in_part, true) || !shared_.font.find_glyph) return Fail();
    const auto draw = [&](double code, double x, double y) {
      if (code < 0 || code > 255) return false;
      const qvEncodingNames& names = *qvFindEncoding("StandardEncoding");
      // A part has a machine of its own, so its metrics are dropped and those of the composed
      // glyph stay.
      return Machine(shared_, x, y).Run(shared_.font.find_glyph(names[static_cast<int>(code)]));
    };
    if (!draw(base, 0, 0) || !draw(accent, accent_x, accent_y)) Fail();
    // The stems of the accent don't take its shift into account, so they wouldn't fit the outline.
    shared_.hints.clear();
  }

  Shared& shared_;
  std::array<double, 48> stack_{};
  std::size_t count_ = 0;
  bool has_ended_ = false;

 private:
  void Execute(ByteView program, int depth) {
    // The bytes count anew at each call, so short subroutines that call each other many times over
    // use up the budget too.
    if (depth > deepest_subroutine || program.size() > shared_.bytes_left) return Fail();
    shared_.bytes_left -= program.size();
    const Bytes plain = DecryptCharString(program, shared_.font.lead_bytes);
    // An end reached inside a subroutine also ends its callers, whereas Return leaves only the
    // innermost one.
    for (ByteView rest = plain; !rest.empty() && !has_ended_;) {
      int code = Take(rest, 1)[0];
      // ShortInt lies among the operators, but introduces a number of two bytes.
      if (code >= 32 || code == ShortInt) {
        Push(ReadOperand(code, rest));
        continue;
      }
      if (code == Escape) code = Escape << 8 | Take(rest, 1)[0];
      if (code == Return) return;
      if (code == CallSubr || code == CallGSubr) {
        // Takes just the number from the stack; operands below it are left for the subroutine, and
        // its results for the caller.
        Execute(PopSubroutine(code == CallSubr ? shared_.font.local : shared_.font.global),
                depth + 1);
      } else if (Operate(code, rest)) {
        count_ = 0;
      }
    }
  }

  // Past the end it fails, but still gives zeros, so callers may index the answer without a check.
  // `count` can be 4 at most.
  ByteView Take(ByteView& rest, std::size_t count) {
    static constexpr std::uint8_t zeros[4] = {};
    if (rest.size() >= count) return std::exchange(rest, rest.subspan(count)).first(count);
    Fail();
    return zeros;
  }

  // One byte covers -107 to 107: 139 is 0. Two bytes go on from there: 247 0 is 108, 250 255 is
  // 1131, and 251 0 is -108. After 255 come four bytes, a whole number in Type 1 and otherwise one
  // with 16 bits of fraction, where 0x00018000 is 1.5.
  double ReadOperand(int first, ByteView& rest) {
    if (first == ShortInt) return static_cast<std::int16_t>(qvGet16(Take(rest, 2), 0));
    if (first <= 246) return first - 139;
    if (first <= 250) return (first - 247) * 256 + Take(rest, 1)[0] + 108;
    if (first <= 254) return -(first - 251) * 256 - Take(rest, 1)[0] - 108;
    const double value = static_cast<std::int32_t>(qvGet32(Take(rest, 4), 0));
    return shared_.font.type == 1 ? value : value / 65536;
  }

  // Subsets go without the subroutines that only hold hints, so a missing one does nothing.
  ByteView PopSubroutine(const psCharStringFont::Subroutines& all) {
    // Type 2 numbers are shifted so that short operands reach more subroutines: with fewer than
    // 1240 of them, -107 calls the first.
    const int bias = shared_.font.type == 1 ? 0
                     : all.count < 1240     ? 107
                     : all.count < 33900    ? 1131
                                            : 32768;
    // A negative sum turns into a huge index, and so counts as missing.
    const auto index = static_cast<std::size_t>(PopInteger() + bias);
    return index < all.count ? all.get(index) : ByteView();
  }

  // A move alone leaves nothing in the outline.
  void BeginFigure() {
    // The MoveTo is put off until something is drawn, and goes to where the pen is by then.
    if (std::exchange(is_drawing_, true)) return;
    shared_.path.MoveTo(Step(0, 0));
    ++shared_.verbs;
  }

  double x_;
  double y_;
  bool is_drawing_ = false;
  bool has_failed_ = false;
};

class Type1Machine : public CharStringMachine {
 public:
  using CharStringMachine::CharStringMachine;

 private:
  bool Operate(int code, ByteView&) override {
    const auto& s = stack_;
    switch (code) {
      case HSbw:
        if (Need(2)) SetMetrics(s[0], 0, s[1], 0);
        return true;
      case Sbw:
        if (Need(4)) SetMetrics(s[0], s[1], s[2], s[3]);
        return true;
      case RMoveTo:
        // Moves take their operands from the top of the stack, lines and curves from the bottom.
        if (Need(2)) Move(s[count_ - 2], s[count_ - 1]);
        return true;
      case HMoveTo:
        if (Need(1)) Move(Pop(), 0);
        return true;
      case VMoveTo:
        if (Need(1)) Move(0, Pop());
        return true;
      case RLineTo:
        if (Need(2)) LineBy(s[0], s[1]);
        return true;
      case HLineTo:
        if (Need(1)) LineBy(s[0], 0);
        return true;
      case VLineTo:
        if (Need(1)) LineBy(0, s[0]);
        return true;
      case RRCurveTo:
        if (Need(6)) CurveBy(s.data());
        return true;
      case VHCurveTo:
        if (Need(4)) CurveBy(0, s[0], s[1], s[2], s[3], 0);
        return true;
      case HVCurveTo:
        if (Need(4)) CurveBy(s[0], 0, s[1], s[2], 0, s[3]);
        return true;
      case CloseFigure:
        ClosePath();
        return true;
      case Seac:
        // The accent's own HSbw will move the pen by its side bearing, s[0], so that is taken off
        // beforehand. With a side bearing of 50 here, s[0] = 30 and s[1] = 200, the accent starts
        // at 220 and its outline at 250, which is 50 + 200.
        if (Need(5)) Compose<Type1Machine>(s[3], s[4], side_bearing.x - s[0] + s[1], s[2]);
        [[fallthrough]];
      case EndChar:
        has_ended_ = true;
        return true;
      case Div: {
        const double divisor = Pop();
        const double dividend = Pop();
        // The quotient stays on the stack as an operand for what follows, hence the false below.
        Push(divisor != 0 ? dividend / divisor : 0);
        return false;
      }
      case CallOtherSubr:
        CallOther();
        return false;
      case PopResult:
        Push(results_.empty() ? 0 : results_.back());
        if (!results_.empty()) results_.pop_back();
        return false;
      case HStem:
      case HStem3:
      case VStem:
      case VStem3: {
        const bool is_level = code == HStem || code == HStem3;
        // Stems are given relative to the side bearing, and stored without that offset. The
        // operators with a 3 in their name bring three pairs, the others one.
        for (std::size_t i = 0; i + 2 <= count_; i += 2)
          AddStem(is_level, {s[i] + (is_level ? side_bearing.y : side_bearing.x), s[i + 1]});
        return true;
      }
      case SetCurrentPoint:  // a flex has left the pen there anyway
        // Only a procedure of the font can have worked out a new point. The step is the difference
        // to the pen, as the operands are absolute.
        if (has_own_results_ && count_ >= 2) {
          const qvPointF pen = Step(0, 0);
          Step(s[count_ - 2] - pen.x, s[count_ - 1] - pen.y);
        }
        return true;
      default:
        return true;
    }
  }

  void SetMetrics(double x, double y, double width_x, double width_y) {
    side_bearing = {static_cast<float>(x), static_cast<float>(y)};
    width = {static_cast<float>(width_x), static_cast<float>(width_y)};
    // Adds to the place where the machine was started, which is how the shift of an accent comes
    // in.
    Step(x, y);
  }

  void Move(double dx, double dy) {
    if (!flex_) return MoveBy(dx, dy);
    // During a flex the moves are collected, and the pen stays where it is until DrawFlex.
    flex_->insert(flex_->end(), {dx, dy});
  }

  // Fonts bring these as PostScript procedures, but all bring the same ones for most numbers.
  void CallOther() {
    enum {
      EndFlex = 0,
      BeginFlex = 1,
      ReplaceHints = 3,
      BeginCounters = 12,
      EndCounters = 13,
      BlendOne = 14,
      BlendSix = 18
    };
    const std::int64_t which = PopInteger();
    // A negative count becomes huge, and fails in Need.
    const auto count = static_cast<std::size_t>(PopInteger());
    if (!Need(count)) return;
    // The arguments are off the stack but still in its memory, where the span can read them until
    // the next Push.
    count_ -= count;
    has_own_results_ = false;
    std::span<const double> arguments(stack_.data() + count_, count);
    if (which == BeginFlex) flex_.emplace();
    if (which == EndFlex) DrawFlex();
    if (which == ReplaceHints) BeginHints();
    const bool blends = which >= BlendOne && which <= BlendSix && !shared_.font.weights.empty();
    // 14 to 17 give 1 to 4 values, 18 gives 6. In a font without weights these numbers go to its
    // own procedures, like unknown ones.
    if (blends)
      return Blend(arguments, which == BlendSix ? 6 : static_cast<std::size_t>(which - 13));
    const bool is_usual = which >= EndFlex && which <= ReplaceHints;
    // The numbers handled here never reach the font's procedures. If a procedure gives no results,
    // the arguments are handed back as below.
    if (!is_usual && which != BeginCounters && which != EndCounters && which >= 0 &&
        shared_.font.run_other) {
      const auto results =
          shared_.font.run_other(static_cast<std::size_t>(which), arguments, Step(0, 0));
      if (results) {
        results_ = *results;
        has_own_results_ = true;
        return;
      }
    }
    // Reversed, since PopResult takes from the back: of the arguments 5 and 7 it gives 5 first.
    results_.assign(arguments.rbegin(), arguments.rend());
  }

  // The first of its seven moves leads to a point of reference, which is not on the curves.
  void DrawFlex() {
    auto steps = std::exchange(flex_, std::nullopt);
    if (!steps) return;
    // Seven moves of two numbers each. The first is added to the second: (10, 0) and (-4, 2)
    // become one step of (6, 2). The six steps that are left make two curves.
    if (steps->size() != 14) return Fail();
    (*steps)[2] += (*steps)[0];
    (*steps)[3] += (*steps)[1];
    CurveBy(steps->data() + 2);
    CurveBy(steps->data() + 8);
  }

  // The values of the first design, then for each of them how the other designs differ.
  void Blend(std::span<const double> arguments, std::size_t count) {
    const std::vector<double>& weights = shared_.font.weights;
    if (arguments.size() != count * weights.size()) return Fail();
    results_.assign(count, 0);
    const double* difference = arguments.data() + count;
    for (std::size_t i = 0; i < count; ++i) {
      // Filled from the back, so that the first value is popped first.
      double& value = results_[count - 1 - i] = arguments[i];
      for (std::size_t design = 1; design < weights.size(); ++design)
        value += *difference++ * weights[design];
    }
  }

  // Has a value from BeginFlex to EndFlex, and this is what Move goes by.
  std::optional<std::vector<double>> flex_;
  std::vector<double> results_;   // the next one is the last
  bool has_own_results_ = false;  // of a procedure of the font
};

class Type2Machine : public CharStringMachine {
 public:
  using CharStringMachine::CharStringMachine;

 private:
  bool Operate(int code, ByteView& rest) override {
    const auto& s = stack_;
    switch (code) {
      case HStem:
      case VStem:
      case HStemHM:
      case VStemHM:
      case HintMask:
      case CntrMask:
        // Stems come in pairs, so an odd operand must be the width.
        TakeWidth(count_ % 2 == 1);
        // Operands right before a mask are upright stems whose own operator was left out.
        DeclareStems(code == HStem || code == HStemHM);
        if (code == HintMask || code == CntrMask) {
          // The mask has one bit for each stem declared so far, in whole bytes: 9 stems take 2. It
          // must be skipped even when it isn't used, or its bytes would run as operators.
          const std::size_t size = std::min(rest.size(), (stems_.size() + 7) / 8);
          if (code == HintMask) SelectStems(rest.first(size));
          rest = rest.subspan(size);
        }
        return true;
      case RMoveTo:
        TakeWidth(count_ > 2);
        if (Need(2)) MoveBy(s[count_ - 2], s[count_ - 1]);
        return true;
      case HMoveTo:
      case VMoveTo:
        TakeWidth(count_ > 1);
        if (Need(1)) code == HMoveTo ? MoveBy(Pop(), 0) : MoveBy(0, Pop());
        return true;
      case EndChar:
        // Four operands compose an accented glyph, none ends a plain one; one more than either is
        // the width.
        TakeWidth(count_ == 1 || count_ == 5);
        if (count_ == 4) Compose<Type2Machine>(s[2], s[3], s[0], s[1]);
        has_ended_ = true;
        return true;
      default:
        // Results of Compute stay on the stack. Drawing clears it, and so does an unknown
        // operator.
        return Draw(code) || !Compute(code);
    }
  }

  // The first operator may have the width before its own operands.
  void TakeWidth(bool is_there) {
    // Just the first call counts, even if it finds no width: later operators may have more
    // operands for other reasons.
    if (std::exchange(has_width_, true)) return;
    const psCharStringFont& font = shared_.font;
    width.x = static_cast<float>(is_there ? font.nominal_width + stack_[0] : font.default_width);
    // Closes the gap at the bottom, so that the operands begin at stack_[0] with or without a
    // width.
    if (is_there) std::shift_left(stack_.begin(), stack_.begin() + count_--, 1);
  }

  // Each is counted from the end of the one before.
  void DeclareStems(bool are_level) {
    // The operands 10 20 5 30 declare a stem at 10 of width 20, and one at 30 + 5 = 35 of width
    // 30. Counting starts at 0 again for the next operator.
    double end = 0;
    for (std::size_t i = 0; i + 2 <= count_; i += 2) {
      const qvCFFHints::Stem stem = {end + stack_[i], stack_[i + 1]};
      end = stem.edge + stem.width;
      stems_.emplace_back(are_level, stem);
      AddStem(are_level, stem);
    }
  }
  void SelectStems(ByteView mask) {
    BeginHints();
    for (std::size_t i = 0; i < std::min(stems_.size(), 8 * mask.size()); ++i) {
      // The highest bit belongs to the first stem: 0xA0 selects the first and the third.
      if (mask[i / 8] & 0x80 >> i % 8) AddStem(stems_[i].first, stems_[i].second);
    }
  }

  bool Draw(int code) {
    const auto& s = stack_;
    std::size_t i = 0;
    // `spare` operands are left for what comes after the lines. RLineCurve with 10 operands draws
    // two lines from the first four, then a curve from the other six.
    const auto lines = [&](std::size_t spare) {
      for (; i + 2 + spare <= count_; i += 2)
        LineBy(s[i], s[i + 1]);
    };
    const auto curves = [&] {
      for (; i + 6 <= count_; i += 6)
        CurveBy(&s[i]);
    };
    switch (code) {
      case RLineTo:
        lines(0);
        return true;
      case HLineTo:
      case VLineTo:
        for (; i < count_; ++i)
          (i % 2 == 0) == (code == HLineTo) ? LineBy(s[i], 0) : LineBy(0, s[i]);
        return true;
      case RRCurveTo:
      case RCurveLine:
        curves();
        lines(0);
        return true;
      case RLineCurve:
        lines(6);
        curves();
        return true;
      case VVCurveTo:
      case HHCurveTo:
        // An odd operand in front bends the start of the first curve, and of that one alone.
        for (double across = count_ % 2 ? s[i++] : 0; i + 4 <= count_; i += 4, across = 0) {
          code == VVCurveTo ? CurveBy(across, s[i], s[i + 1], s[i + 2], 0, s[i + 3])
                            : CurveBy(s[i], across, s[i + 1], s[i + 2], s[i + 3], 0);
        }
        return true;
      case VHCurveTo:
      case HVCurveTo:
        for (bool is_level = code == HVCurveTo; i + 4 <= count_; i += 4, is_level = !is_level) {
          // A fifth operand can only be left at the last curve, whose end then needn't be level or
          // upright. Of 9 operands, the first curve takes four and the second five.
          const double last = count_ - i == 5 ? s[i + 4] : 0;
          is_level ? CurveBy(s[i], 0, s[i + 1], s[i + 2], last, s[i + 3])
                   : CurveBy(0, s[i], s[i + 1], s[i + 2], s[i + 3], last);
        }
        return true;
      default:
        return DrawFlex(code);
    }
  }

  bool DrawFlex(int code) {
    const auto& s = stack_;
    if (code == Flex && Need(12)) {
      CurveBy(&s[0]);
      CurveBy(&s[6]);
    } else if (code == HFlex && Need(7)) {
      CurveBy(s[0], 0, s[1], s[2], s[3], 0);
      // Taking back s[2] brings the pen to the height at which the flex began.
      CurveBy(s[4], 0, s[5], -s[2], s[6], 0);
    } else if (code == HFlex1 && Need(9)) {
      CurveBy(s[0], s[1], s[2], s[3], s[4], 0);
      // Takes back the three earlier vertical steps, so this flex too ends at its starting height.
      CurveBy(s[5], 0, s[6], s[7], s[8], -(s[1] + s[3] + s[7]));
    } else if (code == Flex1 && Need(11)) {
      const double dx = s[0] + s[2] + s[4] + s[6] + s[8];
      const double dy = s[1] + s[3] + s[5] + s[7] + s[9];
      // The last operand goes along the direction in which the flex is longer, and in the other
      // one the pen returns to its start. With dx = 100 and dy = 8 it ends s[10] further to the
      // side and 8 back in height.
      const bool is_level = std::fabs(dx) > std::fabs(dy);
      CurveBy(&s[0]);
      CurveBy(s[6], s[7], s[8], s[9], is_level ? s[10] : -dx, is_level ? -dy : s[10]);
    } else {
      return false;
    }
    return true;
  }

  // False for what is no such operator.
  bool Compute(int code) {
    const auto unary = [&](auto f) { Push(f(Pop())); };
    const auto binary = [&](auto f) {
      // The top of the stack is the second operand: 7 2 Sub is 5.
      const double second = Pop();
      Push(f(Pop(), second));
    };
    // clang-format off
    switch (code) {
      case And: binary([](double a, double b) { return a != 0 && b != 0; }); break;
      case Or: binary([](double a, double b) { return a != 0 || b != 0; }); break;
      case Eq: binary(std::equal_to()); break;
      case Add: binary(std::plus()); break;
      case Sub: binary(std::minus()); break;
      case Mul: binary(std::multiplies()); break;
      case Div: binary([](double a, double b) { return b != 0 ? a / b : 0; }); break;
      case Not: unary([](double a) { return a == 0; }); break;
      case Abs: unary([](double a) { return std::fabs(a); }); break;
      case Neg: unary(std::negate()); break;
      case Sqrt: unary([](double a) { return std::sqrt(std::max(a, 0.0)); }); break;
      case Random: Push(0.5); break;  // a glyph is drawn once, for all its places
      case Drop: Pop(); break;
      default: return Rearrange(code);
    }
    // clang-format on
    return true;
  }

  bool Rearrange(int code) {
    if (code == Dup) {
      if (Need(1)) Push(stack_[count_ - 1]);
    } else if (code == Exch) {
      if (Need(2)) std::swap(stack_[count_ - 1], stack_[count_ - 2]);
    } else if (code == Index) {
      // A negative index copies the top, like 0.
      const auto depth = static_cast<std::size_t>(std::max<std::int64_t>(PopInteger(), 0));
      if (Need(depth + 1)) Push(stack_[count_ - 1 - depth]);
    } else if (code == Roll) {
      const std::int64_t steps = PopInteger();
      const std::int64_t count = PopInteger();
      if (count <= 0 || !Need(static_cast<std::size_t>(count))) return true;
      const auto end = stack_.begin() + count_;
      // Brings `steps` into the range from 0 to count - 1, also when negative. Three values a b c
      // become c a b with 1 step, and b c a with -1.
      std::rotate(end - count, end - (steps % count + count) % count, end);
    } else if (code == Put || code == Get) {
      const auto index = static_cast<std::size_t>(PopInteger());
      // Outside the storage, Get gives 0 and Put loses its value, which is popped all the same.
      // Negative indices end up here too, as they turn huge.
      double nowhere = 0;
      double& place = index < storage_.size() ? storage_[index] : nowhere;
      code == Get ? Push(place) : static_cast<void>(place = Pop());
    } else if (code == IfElse) {
      if (!Need(4)) return true;
      count_ -= 4;
      const double* const s = &stack_[count_];
      // The operands are two results, then two values to compare: 1 2 3 4 gives 1, as 3 <= 4.
      Push(s[2] <= s[3] ? s[0] : s[1]);
    } else {
      return false;
    }
    return true;
  }

  bool has_width_ = false;
  std::vector<std::pair<bool, qvCFFHints::Stem>> stems_;  // true: a level one
  std::array<double, 32> storage_{};
};

template <class Machine>
std::optional<psCharStringGlyph> RunCharStringOn(ByteView program, const psCharStringFont& font) {
  CharStringMachine::Shared shared{font};
  Machine machine(shared, 0, 0);
  // What was drawn before a failure is dropped, not handed out as half a glyph.
  if (!machine.Run(program)) return std::nullopt;
  return psCharStringGlyph{shared.path.Finish(), machine.side_bearing, machine.width,
                           std::move(shared.hints)};
}

}  // namespace

std::optional<psCharStringGlyph> psRunCharString(ByteView program, const psCharStringFont& font) {
  return font.type == 1 ? RunCharStringOn<Type1Machine>(program, font)
                        : RunCharStringOn<Type2Machine>(program, font);
}
