#!/bin/bash
# Makes the image files of this folder with ImageMagick, and beside them the pixels that it reads
# from them: NAME.rgba, 8 bits, not premultiplied. Files that hold the same picture share one.
set -e
cd "$(dirname "$0")"
rm -f ./*.png ./*.jpg ./*.bmp ./*.gif ./*.ico ./*.tif ./*.rgba

work=$(mktemp -d)
trap 'rm -r "$work"' EXIT
photo=$work/photo.png; colors=$work/colors.png; mono=$work/mono.png; clear=$work/clear.png
convert rose: -resize '19x13!' -strip -define png:exclude-chunk=time,date "$photo"
convert "$photo" +dither -colors 12 -strip "$colors"
convert "$photo" -colorspace gray -threshold 45% -strip "$mono"
convert "$photo" \( +clone -colorspace gray -negate \) -alpha off -compose CopyOpacity -composite "$clear"

convert "$mono" mono.png
convert "$mono" BMP3:mono.bmp
convert "$mono" -compress Group4 mono.tif

convert "$colors" -interlace PNG PNG8:colors.png
convert "$colors" -interlace GIF colors.gif
convert "$colors" -compress none BMP3:colors4.bmp
convert "$colors" -compress RLE BMP3:colors8rle.bmp
convert "$colors" BMP2:colors-os2.bmp
convert "$colors" -type TrueColor BMP3:colors24.bmp
convert "$colors" -type TrueColor -define tiff:tile-geometry=16x16 -compress none colors-tiled.tif
convert "$colors" -type TrueColor -compress LZW -define tiff:rows-per-strip=4 colors-strips.tif
convert "$colors" colors.ico

convert "$clear" -interlace PNG clear.png
convert "$clear" clear32.bmp
convert "$clear" clear.ico
convert "$clear" clear.tif

convert "$photo" -type TrueColor -define bmp:subtype=RGB565 rgb565.bmp
convert rose: -resize '19x13!' -depth 16 -interlace PNG PNG48:deep.png
# More rows than are read at once.
convert "$photo" -resize '5x150!' -type TrueColor BMP3:tall.bmp
convert "$photo" -resize '5x150!' -type TrueColor -compress LZW -define tiff:rows-per-strip=150 tall.tif
convert "$photo" photo.jpg
convert "$photo" -interlace JPEG photo-progressive.jpg
convert "$photo" -colorspace CMYK photo-cmyk.jpg
convert "$photo" -colorspace gray photo-gray.jpg

for file in mono.png colors.png clear.png rgb565.bmp deep.png *.jpg; do
  convert "$file" -colorspace sRGB -depth 8 "RGBA:${file%.*}.rgba"
done
