# Compiler, linker and cache: what makes a build fast and its warnings loud.
find_program(CCACHE ccache)
if(CCACHE)
    # Paths count from the checkout, so a fresh clone finds what another one has compiled.
    set(CMAKE_CXX_COMPILER_LAUNCHER env CCACHE_BASEDIR=${CMAKE_SOURCE_DIR} CCACHE_NOHASHDIR=1 CCACHE_DEPEND=1
        CCACHE_INODECACHE=1 CCACHE_MAXSIZE=15G
        CCACHE_SLOPPINESS=pch_defines,time_macros ${CCACHE})
endif()

find_program(MOLD mold)
if(MOLD)
    add_link_options(-fuse-ld=mold)
endif()

add_compile_options(-Wall -Wextra -Wno-missing-field-initializers -pthread)
add_compile_options(-ffp-contract=off) # results don't depend on the processor
add_compile_options(-fmacro-prefix-map=${CMAKE_SOURCE_DIR}/=) # a failing test names its file, from whichever checkout
set(ORVALEN_PIXEL_OPTIONS $<$<NOT:$<CONFIG:Debug>>:-O3>)
if(ORVALEN_WERROR)
    add_compile_options(-Werror)
endif()
if(ORVALEN_SANITIZE)
    add_compile_options(-fsanitize=${ORVALEN_SANITIZE} -fno-omit-frame-pointer -fno-sanitize-recover=all)
    add_link_options(-fsanitize=${ORVALEN_SANITIZE})
    add_compile_definitions(_GLIBCXX_ASSERTIONS) # an index past a vector's end may still lie in valid memory
    set(ORVALEN_PIXEL_OPTIONS -O2)
    # These builds are always made whole, and most of a small file's time goes into its headers: one unit per folder.
    set(CMAKE_UNITY_BUILD ON)
    set(CMAKE_UNITY_BUILD_BATCH_SIZE 0)
    add_compile_options(-Wno-subobject-linkage) # takes the files of such a unit for headers
endif()
add_compile_definitions(QT_NO_CAST_FROM_ASCII)
