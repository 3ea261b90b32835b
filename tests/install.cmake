# Installs the engine into a folder of its own, and builds and runs the small host programs
# of the README against it, as another project would.
#   -D SOURCE=... -D BUILD=... -D FLAGS=compiler flags -D GENERATOR=...
set(place "${BUILD}/install_test")
file(REMOVE_RECURSE "${place}")
foreach(name letter.pdf form.pdf logo.png items.csv)
  file(COPY "${SOURCE}/examples/${name}" DESTINATION "${place}")
endforeach()

# The library that finds fonts keeps its tables to the end.
set(ENV{ASAN_OPTIONS} detect_leaks=0)

function(step)
  execute_process(COMMAND ${ARGN} RESULT_VARIABLE result OUTPUT_VARIABLE output
                  ERROR_VARIABLE output WORKING_DIRECTORY "${place}")
  if(NOT result EQUAL 0)
    message(FATAL_ERROR "${ARGN}\n${output}")
  endif()
  message("${output}")
endfunction()

step(${CMAKE_COMMAND} --install "${BUILD}" --prefix "${place}/usr")
step("${place}/usr/bin/folvane" info letter.pdf)
step(${CMAKE_COMMAND} -S "${SOURCE}/examples/host" -B "${place}/host" -G "${GENERATOR}"
     "-DCMAKE_PREFIX_PATH=${place}/usr" "-DCMAKE_CXX_FLAGS=${FLAGS}")
step(${CMAKE_COMMAND} --build "${place}/host")

# What the README shows is what was built.
file(READ "${SOURCE}/README.md" readme)
foreach(name show create change fields export)
  step("${place}/host/${name}")
  file(READ "${SOURCE}/examples/host/${name}.cpp" program)
  string(FIND "${readme}" "${program}" found)
  if(found EQUAL -1)
    message(FATAL_ERROR "The README doesn't show examples/host/${name}.cpp as it is.")
  endif()
endforeach()
step(qpdf --check hello.pdf)
step(qpdf --check filled.pdf)
step(unzip -tq letter.docx)

# An invoice has room for any number of items, and its last page the total.
file(READ "${place}/items.csv" items)
foreach(times 1 30)
  string(REPEAT "${items}" ${times} list)
  file(WRITE "${place}/items.csv" "${list}")
  step("${place}/host/invoice")
  step(qpdf --check invoice.pdf)
  execute_process(COMMAND pdftotext -layout invoice.pdf - OUTPUT_VARIABLE text
                  WORKING_DIRECTORY "${place}")
  if(times EQUAL 1)
    set(expected "Total in euros +779.04.*Page 1 of 1")
  else()
    set(expected "Page 1 of 10.*Delivery.*Total in euros +23,371.20.*Page 10 of 10")
  endif()
  if(NOT text MATCHES "${expected}")
    message(FATAL_ERROR "The invoice with ${times} times the items lacks '${expected}':\n${text}")
  endif()
endforeach()
