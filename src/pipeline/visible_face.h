// What every template maker asks of its record.
#pragma once

class kpi_CommonDCR;

// False for a picture without a face, and where neither eye lies in the picture or, without two
// eyes, no landmark: the templates of such faces are all alike. Fatal for a landmark that isn't
// finite, and where the eyes, or all of several landmarks, lie in one point.
bool kpi_hasVisibleFace(const kpi_CommonDCR& record);

// Takes back the record's approval, and its template, which may be that of an earlier face.
void kpi_leaveFaceOut(kpi_CommonDCR& record);
