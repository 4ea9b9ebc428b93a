#include "kernel/basic/field_io.h"

#include "kernel/basic/version.h"

int32_t kbs_FieldIo::version(int32_t newest) {
  if (in_) return kbs_readVersion(*in_, owner_, newest);
  kbs_writeVersion(*out_, owner_, newest);
  return newest;
}

int32_t kbs_FieldIo::bareVersion(int32_t newest) {
  if (in_) return kbs_readVersion(*in_, owner_, newest, true);
  kbs_writeVersion(*out_, owner_, newest, true);
  return newest;
}

int32_t kbs_FieldIo::valueVersion(int32_t newest) {
  label(owner_.name);
  label(" version = ");
  const int32_t version = inlineVersion(newest);
  lineEnd();
  return version;
}

int32_t kbs_FieldIo::inlineVersion(int32_t newest) {
  kbs_Version version(newest);
  value(version);
  kbs_Version(newest).check(version);
  return version.value;
}

static std::string_view keywordOf(std::string_view label) {
  while (!label.empty() && label.front() == ' ') label.remove_prefix(1);
  while (!label.empty() && (label.back() == ' ' || label.back() == '\t')) label.remove_suffix(1);
  return label;
}

void kbs_FieldIo::label(const char* text) {
  if (!isText()) return;
  if (out_) return out_->writeText(text);
  in_->expectKeyword(keywordOf(text));
}

bool kbs_FieldIo::follows(const char* label) {
  return out_ || !isText() || in_->peekKeyword(keywordOf(label));
}

void kbs_FieldIo::exactLabel(const char* text) {
  if (!isText()) return;
  out_ ? out_->writeText(text) : in_->expectKeyword(text);
}

void kbs_FieldIo::text(const char* written) {
  if (out_ && isText()) out_->writeText(written);
}
