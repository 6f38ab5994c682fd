# The stock report templates. Each is kept as a folder of its parts, to which come those that all of its kind share,
# and is zipped to where a started program looks for it.
set(parts_folder ${CMAKE_SOURCE_DIR}/resources/mso)
file(GLOB templates CONFIGURE_DEPENDS RELATIVE ${parts_folder} ${parts_folder}/*.docx ${parts_folder}/*.xlsx)
file(MAKE_DIRECTORY ${CMAKE_BINARY_DIR}/mso)
set(template_files)
foreach(template ${templates})
    string(REGEX MATCH "[a-z]+$" kind ${template})
    set(folders ${parts_folder}/shared/${kind} ${parts_folder}/${template})
    set(names media/placeholder.png)
    set(sources ${parts_folder}/shared/placeholder.png)
    foreach(folder ${folders})
        file(GLOB_RECURSE parts CONFIGURE_DEPENDS RELATIVE ${folder} ${folder}/*)
        list(APPEND names ${parts})
        list(TRANSFORM parts PREPEND ${folder}/)
        list(APPEND sources ${parts})
    endforeach()
    list(SORT names)

    set(stage ${CMAKE_BINARY_DIR}/mso-parts/${template})
    set(file ${CMAKE_BINARY_DIR}/mso/${template})
    add_custom_command(OUTPUT ${file} DEPENDS ${sources} VERBATIM
        COMMAND ${CMAKE_COMMAND} -E copy_directory ${folders} ${stage}
        COMMAND ${CMAKE_COMMAND} -E copy ${parts_folder}/shared/placeholder.png ${stage}/media/placeholder.png
        COMMAND ${CMAKE_COMMAND} -E chdir ${stage} ${CMAKE_COMMAND} -E tar cf ${file} --format=zip ${names})
    list(APPEND template_files ${file})
endforeach()
add_custom_target(reporttemplates DEPENDS ${template_files})
add_dependencies(reports reporttemplates)
