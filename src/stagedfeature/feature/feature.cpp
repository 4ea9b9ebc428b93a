/*
 * Makes equality of features a matter of kind: a feature equals any object of its own family,
 * whatever its stages.
 */
#include "stagedfeature/feature/feature.h"

#include "kernel/runtime/object_class.h"

KBS_ABSTRACT_CLASS(qcf_Feature, qsf_FeatureInterface<qcf_ColourFamily>);
KBS_ABSTRACT_CLASS(qlf_Feature, qsf_FeatureInterface<qlf_GreyFamily>);

bool qcf_Feature::operator==(const kbs_Object& other) const { return other.isKindOf(descriptor()); }

bool qlf_Feature::operator==(const kbs_Object& other) const { return other.isKindOf(descriptor()); }
