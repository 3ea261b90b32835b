# Most of a compiler's time goes into reading the same headers for every source, so the sources of
# one directory are compiled in bundles. CMake's own UNITY_BUILD doesn't serve: it writes absolute
# paths, so that no other working tree finds the objects in ccache, and it cuts the list by
# position, so that a new source shifts all bundles behind it.

option(FOLVANE_BUNDLE "Compile sources in bundles; OFF compiles each alone" ON)
set(FOLVANE_BUNDLE_SIZE 12 CACHE STRING "Most sources in the average bundle")

# folvane_bundle(RESULT SOURCE...): what to compile in place of the sources.
#
# The name of a source alone chooses its bundle, so a new or changed source costs one bundle. The
# bundles of a directory double when it has doubled.
function(folvane_bundle result)
  if(NOT FOLVANE_BUNDLE)
    set(${result} ${ARGN} PARENT_SCOPE)
    return()
  endif()
  set(directories "")
  foreach(source ${ARGN})
    file(RELATIVE_PATH source "${CMAKE_SOURCE_DIR}" "${source}")
    cmake_path(GET source PARENT_PATH directory)
    list(APPEND directories "${directory}")
    list(APPEND sources_in_${directory} "${source}")
  endforeach()
  list(REMOVE_DUPLICATES directories)

  set(bundles "")
  foreach(directory ${directories})
    list(LENGTH sources_in_${directory} source_count)
    set(count 1)
    while(source_count GREATER FOLVANE_BUNDLE_SIZE)
      math(EXPR source_count "(${source_count} + 1) / 2")
      math(EXPR count "${count} * 2")
    endwhile()
    string(REPLACE "/" "_" stem "${directory}")
    foreach(source ${sources_in_${directory}})
      string(MD5 digest "${source}")
      string(SUBSTRING "${digest}" 0 4 digest)
      math(EXPR number "0x${digest} % ${count}")
      set(bundle "${CMAKE_CURRENT_BINARY_DIR}/${stem}_${number}.cpp")
      list(APPEND bundles "${bundle}")
      string(APPEND text_of_${stem}_${number} "#include \"${source}\"\n")
    endforeach()
  endforeach()
  list(REMOVE_DUPLICATES bundles)

  foreach(bundle ${bundles})
    cmake_path(GET bundle STEM name)
    file(CONFIGURE OUTPUT "${bundle}" CONTENT "${text_of_${name}}" @ONLY)
  endforeach()
  # An included source is taken for a header, whose classes must have no members of local types.
  set_source_files_properties(${bundles} PROPERTIES COMPILE_OPTIONS -Wno-subobject-linkage)
  set(${result} ${bundles} PARENT_SCOPE)
endfunction()
