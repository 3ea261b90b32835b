// Matrices, and the one that leads from user space to the device.
#include "psinterpreter/objects/conversions.h"
#include "psinterpreter/operators/tables.h"

namespace {

// Reads matrices off the operand stack, combines them, and either stores the result in an array
// the program supplied or makes it the CTM. Matrices handed to the program are scaled from points
// to dots, and SetMatrix scales the other way, so a matrix from CurrentMatrix can go back
// unchanged. The two templates at the end take the popping or mapping function as a parameter, so
// one body serves several operators.
void StoreIntoTop(psInterpreter& ps, const qvMatrix& matrix) {
  psStoreMatrix(psWritable(ps.Top()), matrix);
}

// The interpreter's device space counts in points, the one that a program sees in dots.
qvMatrix InDots(const psInterpreter& ps, const qvMatrix& matrix) {
  const double dots = ps.Settings().dots_per_point;
  return matrix.Then(qvMatrix::Scale(dots, dots));
}

void Matrix(psInterpreter& ps) {
  ps.Push(psNewMatrix(ps.Memory(), {}));
}

void IdentMatrix(psInterpreter& ps) {
  StoreIntoTop(ps, {});
}

void DefaultMatrix(psInterpreter& ps) {
  StoreIntoTop(ps, InDots(ps, ps.GState().device->default_matrix));
}

void CurrentMatrix(psInterpreter& ps) {
  StoreIntoTop(ps, InDots(ps, ps.GState().ctm));
}

void InitMatrix(psInterpreter& ps) {
  // No scaling here: the device's matrix and the CTM both count in points.
  ps.GState().ctm = ps.GState().device->default_matrix;
}

void SetMatrix(psInterpreter& ps) {
  // The reverse of InDots. At 2 dots per point, a translation by 100 dots becomes one by 50
  // points.
  const double dot = 1.0 / ps.Settings().dots_per_point;
  ps.GState().ctm = psToMatrix(ps.Pop()).Then(qvMatrix::Scale(dot, dot));
}

void Concat(psInterpreter& ps) {
  ps.Graphics().Concat(psToMatrix(ps.Pop()));
}

void ConcatMatrix(psInterpreter& ps) {
  // Both factors are read before the store, so the result array may also be one of the operands.
  // The array then moves to the lowest of the three places, and dropping two leaves it alone on
  // the stack.
  StoreIntoTop(ps, psToMatrix(ps.Top(2)).Then(psToMatrix(ps.Top(1))));
  ps.Top(2) = ps.Top();
  ps.Drop(2);
}

void InvertMatrix(psInterpreter& ps) {
  StoreIntoTop(ps, psInverse(psToMatrix(ps.Top(1))));
  ps.Top(1) = ps.Top();
  ps.Drop(1);
}

qvMatrix PopTranslation(psInterpreter& ps) {
  const auto [x, y] = ps.PopPoint();
  return qvMatrix::Translation(x, y);
}

qvMatrix PopScale(psInterpreter& ps) {
  const auto [x, y] = ps.PopPoint();
  return qvMatrix::Scale(x, y);
}

qvMatrix PopRotation(psInterpreter& ps) {
  // Whole turns are taken off and the sign is kept: 450 becomes 90, and -450 becomes -90.
  return qvMatrix::Rotation(std::fmod(ps.PopNumber(), 360));
}

// Into the array on top of the stack, or else into the CTM.
template <qvMatrix (*pop)(psInterpreter&)>
void Transformation(psInterpreter& ps) {
  if (!ps.TopIs(psType::Array)) return ps.Graphics().Concat(pop(ps));
  // The array lies above the numbers, so it has to come off before pop can reach them.
  const psObject array = psWritable(ps.Pop());
  psStoreMatrix(array, pop(ps));
  ps.Push(array);
}

enum class Way { Forth, Back };

// An array on top replaces the CTM as the matrix to map by. With a CTM that changes nothing and 2
// dots per point, `transform` turns 10 20 into 20 40, and `itransform` turns that back.
template <psPoint (*map)(const qvMatrix&, psPoint), Way way>
void MapOperands(psInterpreter& ps) {
  const qvMatrix matrix =
      ps.TopIs(psType::Array) ? psToMatrix(ps.Pop()) : InDots(ps, ps.GState().ctm);
  const psPoint point = ps.PopPoint();
  ps.PushPoint(map(way == Way::Back ? psInverse(matrix) : matrix, point));
}

constexpr psOperatorEntry matrix_operators[] = {
    {"matrix", Matrix},
    {"identmatrix", IdentMatrix},
    {"defaultmatrix", DefaultMatrix},
    {"currentmatrix", CurrentMatrix},
    {"initmatrix", InitMatrix},
    {"setmatrix", SetMatrix},
    {"concat", Concat},
    {"concatmatrix", ConcatMatrix},
    {"invertmatrix", InvertMatrix},
    {"translate", Transformation<PopTranslation>},
    {"scale", Transformation<PopScale>},
    {"rotate", Transformation<PopRotation>},
    {"transform", MapOperands<psTransformPoint, Way::Forth>},
    {"itransform", MapOperands<psTransformPoint, Way::Back>},
    {"dtransform", MapOperands<psTransformDistance, Way::Forth>},
    {"idtransform", MapOperands<psTransformDistance, Way::Back>},
};

}  // namespace

psOperatorTable psMatrixOperators() {
  return matrix_operators;
}
