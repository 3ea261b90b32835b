#include <folvane.h>

#include <iostream>

int main() {
  using namespace Varkel::Folvane;
  qvFolvaneLib::Initialize();
  std::cout << "Folvane " << qvFolvaneLib::Version() << "\n";
}
