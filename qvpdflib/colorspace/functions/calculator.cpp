// Calculator functions. Their text works on a stack, but what stands where on the stack is known
// beforehand: so the compiler runs the text once on names of values instead of numbers. What is
// left are steps that each make one value from others. Both sides of an `if` are computed and the
// right one is chosen, so many pixels can take each step together. Where the stack depends on the
// inputs, the text is run for each of them.
#include <algorithm>
#include <array>
#include <cmath>
#include <limits>
#include <numbers>
#include <optional>
#include <utility>

#include "colorspace/functions/function_program.h"
#include "pdf/syntax/reading/lexer.h"

namespace {

// The order carries meaning, because the code compares these values: up to Constant there are no
// operands, before Add there is one, before Choose two, and from Same on the word moves things on
// the stack and makes no step. A new operation has to go into its group.
enum class Op : std::uint8_t {
  // Values that are there before the first step
  Input,
  Constant,
  // One operand
  Abs,
  Ceiling,
  Cos,
  Floor,
  Ln,
  Log,
  Neg,
  Not,  // of a number; of a truth it is Equal to 0
  Round,
  Sin,
  Sqrt,
  Truncate,
  // Two
  Add,
  And,
  Atan,
  Bitshift,
  Div,
  Equal,
  Exp,
  Greater,
  GreaterOrEqual,
  IntegerDiv,
  Mod,
  Mul,
  NotEqual,
  Or,
  Sub,
  Xor,
  // Three: the second where the first is true, else the third
  Choose,
  // Only on the stack
  Same,
  Copy,
  Dup,
  Exch,
  Index,
  Pop,
  Roll,
  If,
  IfElse,
};

struct Word {
  std::string_view name;
  Op op;
  // For `and`, `or` and `xor` this stays false here, and RunWord takes it from the first operand.
  bool is_truth = false;  // what comes out
  bool swaps = false;     // a < b is b > a
};

// Must stay sorted by name, since ReadWord searches by halves. `cvr` does nothing, as all numbers
// are doubles already; `true` and `false` are handled in ReadWord.
constexpr Word words[] = {
    {"abs", Op::Abs},
    {"add", Op::Add},
    {"and", Op::And},
    {"atan", Op::Atan},
    {"bitshift", Op::Bitshift},
    {"ceiling", Op::Ceiling},
    {"copy", Op::Copy},
    {"cos", Op::Cos},
    {"cvi", Op::Truncate},
    {"cvr", Op::Same},
    {"div", Op::Div},
    {"dup", Op::Dup},
    {"eq", Op::Equal, true},
    {"exch", Op::Exch},
    {"exp", Op::Exp},
    {"floor", Op::Floor},
    {"ge", Op::GreaterOrEqual, true},
    {"gt", Op::Greater, true},
    {"idiv", Op::IntegerDiv},
    {"if", Op::If},
    {"ifelse", Op::IfElse},
    {"index", Op::Index},
    {"le", Op::GreaterOrEqual, true, true},
    {"ln", Op::Ln},
    {"log", Op::Log},
    {"lt", Op::Greater, true, true},
    {"mod", Op::Mod},
    {"mul", Op::Mul},
    {"ne", Op::NotEqual, true},
    {"neg", Op::Neg},
    {"not", Op::Not},
    {"or", Op::Or},
    {"pop", Op::Pop},
    {"roll", Op::Roll},
    {"round", Op::Round},
    {"sin", Op::Sin},
    {"sqrt", Op::Sqrt},
    {"sub", Op::Sub},
    {"truncate", Op::Truncate},
    {"xor", Op::Xor},
};

// One value and how it is made. The operands have lower numbers than the step itself, so one pass
// in order computes all. Operands that the operation doesn't use stay 0, which still is the number
// of an existing step.
struct Step {
  Op op;
  std::array<std::uint16_t, 3> from{};  // numbers of other values
  double constant = 0;
  bool is_truth = false;
};

// ---- Running -----------------------------------------------------------------------

constexpr double degrees = 180 / std::numbers::pi;

// The limits keep the cast defined: 3e10 becomes 2147483647, and what is no number becomes 0.
// Fractions are cut off, so -3.7 gives -3.
std::int32_t ToWhole(double value) {
  constexpr double most = std::numeric_limits<std::int32_t>::max();
  return std::isnan(value) ? 0 : static_cast<std::int32_t>(std::clamp(value, -most, most));
}

// Positive places shift left, negative ones right: 1 by 3 is 8, and 8 by -2 is 2. The bits are
// unsigned, so zeros come in from the left and -1 by -1 gives 2147483647.
double Shift(double value, double places) {
  const auto bits = static_cast<std::uint32_t>(ToWhole(value));
  const std::int32_t count = ToWhole(places);
  // Shifting 32 bits by 32 or more is undefined in C++, so the result is set here.
  if (count <= -32 || count >= 32) return 0;
  return static_cast<std::int32_t>(count >= 0 ? bits << count : bits >> -count);
}

// Degrees from 0 up to 360: for y = -1 and x = 0 the arc tangent gives -90, which becomes 270.
double Direction(double y, double x) {
  const double angle = std::atan2(y, x) * degrees;
  return angle < 0 ? angle + 360 : angle;
}

// One step for `count` values at once; the columns belong to the values that it is made from.
void Take(const Step& step, const double* a, const double* b, const double* c, double* result,
          std::size_t count) {
  // The switch is passed once for a step and the loop runs inside the case, so the choice isn't
  // repeated for each value.
  const auto each = [&](const auto& compute) {
    for (std::size_t i = 0; i < count; ++i)
      result[i] = compute(i);
  };
  switch (step.op) {
    case Op::Abs:
      return each([&](std::size_t i) { return std::fabs(a[i]); });
    case Op::Ceiling:
      return each([&](std::size_t i) { return std::ceil(a[i]); });
    case Op::Cos:
      return each([&](std::size_t i) { return std::cos(a[i] / degrees); });
    case Op::Floor:
      return each([&](std::size_t i) { return std::floor(a[i]); });
    case Op::Ln:
      return each([&](std::size_t i) { return std::log(a[i]); });
    case Op::Log:
      return each([&](std::size_t i) { return std::log10(a[i]); });
    case Op::Neg:
      return each([&](std::size_t i) { return -a[i]; });
    case Op::Not:
      // The complement of all bits: 5 becomes -6. Truths don't come here, RunWord turns their
      // `not` into Equal.
      return each([&](std::size_t i) { return double(~ToWhole(a[i])); });
    case Op::Round:
      // Halves go up, also below zero: -2.5 becomes -2, where std::round would give -3.
      return each([&](std::size_t i) { return std::floor(a[i] + 0.5); });
    case Op::Sin:
      return each([&](std::size_t i) { return std::sin(a[i] / degrees); });
    case Op::Sqrt:
      return each([&](std::size_t i) { return std::sqrt(a[i]); });
    case Op::Truncate:
      return each([&](std::size_t i) { return std::trunc(a[i]); });
    case Op::Add:
      return each([&](std::size_t i) { return a[i] + b[i]; });
    case Op::And:
      return each([&](std::size_t i) { return double(ToWhole(a[i]) & ToWhole(b[i])); });
    case Op::Atan:
      return each([&](std::size_t i) { return Direction(a[i], b[i]); });
    case Op::Bitshift:
      return each([&](std::size_t i) { return Shift(a[i], b[i]); });
    case Op::Div:
      // Division by 0 gives 0 here and in the two whole-number cases below, so no infinity arises
      // from it.
      return each([&](std::size_t i) { return b[i] != 0 ? a[i] / b[i] : 0; });
    case Op::Equal:
      return each([&](std::size_t i) { return double(a[i] == b[i]); });
    case Op::Exp:
      return each([&](std::size_t i) { return std::pow(a[i], b[i]); });
    case Op::Greater:
      return each([&](std::size_t i) { return double(a[i] > b[i]); });
    case Op::GreaterOrEqual:
      return each([&](std::size_t i) { return double(a[i] >= b[i]); });
    case Op::IntegerDiv:
      return each([&](std::size_t i) { return b[i] != 0 ? std::trunc(a[i] / b[i]) : 0; });
    case Op::Mod:
      // The sign is that of the first operand: -5 mod 3 is -2.
      return each([&](std::size_t i) { return b[i] != 0 ? std::fmod(a[i], b[i]) : 0; });
    case Op::Mul:
      return each([&](std::size_t i) { return a[i] * b[i]; });
    case Op::NotEqual:
      return each([&](std::size_t i) { return double(a[i] != b[i]); });
    case Op::Or:
      return each([&](std::size_t i) { return double(ToWhole(a[i]) | ToWhole(b[i])); });
    case Op::Sub:
      return each([&](std::size_t i) { return a[i] - b[i]; });
    case Op::Xor:
      return each([&](std::size_t i) { return double(ToWhole(a[i]) ^ ToWhole(b[i])); });
    case Op::Choose:
      // Both sides have been computed by now, so this merely picks one for each value.
      return each([&](std::size_t i) { return a[i] != 0 ? b[i] : c[i]; });
    // Run fills in Input and Constant itself, and words for the stack don't become steps.
    default:
      return;
  }
}

class Calculator : public qvFunctionProgram {
 public:
  Calculator(std::vector<qvInterval> domain, std::vector<qvInterval> range, std::vector<Step> steps,
             std::vector<std::uint16_t> results)
      : qvFunctionProgram(std::move(domain), std::move(range), results.size()),
        steps_(std::move(steps)),
        results_(std::move(results)) {}

