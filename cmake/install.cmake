# What a user of the library finds after "cmake --install": headers, find_package and pkg-config.
include(CMakePackageConfigHelpers)

install(TARGETS nimbro EXPORT nimbro LIBRARY DESTINATION ${CMAKE_INSTALL_LIBDIR})
install(DIRECTORY ${PROJECT_SOURCE_DIR}/include/ DESTINATION ${CMAKE_INSTALL_INCLUDEDIR})
set(package_dir ${CMAKE_INSTALL_LIBDIR}/cmake/nimbro)
install(EXPORT nimbro FILE nimbroConfig.cmake NAMESPACE nimbro:: DESTINATION ${package_dir})
write_basic_package_version_file(${PROJECT_BINARY_DIR}/nimbroConfigVersion.cmake COMPATIBILITY SameMajorVersion)
install(FILES ${PROJECT_BINARY_DIR}/nimbroConfigVersion.cmake DESTINATION ${package_dir})

file(RELATIVE_PATH to_prefix /${CMAKE_INSTALL_LIBDIR}/pkgconfig /) # Debian's libraries lie one folder deeper
configure_file(${CMAKE_CURRENT_LIST_DIR}/nimbro.pc.in ${PROJECT_BINARY_DIR}/nimbro.pc @ONLY)
install(FILES ${PROJECT_BINARY_DIR}/nimbro.pc DESTINATION ${CMAKE_INSTALL_LIBDIR}/pkgconfig)
