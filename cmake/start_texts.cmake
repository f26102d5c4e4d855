# Builds the texts of the start into the program: it must show them even if package or scripts cannot be read.
file(GLOB start_files CONFIGURE_DEPENDS content/scripts/texts/start_*.lua)
set_property(DIRECTORY APPEND PROPERTY CMAKE_CONFIGURE_DEPENDS ${start_files})
set(start_texts "")
foreach(start_file ${start_files})
  file(READ ${start_file} text)
  string(APPEND start_texts "${text}")
endforeach()
file(CONFIGURE OUTPUT generated/client/app/start_texts.inc @ONLY
  CONTENT "constexpr const char* kStartTexts = R\"lua(@start_texts@)lua\";\n")