 protected:
  // Each step owns a column of `count` values, and column n starts at n * count. Inputs and
  // outputs lie the other way, with all values of one pixel side by side.
  void Run(const float* inputs, float* outputs, std::size_t count) const override {
    // Few functions have more steps than find room here.
    std::array<double, 4096> room;
    std::vector<double> large_room;
    double* values = room.data();
    if (steps_.size() * count > room.size()) {
      large_room.resize(steps_.size() * count);
      values = large_room.data();
    }
    for (std::size_t n = 0; n < steps_.size(); ++n) {
      const Step& step = steps_[n];
      double* const result = values + n * count;
      if (step.op == Op::Constant) {
        std::fill_n(result, count, step.constant);
      } else if (step.op == Op::Input) {
        // Step n is input n. This holds because Compile makes the inputs first and Finish drops
        // none of them.
        for (std::size_t i = 0; i < count; ++i)
          result[i] = inputs[i * GetInputCount() + n];
      } else {
        // For operands that aren't used the pointer leads to column 0, which exists but isn't
        // read.
        Take(step, values + step.from[0] * count, values + step.from[1] * count,
             values + step.from[2] * count, result, count);
      }
    }
    for (std::size_t n = 0; n < results_.size(); ++n) {
      for (std::size_t i = 0; i < count; ++i)
        outputs[i * results_.size() + n] = static_cast<float>(values[results_[n] * count + i]);
    }
  }

