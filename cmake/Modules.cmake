# How every module of the system is built: the same flags, one precompiled header for all,
# and a test program whose files are found by themselves.

# All modules see one set of Qt and flags, so that all can use the one precompiled header;
# the linker drops what a program doesn't need.
add_library(Common INTERFACE)
target_include_directories(Common INTERFACE ${CMAKE_SOURCE_DIR})
target_link_libraries(Common INTERFACE
    Qt6::Core Qt6::Gui Qt6::Network Qt6::DBus Qt6::Qml Qt6::Quick Qt6::QuickControls2 Qt6::Widgets
    Qt6::Svg CURL::libcurl OpenSSL::SSL OpenSSL::Crypto SQLite::SQLite3 ICU::i18n ICU::uc
    PkgConfig::SECRET PkgConfig::QRENCODE PkgConfig::SYSTEMD PkgConfig::XCB)
target_compile_definitions(Common INTERFACE QT_NO_KEYWORDS QT_NO_CAST_FROM_BYTEARRAY QT_NO_FOREACH
    QT_WARN_DEPRECATED_UP_TO=0x060400 # what later ones deprecate has no replacement in Qt 6.4
    GTEST_HAS_PTHREAD=1) # as GoogleTest has it, which is in that header
target_compile_options(Common INTERFACE -fPIC -Wall -Wextra -Wno-missing-field-initializers
    "SHELL:-Xclang -fno-pch-timestamp")
target_link_options(Common INTERFACE -fuse-ld=lld-19 -Wl,--as-needed)
if(CHECKED)
    set(sanitizers -fsanitize=address,undefined -fno-sanitize=vptr -fno-sanitize-recover=undefined)
    target_compile_options(Common INTERFACE -O0 -g1 -fno-omit-frame-pointer -Werror ${sanitizers})
    target_link_options(Common INTERFACE ${sanitizers})
endif()

add_library(Precompiled STATIC ${CMAKE_SOURCE_DIR}/cmake/Precompiled.cpp)
target_link_libraries(Precompiled PUBLIC Common)
target_precompile_headers(Precompiled PRIVATE ${CMAKE_SOURCE_DIR}/cmake/Precompiled.h)
set_target_properties(Precompiled PROPERTIES AUTOMOC OFF)

# Without this, a Q_OBJECT in a new file of an existing build goes unnoticed.
function(notice_new_objects target)
    file(REMOVE ${CMAKE_CURRENT_BINARY_DIR}/${target}_autogen/timestamp)
endfunction()

# module(NAME links…): a library of all sources in the folder and its subjects, tests and main.cpp excepted.
function(module name)
    file(GLOB_RECURSE sources CONFIGURE_DEPENDS *.cpp *.h)
    list(FILTER sources EXCLUDE REGEX "/tests/|/testing/|/main\\.cpp$")
    add_library(${name} STATIC ${sources})
    notice_new_objects(${name})
    target_link_libraries(${name} PUBLIC Common ${ARGN})
    target_precompile_headers(${name} REUSE_FROM Precompiled)
endfunction()

# program(NAME links…): main.cpp of the folder as a program.
function(program name)
    add_executable(${name} main.cpp)
    target_link_libraries(${name} PRIVATE ${ARGN})
    target_precompile_headers(${name} REUSE_FROM Precompiled)
endfunction()

# session_test(NAME PROGRAM arguments…): an entry of CTest in a desktop session of its own, so that a tray or a portal
# that one test plays is not seen by those that run beside it. The person's own desktop and language don't count, and
# GLib connects to no bus before the test does, as it would where gvfs is installed.
function(session_test name program)
    add_test(NAME ${name} COMMAND bash -c [[source "$0" && own_session "$@"]] ${CMAKE_SOURCE_DIR}/cmake/ground.sh
        $<TARGET_FILE:${program}> ${ARGN})
    set_tests_properties(${name} PROPERTIES TIMEOUT 600 ENVIRONMENT_MODIFICATION
        "LC_ALL=set:C.UTF-8;LANGUAGE=unset:;GIO_USE_VFS=set:local;WAYLAND_DISPLAY=unset:;SWAYSOCK=unset:;I3SOCK=unset:")
endfunction()

# module_tests(NAME links…): one test program of tests/*.cpp; each file is one entry of CTest. Only the build
# with the sanitizers has them.
function(module_tests name)
    if(NOT CHECKED)
        return()
    endif()
    file(GLOB sources CONFIGURE_DEPENDS tests/*.cpp tests/*.h)
    add_executable(${name}Tests ${sources})
    notice_new_objects(${name}Tests)
    target_link_libraries(${name}Tests PRIVATE ${name} TestMain ${ARGN})
    target_precompile_headers(${name}Tests REUSE_FROM Precompiled)
    file(GLOB files CONFIGURE_DEPENDS tests/*Test.cpp)
    foreach(file IN LISTS files)
        cmake_path(GET file STEM subject)
        session_test(${name}.${subject} ${name}Tests --file=${subject}.cpp)
    endforeach()
endfunction()

# qml_module(NAME imports…): all QML files below the folder, whatever subject they stand in, and the classes
# marked QML_ELEMENT, as one QML module of the library's name. The target all_qmllint checks the markup.
function(qml_module name)
    file(GLOB_RECURSE files CONFIGURE_DEPENDS *.qml)
    foreach(file IN LISTS files)
        cmake_path(GET file FILENAME alias)
        set_source_files_properties(${file} PROPERTIES QT_RESOURCE_ALIAS ${alias})
    endforeach()
    # Byte code only, which is what the tests run too; they make it as they go, and build faster for it.
    set_target_properties(${name} PROPERTIES QT_QMLCACHEGEN_ARGUMENTS --only-bytecode)
    if(CHECKED)
        set(uncompiled NO_CACHEGEN)
    endif()
    set(QT_QML_OUTPUT_DIRECTORY ${CMAKE_BINARY_DIR}/qml)
    qt_add_qml_module(${name} URI ${name} VERSION 1.0 RESOURCE_PREFIX /qml NO_PLUGIN ${uncompiled}
        DEPENDENCIES QtQuick ${ARGN} QML_FILES ${files})

    # The generated registration names headers without their folders, and nobody calls it by name.
    get_target_property(folders ${name} SOURCES)
    list(FILTER folders INCLUDE REGEX "\\.h$")
    list(TRANSFORM folders REPLACE "/[^/]*$" "")
    list(REMOVE_DUPLICATES folders)
    string(TOLOWER ${name}_qmltyperegistrations.cpp registration)
    set_source_files_properties(${CMAKE_CURRENT_BINARY_DIR}/${registration} PROPERTIES INCLUDE_DIRECTORIES "${folders}")
    target_link_options(${name} INTERFACE "LINKER:--undefined-glob=*qml_register_types_${name}*")
endfunction()

# brand_icon(NAME): the brand's icon, as ":/icon.svg".
function(brand_icon name)
    set(icon ${CMAKE_SOURCE_DIR}/brands/${BRAND}.svg)
    set_source_files_properties(${icon} PROPERTIES QT_RESOURCE_ALIAS icon.svg)
    qt_add_resources(${name} icon PREFIX / FILES ${icon})
endfunction()
