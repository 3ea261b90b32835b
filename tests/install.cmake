# Installs the engine into a folder of its own, and builds and runs the small host programs
# of the README against it, as another project would.
#   -D SOURCE=... -D BUILD=... -D FLAGS=compiler flags -D GENERATOR=...
set(place "${BUILD}/install_test")
file(REMOVE_RECURSE "${place}")
file(COPY "${SOURCE}/examples/letter.pdf" "${SOURCE}/examples/form.pdf" DESTINATION "${place}")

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
# Without a file the viewer says how it is called.
if(EXISTS "${place}/usr/bin/folvane-view")
  step(sh -c "QT_QPA_PLATFORM=offscreen usr/bin/folvane-view; test $? = 2")
endif()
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