 private:
  std::vector<Step> steps_;  // the inputs come first
  std::vector<std::uint16_t> results_;
};

// ---- Compiling ---------------------------------------------------------------------

class Compiler {
 public:
  bool Read(std::string_view text) {
    qvPDFLexer lexer(text);
    return lexer.NextToken() == PDFToken::BraceOpen && ReadBlock(lexer, 0);
  }

  // Inputs get the step numbers from 0 on. False means that the layout of the stack could not be
  // settled without knowing their values, or that a limit or an error was met.
  bool Compile(std::size_t input_count) {
    for (std::size_t i = 0; i < input_count; ++i)
      Push(Make({.op = Op::Input}));
    return RunBlock(blocks_->back());
  }

  // With known inputs everything is known, so to compile is to compute.
  bool Compute(std::span<const float> inputs, std::span<float> outputs) {
    // The blocks stay, so one machine can compute pixel after pixel without reading the text
    // again.
    steps_.clear();
    stack_.clear();
    // As constants they make every step fold in Make, and RunIf takes just the side that applies.
    // So the sides may leave stacks of different height here, which Compile can't allow.
    for (const float input : inputs)
      Push(MakeConstant(input, false));
    if (!RunBlock(blocks_->back()) || stack_.size() < outputs.size()) return false;
    // The results are the topmost values: with 5 on the stack and 3 outputs, those at 2, 3 and 4
    // are taken, the deepest first.
    for (std::size_t i = 0; i < outputs.size(); ++i)
      outputs[i] = static_cast<float>(steps_[stack_[stack_.size() - outputs.size() + i]].constant);
    return true;
  }

