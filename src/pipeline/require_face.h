// What every template maker asks of its record.
#pragma once

class kpi_CommonDCR;

// Fatal where the template would be the same for everybody: for a picture without pixels, for a
// landmark that isn't finite, and where the eyes, or all of several landmarks, lie in one point.
void kpi_requireFace(const kpi_CommonDCR& record);
