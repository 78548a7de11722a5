#!/usr/bin/env bash
# Cuts the fonts of the charts down to the characters that charts consist of, so that a chart appears with three small
# files instead of dozens. Run it again when a method brings new terms; a missing character falls back to the full font.
# Needs a Debian-like system with apt-get, and pip install fonttools brotli.
set -euo pipefail
cd "$(dirname "$0")/../.."
work=$(mktemp -d)
trap 'rm -rf "$work"' EXIT

# A term stands by itself in a text; what stands in sentences is prose and stays with the full font.
perl -CSD -Mutf8 -0777 -ne \
  'print for /(?<=[\x27\x60\s>:])([\x{4e00}-\x{9fff}〇]{1,6})(?=[\x27\x60\s<:])/g' \
  $(find src/charts src/calendar_core/core -name '*.ts*' ! -name '*.test.*' ! -path '*/data/*' ! -name '*_texts*') \
  > "$work/characters"
echo ' 0123456789:/-+·、，：（）()' >> "$work/characters"

(cd "$work" && apt-get download fonts-noto-cjk && dpkg -x fonts-noto-cjk*.deb .)
cut_down() {
  pyftsubset "$work/usr/share/fonts/opentype/noto/$1.ttc" --font-number=2 --text-file="$work/characters" \
    --layout-features=kern --no-hinting --flavor=woff2 --output-file="src/charts/common/fonts/$2.woff2"
}
cut_down NotoSansCJK-Regular sans_regular
cut_down NotoSansCJK-Bold sans_bold
cut_down NotoSerifCJK-Bold serif_bold