  // Leaves out the steps that nothing needs; the last values on the stack are the results.
  qvFunctionRef Finish(std::vector<qvInterval> domain, std::vector<qvInterval> range) {
    if (stack_.size() < range.size()) return {};
    std::vector<std::uint16_t> results(stack_.end() - static_cast<std::ptrdiff_t>(range.size()),
                                       stack_.end());
    std::vector<bool> needed(steps_.size(), false);
    for (const std::uint16_t value : results)
      needed[value] = true;
    // Backwards, because operands have lower numbers: when a step is reached, all that could need
    // it has been looked at.
    for (std::size_t n = steps_.size(); n-- > 0;) {
      // Unused inputs stay too, or Run would take the wrong input for those behind them.
      if (n < domain.size()) needed[n] = true;
      if (!needed[n] || steps_[n].op <= Op::Constant) continue;
      for (const std::uint16_t value : steps_[n].from)
        needed[value] = true;
    }
    // From old numbers to new ones: if steps 0, 1 and 4 are kept, 4 becomes 2. Going forwards, the
    // operands of a step have their new numbers before the step is reached.
    std::vector<std::uint16_t> places(steps_.size());
    std::vector<Step> kept;
    for (std::size_t n = 0; n < steps_.size(); ++n) {
      if (!needed[n]) continue;
      places[n] = static_cast<std::uint16_t>(kept.size());
      for (std::uint16_t& value : steps_[n].from)
        value = places[value];
      kept.push_back(steps_[n]);
    }
    for (std::uint16_t& value : results)
      value = places[value];
    return std::make_shared<Calculator>(std::move(domain), std::move(range), std::move(kept),
                                        std::move(results));
  }

 private:
  // RunBlock checks this after each token. It lies far enough below 65536 that the steps a single
  // word adds can't overflow the 16-bit numbers.
  static constexpr std::size_t most_steps = 16384;
  static constexpr std::size_t most_on_stack = 256;
  // Bounds the recursion of ReadBlock, and with it that of RunBlock.
  static constexpr int deepest_block = 32;

  // One of three kinds: a word when `word` is set, a block when `block` isn't negative, and a
  // number otherwise.
  struct Token {
    std::optional<Word> word = {};  // else a number, or a block
    double number = 0;
    bool is_truth = false;
    int block = -1;
  };
  using Block = std::vector<Token>;

  // What stands up to the closing brace becomes the last of the blocks.
  bool ReadBlock(qvPDFLexer& lexer, int depth) {
    if (depth > deepest_block) return false;
    Block block;
    for (PDFToken token = lexer.NextToken(); token != PDFToken::BraceClose;
         token = lexer.NextToken()) {
      // Counted over the whole text and not for each block.
      if (++token_count_ > most_steps) return false;
      switch (token) {
        case PDFToken::Integer:
        case PDFToken::Real:
          block.push_back({.number = lexer.GetRealValue()});
          break;
        case PDFToken::BraceOpen:
          if (!ReadBlock(lexer, depth + 1)) return false;
          // The inner block has just put itself last. For `{ {1} {2} ifelse }` the sides are
          // blocks 0 and 1 and the whole is 2, which is why Compile and Compute start with the
          // last one.
          block.push_back({.block = static_cast<int>(blocks_->size()) - 1});
          break;
        case PDFToken::Keyword:
          if (!ReadWord(lexer.GetText(), block)) return false;
          break;
        default:
          return false;
      }
    }
    blocks_->push_back(std::move(block));
    return true;
  }

  static bool ReadWord(std::string_view name, Block& block) {
    if (name == "true" || name == "false") {
      block.push_back({.number = name == "true" ? 1.0 : 0.0, .is_truth = true});
      return true;
    }
    // The search gives the first name that isn't smaller, so an unknown word also finds a
    // neighbour and has to be compared.
    const auto* word = std::ranges::lower_bound(words, name, {}, &Word::name);
    if (word == std::end(words) || word->name != name) return false;
    block.push_back({.word = *word});
    return true;
  }

  bool RunBlock(const Block& block) {
    for (std::size_t i = 0; i < block.size(); ++i) {
      const Token& token = block[i];
      if (token.block >= 0) continue;  // the `if` behind it takes it
      if (!token.word) {
        Push(MakeConstant(token.number, token.is_truth));
      } else if (token.word->op == Op::If || token.word->op == Op::IfElse) {
        // The sides stand directly before the word: one for `if`, two for `ifelse`. With fewer
        // tokens in front the text is wrong.
        const std::size_t blocks = token.word->op == Op::If ? 1 : 2;
        if (i < blocks || !RunIf(std::span(block).subspan(i - blocks, blocks))) return false;
      } else if (!RunWord(*token.word)) {
        return false;
      }
      if (stack_.size() > most_on_stack || steps_.size() > most_steps) return false;
    }
    return true;
  }

