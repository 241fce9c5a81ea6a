# `cmake --install`: the programs, and the files by which a desktop finds them. Only below /usr is the start at
# login found too, so that is the prefix unless another is given; DESTDIR stages it.
if(CMAKE_INSTALL_PREFIX_INITIALIZED_TO_DEFAULT)
    set(CMAKE_INSTALL_PREFIX /usr CACHE PATH "Where the programs are installed" FORCE)
endif()

file(READ ${CMAKE_SOURCE_DIR}/brands/${BRAND}.json brand)
string(JSON identifier GET "${brand}" Identifier)
# The defaults are those of BrandConfig.
set(URLScheme tavione)
set(URLSchemeApp tavi-vpn)
foreach(setting URLScheme URLSchemeApp)
    string(JSON value ERROR_VARIABLE missing GET "${brand}" Settings ${setting})
    if(NOT missing)
        set(${setting} ${value})
    endif()
endforeach()

install(TARGETS Application Widget DESTINATION bin)
# The service looks for its question and its extensions beside itself.
install(TARGETS VPNServiceProgram VPNPermission Extension DESTINATION libexec/${BRAND})
install(TARGETS BlockerExtension DESTINATION libexec/${BRAND})
install(FILES TAVIONE/shell/TAVIONE.svg DESTINATION share/icons/hicolor/scalable/apps RENAME ${identifier}.svg)

# These name whole paths, and the prefix is known only while installing.
string(CONFIGURE [[
    set(identifier "@identifier@")
    set(schemes "x-scheme-handler/@URLScheme@;x-scheme-handler/@URLSchemeApp@;")
    set(service "${CMAKE_INSTALL_PREFIX}/libexec/@BRAND@/VPNService")
    string(REGEX REPLACE "^/usr/etc$" /etc etc "${CMAKE_INSTALL_PREFIX}/etc")
    include("@CMAKE_SOURCE_DIR@/cmake/desktop/Translate.cmake")
    function(fill template folder name)
        configure_file("@CMAKE_SOURCE_DIR@/cmake/desktop/${template}" "@CMAKE_BINARY_DIR@/desktop/${name}")
        translate("@CMAKE_BINARY_DIR@/desktop/${name}")
        file(INSTALL "@CMAKE_BINARY_DIR@/desktop/${name}" DESTINATION "${folder}")
        set(CMAKE_INSTALL_MANIFEST_FILES "${CMAKE_INSTALL_MANIFEST_FILES}" PARENT_SCOPE)
    endfunction()
    file(READ "@CMAKE_SOURCE_DIR@/cmake/desktop/actions.desktop" actions)
    string(CONFIGURE "${actions}" actions)
    fill(widget.desktop "${CMAKE_INSTALL_PREFIX}/share/applications" ${identifier}.widget.desktop)
    fill(launcher.desktop "${CMAKE_INSTALL_PREFIX}/share/applications" ${identifier}.desktop)
    fill(bus.service "${CMAKE_INSTALL_PREFIX}/share/dbus-1/services" ${identifier}.Service.service)
    fill(login.desktop "${etc}/xdg/autostart" ${identifier}.Service.desktop)
    if("$ENV{DESTDIR}" STREQUAL "")
        execute_process(COMMAND update-desktop-database -q "${CMAKE_INSTALL_PREFIX}/share/applications")
    endif()
]] script @ONLY)
install(CODE "${script}")
