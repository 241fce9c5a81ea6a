# `cmake --install`: the programs, and the files by which a desktop finds them. Only below /usr is the start at
# login found too, so that is the prefix unless another is given; DESTDIR stages it.
if(CMAKE_INSTALL_PREFIX_INITIALIZED_TO_DEFAULT)
    set(CMAKE_INSTALL_PREFIX /usr CACHE PATH "Where the programs are installed" FORCE)
endif()

file(READ ${CMAKE_SOURCE_DIR}/brands/${BRAND}.json brand)
string(JSON identifier GET "${brand}" Identifier)
string(JSON name ERROR_VARIABLE missing GET "${brand}" Name)
if(missing)
    set(name TAVIONE)
endif()
# The defaults are those of BrandConfig.
set(URLScheme tavione)
set(URLSchemeApp tavi-vpn)
foreach(setting URLScheme URLSchemeApp)
    string(JSON value ERROR_VARIABLE missing GET "${brand}" Settings ${setting})
    if(NOT missing)
        set(${setting} ${value})
    endif()
endforeach()

# Under an administrator's umask of 077, only root could enter the folders that are made, and read what the desktop's
# tools write. Files get their modes all the same.
string(CONFIGURE [=[
    set(for_all sh -c [[umask 022 && exec "$@"]] -)
    set(root "$ENV{DESTDIR}${CMAKE_INSTALL_PREFIX}")
    string(REGEX REPLACE "^/usr/etc$" /etc etc "${CMAKE_INSTALL_PREFIX}/etc")
    set(folders bin libexec libexec/@BRAND@ share share/applications share/dbus-1 share/dbus-1/services share/icons
        share/icons/hicolor share/icons/hicolor/scalable share/icons/hicolor/scalable/apps)
    list(TRANSFORM folders PREPEND "${root}/")
    list(APPEND folders "$ENV{DESTDIR}${etc}/xdg" "$ENV{DESTDIR}${etc}/xdg/autostart")
    execute_process(COMMAND ${for_all} mkdir -p ${folders})
    # They may have been made so by an earlier version. In a home, the person keeps others out of them.
    if(NOT root MATCHES "^/(home|root)/")
        execute_process(COMMAND chmod a+rx ${folders})
    endif()
]=] script @ONLY)
install(CODE "${script}")

# Brands share no file, so that a computer can have several. The programs look for each other beside themselves.
install(TARGETS Application Widget VPNServiceProgram VPNPermission Extension BlockerExtension
    DESTINATION libexec/${BRAND})
install(FILES brands/${BRAND}.svg DESTINATION share/icons/hicolor/scalable/apps RENAME ${identifier}.svg)

# These name whole paths, and the prefix is known only while installing.
string(CONFIGURE [[
    set(identifier "@identifier@")
    set(name "@name@")
    set(schemes "x-scheme-handler/@URLScheme@;x-scheme-handler/@URLSchemeApp@;")
    set(programs "${CMAKE_INSTALL_PREFIX}/libexec/@BRAND@")
    include("@CMAKE_SOURCE_DIR@/cmake/desktop/Translate.cmake")
    function(fill template folder file)
        configure_file("@CMAKE_SOURCE_DIR@/cmake/desktop/${template}" "@CMAKE_BINARY_DIR@/desktop/${file}")
        translate("@CMAKE_BINARY_DIR@/desktop/${file}" "${name}")
        file(INSTALL "@CMAKE_BINARY_DIR@/desktop/${file}" DESTINATION "${folder}")
        set(CMAKE_INSTALL_MANIFEST_FILES "${CMAKE_INSTALL_MANIFEST_FILES}" PARENT_SCOPE)
    endfunction()
    file(READ "@CMAKE_SOURCE_DIR@/cmake/desktop/actions.desktop" actions)
    string(CONFIGURE "${actions}" actions)
    fill(widget.desktop "${CMAKE_INSTALL_PREFIX}/share/applications" ${identifier}.widget.desktop)
    fill(launcher.desktop "${CMAKE_INSTALL_PREFIX}/share/applications" ${identifier}.desktop)
    fill(bus.service "${CMAKE_INSTALL_PREFIX}/share/dbus-1/services" ${identifier}.Service.service)
    fill(login.desktop "${etc}/xdg/autostart" ${identifier}.Service.desktop)
    # What a person types.
    set(commands "@BRAND@" "@BRAND@-widget")
    set(files TAVIONE StatusWidget)
    foreach(command file IN ZIP_LISTS commands files)
        set(link "${CMAKE_INSTALL_PREFIX}/bin/${command}")
        file(CREATE_LINK "../libexec/@BRAND@/${file}" "$ENV{DESTDIR}${link}" SYMBOLIC)
        list(APPEND CMAKE_INSTALL_MANIFEST_FILES "${link}")
    endforeach()
    if("$ENV{DESTDIR}" STREQUAL "")
        execute_process(COMMAND ${for_all} update-desktop-database -q "${CMAKE_INSTALL_PREFIX}/share/applications"
            ERROR_QUIET) # not every system has it
        # A desktop that finds the folder newer than its icon cache reads the folder itself.
        file(TOUCH "${CMAKE_INSTALL_PREFIX}/share/icons/hicolor")
    endif()
]] script @ONLY)
install(CODE "${script}")
