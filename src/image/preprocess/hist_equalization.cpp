#include "image/preprocess/hist_equalization.h"

#include <cmath>

#include "image/byte_image.h"
#include "image/preprocess/level_table.h"
#include "kernel/runtime/object_class.h"
#include "tensor/polygon.h"

// Only ever a member of its users, so it cannot be created by its id.
KBS_ABSTRACT_CLASS(kim_HistEqualization, kbs_Object);

namespace {

// Counts grey levels. With one counter per level, each increment in a run of equal pixels would
// wait for the one before, so four sets of counters take turns. The stores then limit the speed, so
// large pictures count pairs of pixels, which takes half as many, in two sets of counters.
class Histogram {
 public:
  explicit Histogram(int64_t pixels) {
    if (pixels >= 1 << 19) pairs_.setSize(2 << 16);
  }

  void add(const uint8_t* pixels, int64_t count) {
    int64_t i = 0;
    if (pairs_.size() > 0) {
      uint32_t* pairs = pairs_.data();
      for (; i + 8 <= count; i += 8)
        for (int k = 0; k < 4; ++k) {
          uint16_t pair;
          std::memcpy(&pair, pixels + i + 2 * k, 2);
          ++pairs[2 * pair + k % 2];
        }
    } else {
      for (; i + 4 <= count; i += 4)
        for (int k = 0; k < 4; ++k) ++levels_[k][pixels[i + k]];
    }
    for (; i < count; ++i) ++levels_[0][pixels[i]];
  }

  // The lookup table of the equalisation: the cumulative histogram, scaled to 255.
  void makeTable(uint8_t (&table)[256]) {
    for (int32_t other = 0; other < pairs_.size() / 512; ++other) {
      const uint32_t* pairs = pairs_.data() + 512 * other;
      uint32_t sum = 0;
      for (int i = 0; i < 256; ++i) {
        const uint32_t both = pairs[2 * i] + pairs[2 * i + 1];
        levels_[0][i] += both;
        sum += both;
      }
      levels_[1][other] += sum;
    }
    uint64_t counts[256];
    uint64_t total = 0;
    for (int i = 0; i < 256; ++i) {
      counts[i] = uint64_t(levels_[0][i]) + levels_[1][i] + levels_[2][i] + levels_[3][i];
      total += counts[i];
    }
    uint64_t sum = 0;
    for (int i = 0; i < 256; ++i) {
      sum += counts[i];
      table[i] = total == 0 ? 0 : uint8_t(255 * sum / total);
    }
  }

 private:
  uint32_t levels_[4][256] = {};
  krt_TmplArr<uint32_t> pairs_;
};

// Equalises the source's grey form into the target. `select` adds the pixels of the region to the
// histogram, and `selected` estimates their number.
template <class Select>
void equalizeBy(const kim_Image& source, kim_Image& target, int64_t selected,
                const Select& select) {
  kim_PixelImage<uint8_t>& out = kim_pixels<uint8_t>(target);
  kim_ByteImage converted;
  if (source.type() != kim_BYTE_IMAGE) converted.assign(source);
  const kim_PixelImage<uint8_t>& grey =
      source.type() == kim_BYTE_IMAGE ? kim_pixels<uint8_t>(source) : converted;
  Histogram histogram(selected);
  select(grey, histogram);
  uint8_t table[256];
  histogram.makeTable(table);
  if (&source != &target) out.setSize(grey.width(), grey.height());
  kim_lookUpLevels(table, grey.data(), out.data(), grey.size());
}

// The last column and row never count here; scores were trained with that.
kts_IntRect insideOf(const kim_Image& image, const kts_IntRect& rect) {
  return kts_IntRect().intersect(rect, {0, 0, image.width() - 1, image.height() - 1});
}

int64_t areaOf(const kts_IntRect& rect) { return int64_t(rect.width()) * rect.height(); }

}  // namespace

void kim_HistEqualization::equalize(const kim_Image& source, kim_Image& target) const {
  equalizeBy(source, target, source.size(), [](const auto& grey, Histogram& histogram) {
    histogram.add(grey.data(), grey.size());
  });
}

void kim_HistEqualization::equalizeRect(const kim_Image& source, const kts_IntRect& rect,
                                        kim_Image& target) const {
  if (rect.isEmpty()) {
    target.assign(source);
    return;
  }
  const kts_IntRect section = insideOf(source, rect);
  equalizeBy(source, target, areaOf(section), [&](const auto& grey, Histogram& histogram) {
    if (section.isEmpty()) return;
    for (int32_t y = section.vecMin.y; y < section.vecMax.y; ++y)
      histogram.add(grey.row(y) + section.vecMin.x, section.width());
  });
}

void kim_HistEqualization::equalizePolygon(const kim_Image& source, const kts_FloatPolygon& polygon,
                                           kim_Image& target) const {
  if (polygon.area() == 0) {
    target.assign(source);
    return;
  }
  const kts_IntRect section = insideOf(source, kts_IntRect(polygon.boundingRect()));
  equalizeBy(source, target, areaOf(section), [&](const auto& grey, Histogram& histogram) {
    if (section.isEmpty()) return;
    krt_TmplArr<float> crossings;
    for (int32_t y = section.vecMin.y; y < section.vecMax.y; ++y) {
      polygon.crossings(float(y), crossings);
      std::sort(crossings.begin(), crossings.end());
      const auto behind = [&](float x) {
        return int32_t(std::clamp(std::floor(double(x)) + 1, double(section.vecMin.x),
                                  double(section.vecMax.x)));
      };
      for (int32_t i = 0; i + 1 < crossings.size(); i += 2) {
        const int32_t begin = behind(crossings[i]);
        histogram.add(grey.row(y) + begin, behind(crossings[i + 1]) - begin);
      }
    }
  });
}

void kim_HistEqualization::fields(kbs_FieldIo& io) { io.inlineVersion(100); }
