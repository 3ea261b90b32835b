// Quicksort: array elements, comparisons, local variables.
function sort(a, first, last) {
  var pivot = a[(first + last) >> 1], i = first, j = last;
  while (i <= j) {
    while (a[i] < pivot) i++;
    while (a[j] > pivot) j--;
    if (i <= j) {
      var kept = a[i];
      a[i++] = a[j];
      a[j--] = kept;
    }
  }
  if (first < j) sort(a, first, j);
  if (i < last) sort(a, i, last);
}
var seed = 42;
for (var turn = 0; turn < 5; turn++) {
  var numbers = [];
  for (var i = 0; i < 100000; i++) {
    seed = (seed * 16807) % 2147483647;
    numbers[i] = seed;
  }
  sort(numbers, 0, numbers.length - 1);
}