  bool RunIf(std::span<const Token> sides) {
    // The condition was pushed before the blocks, which push nothing, so it is on top now.
    std::uint16_t condition = 0;
    if (!Pop(condition)) return false;
    const auto run = [&](std::size_t side) {
      // A missing second side counts as an empty block and leaves the stack alone; a token that is
      // no block fails.
      return side >= sides.size() ||
             (sides[side].block >= 0 &&
              RunBlock((*blocks_)[static_cast<std::size_t>(sides[side].block)]));
    };
    // With a known condition one side is run and the other leaves no steps.
    if (steps_[condition].op == Op::Constant) return run(steps_[condition].constant != 0 ? 0 : 1);
    // Both sides must start from the same stack. They have to end at the same height too, or later
    // words would find different values depending on the inputs.
    const std::vector<std::uint16_t> before = stack_;
    if (!run(0)) return false;
    const std::vector<std::uint16_t> when_true = std::exchange(stack_, before);
    if (!run(1) || when_true.size() != stack_.size()) return false;
    for (std::size_t i = 0; i < stack_.size(); ++i) {
      // The same number means the same value on both sides, so no step is needed. For `{1} {0}
      // ifelse` the numbers differ, and one Choose takes the place of both.
      if (when_true[i] == stack_[i]) continue;
      const bool is_truth = steps_[when_true[i]].is_truth && steps_[stack_[i]].is_truth;
      stack_[i] = Make({Op::Choose, {condition, when_true[i], stack_[i]}, 0, is_truth});
    }
    return true;
  }

  bool RunWord(const Word& word) {
    if (word.op >= Op::Same) return MoveOnStack(word.op);
    Step step{.op = word.op, .is_truth = word.is_truth};
    // The second operand is on top and comes off first.
    if (word.op >= Op::Add && !Pop(step.from[1])) return false;
    if (!Pop(step.from[0])) return false;
    // For `2 3 lt` the operands trade places and Greater asks whether 3 > 2.
    if (word.swaps) std::swap(step.from[0], step.from[1]);
    const bool first_is_truth = steps_[step.from[0]].is_truth;
    // The complement of 1 is -2, which `if` would still take as true; comparing with 0 gives a
    // proper truth.
    if (word.op == Op::Not && first_is_truth) {
      step = {Op::Equal, {step.from[0], MakeConstant(0, false)}, 0, true};
    } else if (word.op == Op::And || word.op == Op::Or || word.op == Op::Xor) {
      step.is_truth = first_is_truth;
    }
    Push(Make(step));
    return true;
  }

  // How many and how far must be known here.
  bool MoveOnStack(Op op) {
    std::uint16_t top = 0;
    if (op == Op::Same) return !stack_.empty();
    // For `pop`, `dup` and `exch` this is a value, for `index` and `copy` the count, and for
    // `roll` the distance.
    if (!Pop(top)) return false;
    const auto end = [&](std::size_t count) {
      return stack_.end() - static_cast<std::ptrdiff_t>(count);
    };
    // An unknown number becomes -1 and then, as std::size_t, a huge one. So the comparisons with
    // the size refuse unknown and negative counts alike.
    const auto number = [&](std::uint16_t value) -> std::int32_t {
      return steps_[value].op == Op::Constant ? ToWhole(steps_[value].constant) : -1;
    };
    const std::size_t size = stack_.size();
    const auto count = static_cast<std::size_t>(number(top));
    switch (op) {
      case Op::Pop:
        return true;
      case Op::Dup:
        Push(top);
        Push(top);
        return true;
      case Op::Exch:
        if (size < 1) return false;
        // With b popped from a b, inserting it below a gives b a.
        stack_.insert(end(1), top);
        return true;
      case Op::Index:
        if (count >= size) return false;
        // Index 0 is the value on top, hence the 1 more.
        Push(*end(count + 1));
        return true;
      case Op::Copy:
        if (count > size) return false;
        // Must come before end(count) is taken: if the stack grew while it is copied from, the
        // iterators would become invalid.
        stack_.reserve(size + count);
        std::copy_n(end(count), count, std::back_inserter(stack_));
        return true;
      default:
        return Roll(top);
    }
  }

  bool Roll(std::uint16_t distance) {
    std::uint16_t length = 0;
    if (!Pop(length)) return false;
    // Both numbers must be known now; a roll that depends on the inputs is left to
    // PlainCalculator.
    if (steps_[distance].op != Op::Constant || steps_[length].op != Op::Constant) return false;
    const std::int32_t count = ToWhole(steps_[length].constant);
    if (count < 0 || static_cast<std::size_t>(count) > stack_.size()) return false;
    // Also keeps the remainder below from dividing by 0.
    if (count == 0) return true;
    // Brings the distance into 0 to count - 1: with 3 values, -1 becomes 2 and 4 becomes 1.
    const std::int32_t up = (ToWhole(steps_[distance].constant) % count + count) % count;
    // The topmost `up` values go below the others: a b c with `3 1 roll` becomes c a b.
    std::rotate(stack_.end() - count, stack_.end() - up, stack_.end());
    return true;
  }

