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
  kbs_Version version(newest);
  if (isText()) {
    label(owner_.name);
    label(" version = ");
  }
  value(version);
  kbs_Version(newest).check(version);
  lineEnd();
  return version.value;
}

void kbs_FieldIo::label(const char* text) {
  if (!isText()) return;
  if (out_) return out_->writeText(text);
  std::string_view keyword = text;
  while (!keyword.empty() && keyword.front() == ' ') keyword.remove_prefix(1);
  while (!keyword.empty() && (keyword.back() == ' ' || keyword.back() == '\t'))
    keyword.remove_suffix(1);
  in_->expectKeyword(keyword);
}

void kbs_FieldIo::exactLabel(const char* text) {
  if (!isText()) return;
  out_ ? out_->writeText(text) : in_->expectKeyword(text);
}

void kbs_FieldIo::text(const char* written) {
  if (out_ && isText()) out_->writeText(written);
}
