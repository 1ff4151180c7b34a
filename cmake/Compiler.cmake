# Flags for all of our own code, the compiler cache, and how a layer, its tests and its benchmarks are declared.

set(CMAKE_CXX_STANDARD 20)
set(CMAKE_CXX_STANDARD_REQUIRED ON)
set(CMAKE_CXX_EXTENSIONS OFF)
set(CMAKE_EXPORT_COMPILE_COMMANDS ON)
set(CMAKE_CXX_FLAGS_DEBUG "-O0 -g1")  # with the sanitizers, -O1 would triple the time to compile
set(CMAKE_CXX_FLAGS_RELEASE "-O2")

# Amounts must come out the same on every machine, and infinity and NaN carry meaning.
add_compile_options(-ffp-contract=off -Wall -Wextra -Werror -Wno-missing-field-initializers -fno-omit-frame-pointer)
# g++ 12 sees overruns inside std::string that are not there.
add_compile_options(-Wno-array-bounds -Wno-restrict -Wno-stringop-overflow)

# Entities count bits to find their components. Every PC since 2008 has an instruction for it.
if(CMAKE_SYSTEM_PROCESSOR MATCHES "x86_64|AMD64")
    add_compile_options(-mpopcnt)
endif()

set(WAINWRIGHT_SANITIZER "" CACHE STRING "address (with undefined behaviour), thread, or fuzz for fuzz_saves alone")
if(WAINWRIGHT_SANITIZER STREQUAL "fuzz")
    add_compile_options(-fsanitize-coverage=trace-pc -w)  # it makes the compiler warn of things that are not there
endif()
if(WAINWRIGHT_SANITIZER MATCHES "address|fuzz")
    add_compile_options(-fsanitize=address,undefined -fno-sanitize-recover=all)
    add_link_options(-fsanitize=address,undefined)
elseif(WAINWRIGHT_SANITIZER STREQUAL "thread")
    add_compile_options(-fsanitize=thread -w)  # as above
    add_link_options(-fsanitize=thread)
endif()
if(WAINWRIGHT_SANITIZER)
    # A program that may lie anywhere in memory moves 8 million addresses at each start: a second for every test.
    add_link_options(-no-pie)
endif()

find_program(MOLD mold)
if(MOLD)
    add_link_options(-fuse-ld=mold)
endif()

# The cache knows the precompiled header by the checksum file beside it, so that checkouts share their results. Which
# headers were read it learns from the compiler, so that a file it does not know yet is not preprocessed a second time.
# Reports of undefined behaviour may still name the checkout that compiled a file first.
find_program(CCACHE ccache)
if(CCACHE)
    set(CMAKE_CXX_COMPILER_LAUNCHER ${CMAKE_COMMAND} -E env
        CCACHE_SLOPPINESS=pch_defines,time_macros CCACHE_PCH_EXTSUM=1 CCACHE_NOHASHDIR=1 CCACHE_DEPEND=1
        CCACHE_BASEDIR=${CMAKE_SOURCE_DIR} ${CCACHE})
    add_compile_options(-fpch-preprocess -ffile-prefix-map=${CMAKE_SOURCE_DIR}=.)
    file(SHA1 ${CMAKE_SOURCE_DIR}/cmake/standard.h standard_checksum)
    file(WRITE ${CMAKE_BINARY_DIR}/CMakeFiles/engine.dir/cmake_pch.hxx.gch.sum
        "${standard_checksum} ${CMAKE_CXX_COMPILER_VERSION} ${CMAKE_BUILD_TYPE} ${CMAKE_CXX_FLAGS_DEBUG} ${WAINWRIGHT_SANITIZER}\n")
endif()

function(use_standard_header target)
    if(target STREQUAL "engine")
        target_precompile_headers(engine PRIVATE ${CMAKE_SOURCE_DIR}/cmake/standard.h)
    else()
        target_precompile_headers(${target} REUSE_FROM engine)
    endif()
endfunction()

# Component classes make themselves known to templates, and nobody else names some of them. So programs take the whole of
# the layers that have such classes.
function(keep_registered_classes target)
    set_target_properties(${target} PROPERTIES LINK_LIBRARY_OVERRIDE "WHOLE_ARCHIVE,engine,rules,screens")
