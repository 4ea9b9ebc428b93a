// Makes every class of the library known to the class registry. Runs by itself when the library is
// loaded; later calls do nothing.
#pragma once

void qmx_setupModules();
