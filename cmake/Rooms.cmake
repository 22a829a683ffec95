# A room is a folder below src/ and a static library of the same name. It takes every source
# file of its folder and of the folders in it, so that a new file needs no entry here.
#
#   pelvista_room(<folder> [USES <room>...] [LINKS <library>...] [WINDOWS])
#
# USES names the rooms it may include; tests/architecture keeps the includes true to that.
# WINDOWS marks a room that knows widgets.

# The headers that nearly every file includes, compiled once for each of the two kinds of room.
function(pelvista_precompiled name header)
    file(WRITE ${CMAKE_BINARY_DIR}/pch/${name}.cpp "")
    add_library(${name} OBJECT ${CMAKE_BINARY_DIR}/pch/${name}.cpp)
    set_target_properties(${name} PROPERTIES AUTOMOC OFF)
    target_precompile_headers(${name} PRIVATE ${CMAKE_SOURCE_DIR}/cmake/${header})
    target_link_libraries(${name} PRIVATE ${ARGN})
endfunction()

# In a unity build the sources of one folder are compiled as one file. Which files meet thus
# depends on nothing but where they lie: no new file makes two others clash.
function(pelvista_unite_by_folder target)
    set_target_properties(${target} PROPERTIES UNITY_BUILD_MODE GROUP)
    get_target_property(sources ${target} SOURCES)
    list(FILTER sources INCLUDE REGEX "\\.cpp$")
    foreach(source ${sources})
        cmake_path(ABSOLUTE_PATH source)
        cmake_path(GET source PARENT_PATH folder)
        cmake_path(GET folder FILENAME group)
        set_source_files_properties(${source} PROPERTIES UNITY_GROUP ${group})
    endforeach()
endfunction()

# The build looks for classes with Q_OBJECT again when a file changes that it knew before. This one
# changes whenever there is a new one.
function(pelvista_list_sources target)
    get_target_property(sources ${target} SOURCES)
    list(JOIN sources "\n// " names)
    set(list ${CMAKE_BINARY_DIR}/generated/sources/${target}.h)
    file(CONFIGURE OUTPUT ${list} CONTENT "// ${names}\n")
    target_sources(${target} PRIVATE ${list})
endfunction()

function(pelvista_room folder)
    cmake_parse_arguments(ROOM "WINDOWS" "" "USES;LINKS" ${ARGN})
    string(REPLACE "/" "_" name ${folder})
    file(GLOB_RECURSE sources CONFIGURE_DEPENDS ${CMAKE_SOURCE_DIR}/src/${folder}/*.cpp
         ${CMAKE_SOURCE_DIR}/src/${folder}/*.h)
    file(GLOB_RECURSE compiled CONFIGURE_DEPENDS ${CMAKE_SOURCE_DIR}/src/${folder}/*.cpp)
    if(compiled)
        add_library(${name} STATIC ${sources})
        pelvista_unite_by_folder(${name})
        pelvista_list_sources(${name})
        set(scope PUBLIC)
        if(ROOM_WINDOWS)
            target_precompile_headers(${name} REUSE_FROM pch_widgets)
            target_link_libraries(${name} PUBLIC Qt6::Widgets)
        else()
            target_precompile_headers(${name} REUSE_FROM pch_core)
            target_link_libraries(${name} PUBLIC Qt6::Core)
        endif()
    else()
        add_library(${name} INTERFACE)
        set(scope INTERFACE)
    endif()
    target_include_directories(${name} ${scope} ${CMAKE_SOURCE_DIR}/src)
    target_link_libraries(${name} ${scope} ${ROOM_USES} ${ROOM_LINKS})
    set_property(GLOBAL APPEND PROPERTY PELVISTA_ROOMS "${folder}:${ROOM_USES}")
endfunction()