endfunction()

# A static library from all sources below the given folders.
function(add_layer name)
    cmake_parse_arguments(layer "" "" "FOLDERS;USES" ${ARGN})
    list(TRANSFORM layer_FOLDERS APPEND "/*.cpp" OUTPUT_VARIABLE patterns)
    file(GLOB_RECURSE sources CONFIGURE_DEPENDS ${patterns})
    add_library(${name} STATIC ${sources})
    target_include_directories(${name} PUBLIC ${CMAKE_SOURCE_DIR})
    target_link_libraries(${name} PUBLIC ${layer_USES})
    use_standard_header(${name})
    set(${name}_folders ${layer_FOLDERS} PARENT_SCOPE)
endfunction()

# The sources of a layer's tests or benchmarks: those of a folder lie below tests/ or bench/ under the same path.
function(find_sources layer top files)
    list(TRANSFORM ${layer}_folders REPLACE "(.+)" "${top}/\\1/${files}" OUTPUT_VARIABLE patterns)
    file(GLOB_RECURSE sources CONFIGURE_DEPENDS ${patterns})
    set(sources ${sources} PARENT_SCOPE)
endfunction()

# Makes a header or a source file (below build/.../generated) from tables before the layer is compiled; layers above see
# the headers too.
function(generate layer file)
    cmake_parse_arguments(made "" "BY" "FROM;WITH" ${ARGN})
    set(output ${CMAKE_BINARY_DIR}/generated/${file})
    get_filename_component(folder ${output} DIRECTORY)
    file(MAKE_DIRECTORY ${folder})
    list(TRANSFORM made_FROM PREPEND ${CMAKE_SOURCE_DIR}/)
    list(TRANSFORM made_WITH PREPEND ${CMAKE_SOURCE_DIR}/)
    add_custom_command(OUTPUT ${output} DEPENDS ${made_FROM} ${CMAKE_SOURCE_DIR}/${made_BY} ${made_WITH}
        COMMAND ${CMAKE_SOURCE_DIR}/${made_BY} ${made_FROM} ${output} VERBATIM)
    if(file MATCHES "\\.h$")
        target_sources(${layer} PUBLIC FILE_SET HEADERS BASE_DIRS ${CMAKE_BINARY_DIR}/generated FILES ${output})
    else()
        target_sources(${layer} PRIVATE ${output})
    endif()
endfunction()

# One program with all tests of a layer; ctest runs each suite in a process of its own, since a process costs more than
# most tests. A build with the thread sanitizer has only the files named *ThreadTests.cpp, and its target `tests` builds
# no more than these need.
add_custom_target(tests)
function(add_tests name)
    set(files "*.cpp")
    if(WAINWRIGHT_SANITIZER STREQUAL "thread")
        set(files "*ThreadTests.cpp")
    endif()
    find_sources(${name} tests ${files})
    if(sources)
        add_executable(${name}_tests ${sources})
        add_dependencies(tests ${name}_tests)
        target_link_libraries(${name}_tests PRIVATE ${ARGN} GTest::gmock GTest::gtest_main)
        use_standard_header(${name}_tests)
        keep_registered_classes(${name}_tests)
        set(program ${CMAKE_BINARY_DIR}/${name}_tests)
        configure_file(${CMAKE_SOURCE_DIR}/cmake/suites.cmake.in ${name}_suites.cmake @ONLY)
        set_property(DIRECTORY APPEND PROPERTY TEST_INCLUDE_FILES ${CMAKE_BINARY_DIR}/${name}_suites.cmake)
    endif()
endfunction()

# One program with all benchmarks of a layer; the tests run each of them once.
function(add_benchmarks name)
    find_sources(${name} bench *.cpp)
    if(sources AND NOT WAINWRIGHT_SANITIZER STREQUAL "thread")
        add_executable(${name}_bench ${sources})
        target_link_libraries(${name}_bench PRIVATE ${ARGN} benchmark::benchmark_main)
        use_standard_header(${name}_bench)
        keep_registered_classes(${name}_bench)
        add_test(NAME ${name}_bench COMMAND ${name}_bench --benchmark_min_time=0.0001 WORKING_DIRECTORY ${CMAKE_SOURCE_DIR})
    endif()
endfunction()
