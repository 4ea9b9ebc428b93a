# The library shows applications these names and no others.
set(wanted
  AndroidThrowExit
  idrel_complete_condition
  idrel_complete_lock
  idrel_error_status
  qmx_BoundsError
  qmx_DCR
  qmx_Error
  qmx_GeneralModule
  qmx_Module
  qmx_Relator
  qmx_SearchEngine
  qmx_about
  qmx_setWarningHandler
  throw_handling_thread_and_syncronized)

execute_process(COMMAND ${NM} --dynamic --defined-only --demangle ${LIBRARY}
                OUTPUT_VARIABLE symbols COMMAND_ERROR_IS_FATAL ANY)
string(REGEX REPLACE "[;\n]+" ";" symbols "${symbols}")
set(found)
foreach(symbol ${symbols})
  # "000012a0 T qmx_DCR::approved() const" belongs to the class qmx_DCR.
  string(REGEX REPLACE "^[0-9a-f]+ . ((vtable|typeinfo|typeinfo name) for )?" "" name "${symbol}")
  string(REGEX REPLACE "(::|\\().*$" "" name "${name}")
  list(APPEND found "${name}")
endforeach()
list(REMOVE_DUPLICATES found)

set(missing ${wanted})
list(REMOVE_ITEM missing ${found})
list(REMOVE_ITEM found ${wanted})
if(missing OR found)
  message(FATAL_ERROR "exported names\n  missing: ${missing}\n  not expected: ${found}")
endif()
