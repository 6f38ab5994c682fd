# The edition files, the texts and the dye table lie where a started program looks for them: above the folder of the
# programs. They are linked, so a changed text is there at the next start.
file(GLOB edition_files CONFIGURE_DEPENDS ${CMAKE_SOURCE_DIR}/editions/*.xml ${CMAKE_SOURCE_DIR}/editions/*.xml.sig)
foreach(file ${edition_files} ${CMAKE_SOURCE_DIR}/lang)
    get_filename_component(name ${file} NAME)
    file(CREATE_LINK ${file} ${CMAKE_BINARY_DIR}/${name} SYMBOLIC)
endforeach()
foreach(program orvalen orvalen-accounts) # each looks for a table of its own name
    file(CREATE_LINK ${CMAKE_SOURCE_DIR}/resources/orvalen.dye ${CMAKE_BINARY_DIR}/${program}.dye SYMBOLIC)
endforeach()

# The key that edition files are checked against is part of the program.
set_property(DIRECTORY APPEND PROPERTY CMAKE_CONFIGURE_DEPENDS ${CMAKE_SOURCE_DIR}/editions/public.key)
file(STRINGS ${CMAKE_SOURCE_DIR}/editions/public.key edition_key LIMIT_COUNT 1)
set_source_files_properties(${CMAKE_SOURCE_DIR}/src/base/edition.cpp
                            PROPERTIES COMPILE_DEFINITIONS "ORVALEN_EDITION_KEY=\"${edition_key}\"")
