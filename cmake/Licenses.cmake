# licenses(TARGET LIST): compiles in the licences of the packages that the file LIST names, each with its title on a
# line, and the common licences to which these only point. They stand under ":/licenses/libraries/TITLE" and
# ":/licenses/common/NAME".
function(licenses target list)
    set_property(DIRECTORY APPEND PROPERTY CMAKE_CONFIGURE_DEPENDS ${list})
    set(folder ${CMAKE_CURRENT_BINARY_DIR}/licenses)
    file(STRINGS ${list} lines)
    foreach(line IN LISTS lines)
        string(REGEX MATCH "^([^ ]+) (.+)$" _ ${line})
        set(copy "${folder}/libraries/${CMAKE_MATCH_2}")
        configure_file(/usr/share/doc/${CMAKE_MATCH_1}/copyright ${copy} COPYONLY)
        list(APPEND files ${copy})

        file(READ ${copy} text)
        string(REGEX MATCHALL "/usr/share/common-licenses/[-A-Za-z0-9.]*[A-Za-z0-9]" pointers "${text}")
        list(APPEND common ${pointers})
    endforeach()

    foreach(pointer IN LISTS common)
        # "GPL" is a link to the newest.
        file(REAL_PATH ${pointer} source)
        cmake_path(GET source FILENAME name)
        if(EXISTS ${source})
            configure_file(${source} ${folder}/common/${name} COPYONLY)
            list(APPEND files ${folder}/common/${name})
        endif()
    endforeach()
    list(REMOVE_DUPLICATES files)
    qt_add_resources(${target} licenses PREFIX /licenses BASE ${folder} FILES ${files})
endfunction()
