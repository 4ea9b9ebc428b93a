// The commands with which an application narrows the search of a detector or a tracker.
#pragma once

#include <algorithm>

#include "kernel/basic/string.h"
#include "pipeline/command_argument.h"
#include "tensor/rect.h"

// The argument of "set region": x1, y1, x2, y2. Fatal when the corners are not in this order.
kts_IntRect qde_regionArgument(const void* argument);

// "set range" and "set scale range" are always accepted, the others when the model allows them.
struct qde_PoseCommands {
  bool allowRollChange = false;         // "set roll", "set roll range"
  bool allowPanChange = false;          // "set pan range"
  bool allowTiltChange = false;         // "set tilt range"
  bool allowSensitivityChange = false;  // "set sensitivity"

  bool accepts(const krt_String& command) const;

  // The target is a qde_Detector or a qde_Tracker. Fatal for a command that isn't accepted.
  template <class Target>
  void execute(Target& target, const krt_String& command, const void* argument) const {
    krt_require(accepts(command));
    if (command == "set sensitivity") {
      target.setSensitivity(kpi_commandArgument<float>(argument));
    } else if (command == "set roll") {
      const float roll = kpi_commandArgument<float>(argument);
      target.setRollRange(-roll, roll + std::max(-roll, roll));
    } else {
      const auto [low, given] = kpi_commandArguments<float, 2>(argument);
      const float high = std::max(low, given);
      if (command == "set roll range")
        target.setRollRange(low, high - low);
      else if (command == "set pan range")
        target.setPanRange(low, high - low);
      else if (command == "set tilt range")
        target.setTiltRange(low, high - low);
      else
        target.setRange(low, high);
    }
  }

  void fields(kbs_FieldIo& io);
};
