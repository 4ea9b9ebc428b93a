/*
 * Checks region corners and decides which search commands a model accepts; the execute template
 * relies on that decision before it reads an argument.
 */
#include "detector/pose_commands.h"

#include "kernel/basic/field_io.h"
#include "pipeline/command_argument.h"

kts_IntRect qde_regionArgument(const void* argument) {
  const auto [x1, y1, x2, y2] = kpi_commandArguments<int32_t, 4>(argument);
  krt_require(x1 <= x2 && y1 <= y2);
  return {x1, y1, x2, y2};
}

// The last branch of execute sends whatever is left to setRange, so a command added here needs its
// own branch there.
bool qde_PoseCommands::accepts(const krt_String& command) const {
  return command == "set range" || command == "set scale range" ||
         (allowRollChange && (command == "set roll" || command == "set roll range")) ||
         (allowPanChange && command == "set pan range") ||
         (allowTiltChange && command == "set tilt range") ||
         (allowSensitivityChange && command == "set sensitivity");
}

void qde_PoseCommands::fields(kbs_FieldIo& io) {
  io("allow roll change =        ", allowRollChange);
  io("allow pan change =         ", allowPanChange);
  io("allow tilt change =        ", allowTiltChange);
  io("allow sensitivity change = ", allowSensitivityChange);
}
