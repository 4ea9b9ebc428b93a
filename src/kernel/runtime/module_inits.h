// The functions that bring up each module, all in one place: a module initialises the modules of
// its base classes first, wherever their folders lie.
//
// For each module:
// - the factory makes a new object of a class, with count 1; an id that it cannot make is fatal;
// - the registration hands the class table to the registry, once;
// - the init runs the inits that the module depends on, then the registration, once.
#pragma once

#include <cstdint>

class kbs_Object;

// Start of the kernel: streams, Basic module, phase tables. Every init below reaches it first.
void kbs_initKernel();
// Its steps besides the registration.
void ksm_init();
void kbs_initPhaseTables();

// Basic
kbs_Object* kbs_createBasicObject(uint32_t classId);
void kbs_init();

// Perception base
kbs_Object* qbs_createObject(uint32_t classId);
void qbs_registerModule();
void qbs_init();

// Tensor
kbs_Object* kts_createObject(uint32_t classId);
void kts_registerClasses();
void kts_initModule();

// Graphics
kbs_Object* kgr_createObject(uint32_t classId);
void kgr_registerModule();
void kgr_initModule();

// Images
kbs_Object* kim_createObject(uint32_t classId);
void kim_registerModule();
void kim_initModule();

// Geometry
kbs_Object* kge_createObject(uint32_t classId);
void kge_registerModule();
void kge_initModule();

// Graphs
kbs_Object* kgp_createObject(uint32_t classId);
void kgp_registerModule();
void kgp_initModule();

// Cue framework
kbs_Object* kvc_createObject(uint32_t classId);
void kvc_registerModule();
void kvc_initModule();

// Neural nets
kbs_Object* knn_createObject(uint32_t classId);
void knn_registerModule();
void knn_initModule();

// Gabor jets
kbs_Object* kgc_createObject(uint32_t classId);
void kgc_registerModule();
void kgc_initModule();

// Rectangle features
kbs_Object* krf_createObject(uint32_t classId);
void krf_registerModule();
void krf_initModule();

// Processing modules
kbs_Object* kpi_createObject(uint32_t classId);
void kpi_registerClasses();
void kpi_init();

// Statistics
kbs_Object* kst_createObject(uint32_t classId);
void kst_registerModule();
void kst_initModule();

// Feature maps
kbs_Object* qfs_createObject(uint32_t classId);
void qfs_registerModule();
void qfs_initModule();

// Detectors
kbs_Object* qde_createObject(uint32_t classId);
void qde_registerModule();
void qde_initModule();

// Bit features
kbs_Object* qbf_createObject(uint32_t classId);
void qbf_registerModule();
void qbf_initModule();

// Patch features
kbs_Object* qpf_createObject(uint32_t classId);
void qpf_registerModule();
void qpf_initModule();

// Face recognition
kbs_Object* qfr_createObject(uint32_t classId);
void qfr_registerModule();
void qfr_initModule();

// High-resolution templates
kbs_Object* qfh_createObject(uint32_t classId);
void qfh_registerModule();
void qfh_initModule();

// Pre-templates
kbs_Object* qpt_createObject(uint32_t classId);
void qpt_registerModule();
void qpt_initModule();

// Operators
kbs_Object* qop_createObject(uint32_t classId);
void qop_registerModule();
void qop_initModule();

// Quantised templates
kbs_Object* qqc_createObject(uint32_t classId);
void qqc_registerModule();
void qqc_initModule();

// Gender
kbs_Object* qgc_createObject(uint32_t classId);
void qgc_registerModule();
void qgc_initModule();

// Classifiers
kbs_Object* qcl_createObject(uint32_t classId);
void qcl_registerModule();
void qcl_initModule();

// Grey staged features
kbs_Object* qlf_createObject(uint32_t classId);
void qlf_registerModule();
void qlf_initModule();

// Exhaustive search
kbs_Object* qcs_createObject(uint32_t classId);
void qcs_registerModule();
void qcs_initModule();

// Colour staged features
kbs_Object* qcf_createObject(uint32_t classId);
void qcf_registerModule();
void qcf_initModule();

// Model-based feature vectors
kbs_Object* qfv_createObject(uint32_t classId);
void qfv_registerModule();
void qfv_initModule();

// Tracking
kbs_Object* qtr_factory(uint32_t classId);
void qtr_registerModule();
void qtr_initModule();