  std::uint16_t Make(const Step& step) {
    steps_.push_back(step);
    // Arithmetic with known numbers is done here: `-1 neg roll` is a roll by 1.
    Step& made = steps_.back();
    if (made.op > Op::Constant) {
      const auto known = [&](std::uint16_t value) { return steps_[value].op == Op::Constant; };
      // The order of Op tells how many operands count; the unused ones, which are 0, are not
      // asked.
      if (known(made.from[0]) && (made.op < Op::Add || known(made.from[1])) &&
          (made.op < Op::Choose || known(made.from[2]))) {
        double result = 0;
        // Folding uses the same Take as Run, with columns of length 1, so known numbers follow the
        // same rules. The operands remain as steps until Finish drops them.
        Take(made, &steps_[made.from[0]].constant, &steps_[made.from[1]].constant,
             &steps_[made.from[2]].constant, &result, 1);
        made = {.op = Op::Constant, .constant = result, .is_truth = made.is_truth};
      }
    }
    return static_cast<std::uint16_t>(steps_.size() - 1);
  }
  std::uint16_t MakeConstant(double value, bool is_truth) {
    return Make({.op = Op::Constant, .constant = value, .is_truth = is_truth});
  }
  void Push(std::uint16_t value) { stack_.push_back(value); }
  // False on an empty stack, which makes the whole run fail.
  bool Pop(std::uint16_t& value) {
    if (stack_.empty()) return false;
    value = stack_.back();
    stack_.pop_back();
    return true;
  }

  // Nothing changes them after Read, so copying a Compiler doesn't copy the text. Read must come
  // before the copying, since it would add its blocks to every copy.
  std::shared_ptr<std::vector<Block>> blocks_ =
      std::make_shared<std::vector<Block>>();  // copies share them
  std::size_t token_count_ = 0;
  std::vector<Step> steps_;
  std::vector<std::uint16_t> stack_;
};

// The fallback for text whose stack depends on the inputs: it runs the whole text for each pixel
// and is slower than the steps of a Calculator.
class PlainCalculator : public qvFunctionProgram {
 public:
  PlainCalculator(std::vector<qvInterval> domain, const std::vector<qvInterval>& range,
                  Compiler text)
      : qvFunctionProgram(std::move(domain), range, range.size()), text_(std::move(text)) {}

  // At one end of its domain, at least.
  bool Works() const {
    std::vector<float> outputs(GetOutputCount());
    // Tries all lower ends together, then all upper ends, on a fresh copy each time because
    // Compute changes its machine.
    return std::ranges::any_of(std::array{&qvInterval::low, &qvInterval::high}, [&](auto end) {
      std::vector<float> inputs;
      std::ranges::transform(domain_, std::back_inserter(inputs), end);
      return Compiler(text_).Compute(inputs, outputs);
    });
  }

 protected:
  void Run(const float* inputs, float* outputs, std::size_t count) const override {
    // A copy for each call, since this method is const and the machine keeps its steps and stack
    // as members.
    Compiler machine = text_;
    for (std::size_t i = 0; i < count; ++i) {
      const std::span results(outputs + i * GetOutputCount(), GetOutputCount());
      // A pixel that fails becomes zeros, and the others go on.
      if (!machine.Compute({inputs + i * GetInputCount(), GetInputCount()}, results))
        std::ranges::fill(results, 0);
    }
  }

 private:
  Compiler text_;
};

}  // namespace

// Gives null when there is nothing usable: counts out of range, text that can't be read, too few
// results, or a text that works at neither end of its domain.
qvFunctionRef qvMakeCalculator(std::vector<qvInterval> domain, std::vector<qvInterval> range,
                               std::string_view text) {
  if (domain.empty() || domain.size() > qvFunctionProgram::most_values || range.empty() ||
      range.size() > qvFunctionProgram::most_values)
    return {};
  Compiler read;
  if (!read.Read(text)) return {};
  // Compiles a copy, so that `read` keeps an empty stack for the fallback. The domain and range
  // are moved away just when compiling succeeds, so they are still whole below.
  if (Compiler compiler = read; compiler.Compile(domain.size()))
    return compiler.Finish(std::move(domain), std::move(range));
  const auto plain = std::make_shared<PlainCalculator>(std::move(domain), range, std::move(read));
  return plain->Works() ? plain : nullptr;
}
