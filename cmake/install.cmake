# Installs the library, its header, the models and the package that find_package(IdrelFace) reads.
include(GNUInstallDirs)
include(CMakePackageConfigHelpers)

set(package_dir ${CMAKE_INSTALL_LIBDIR}/cmake/IdrelFace)
install(TARGETS IdrelFace EXPORT IdrelFaceTargets)
install(DIRECTORY ${PROJECT_SOURCE_DIR}/include/idrel DESTINATION ${CMAKE_INSTALL_INCLUDEDIR})
install(DIRECTORY ${PROJECT_SOURCE_DIR}/models DESTINATION ${CMAKE_INSTALL_DATADIR}/IdrelFace)
# The target file is the whole package: the library has no dependencies to find.
install(EXPORT IdrelFaceTargets NAMESPACE IdrelFace:: DESTINATION ${package_dir}
        FILE IdrelFaceConfig.cmake)
write_basic_package_version_file(${PROJECT_BINARY_DIR}/IdrelFaceConfigVersion.cmake
                                 COMPATIBILITY SameMajorVersion)
install(FILES ${PROJECT_BINARY_DIR}/IdrelFaceConfigVersion.cmake DESTINATION ${package_dir})
