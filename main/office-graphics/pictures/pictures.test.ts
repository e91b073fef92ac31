import { expect, test } from 'vitest'
import { coverCrop, naturalSize, partPictureType, pictureSize, withoutOrientation } from '.'

const ascii = (text: string): number[] => Array.from(Buffer.from(text, 'latin1'))
const file = (...parts: (number | number[])[]): Uint8Array => new Uint8Array(parts.flat())

/** 300 by 200 pixels, held in the way of that number. */
function photograph(orientation: number): Uint8Array {
  const entry = [0x01, 0x12, 0, 3, 0, 0, 0, 1, 0, orientation, 0, 0]
  const exif = [...ascii('Exif'), 0, 0, ...ascii('MM'), 0, 42, 0, 0, 0, 8, 0, 1, ...entry, 0, 0, 0, 0]
  return file([0xff, 0xd8, 0xff, 0xe1, 0, exif.length + 2], exif, [0xff, 0xc0, 0, 11, 8, 0, 200, 1, 44, 1, 1, 0x11, 0, 0xff, 0xd9])
}

test('the size of a picture stands in the head of its file', () => {
  const riff = (kind: string, ...data: number[]) => file(ascii('RIFF'), [0, 0, 0, 0], ascii(`WEBP${kind}`), [0, 0, 0, 0], data)
  for (const [bytes, size] of [
    [file([0x89], ascii('PNG\r\n\x1A\n'), [0, 0, 0, 13], ascii('IHDR'), [0, 0, 1, 44, 0, 0, 0, 200]), [300, 200]],
    [file(ascii('GIF89a'), [44, 1, 200, 0]), [300, 200]],
    [file(ascii('BM'), Array<number>(16).fill(0), [44, 1, 0, 0, 0x38, 0xff, 0xff, 0xff]), [300, 200]],
    [photograph(1), [300, 200]],
    [riff('VP8X', 0, 0, 0, 0, 43, 1, 0, 199, 0, 0), [300, 200]],
    [riff('VP8L', 0x2f, 0x2b, 0xc1, 0x31, 0), [300, 200]],
    [riff('VP8 ', 0, 0, 0, 0x9d, 1, 0x2a, 44, 1, 200, 0), [300, 200]],
    [photograph(1).subarray(0, 30), undefined],
    [file(ascii('<svg/>')), undefined],
  ] as const) {
    expect(pictureSize(bytes)).toEqual(size && { width: size[0], height: size[1] })
  }
})

test('a picture is as large as its resolution says', () => {
  const frame = [0xff, 0xc0, 0, 11, 8, 0, 200, 1, 44, 1, 1, 0x11, 0, 0xff, 0xd9]
  const jpeg = (unit: number, density: number) =>
    file([0xff, 0xd8, 0xff, 0xe0, 0, 16], ascii('JFIF\0'), [1, 1, unit, 0, density, 0, density, 0, 0], frame)
  const png = (...density: number[]) =>
    file([0x89], ascii('PNG\r\n\x1A\n'), [0, 0, 0, 13], ascii('IHDR'), [0, 0, 1, 44, 0, 0, 0, 200, 8, 2, 0, 0, 0, 0, 0, 0, 0], density)
  const perMetre = [0, 0, 0x1d, 0x87]
  for (const [picture, width] of [
    [jpeg(1, 192), 150],
    [jpeg(2, 38), 298],
    [jpeg(0, 1), 300],
    [png(0, 0, 0, 9, ...ascii('pHYs'), ...perMetre, ...perMetre, 1, 0, 0, 0, 0), 150],
    [png(0, 0, 0, 9, ...ascii('IDAT'), 0, 0, 0, 0, 0, 0, 0, 0, 0), 300],
  ] as const) {
    expect(Math.round(naturalSize(picture)!.width)).toBe(width)
  }
})

test('a picture covers its frame', () => {
  // It is 300 pixels wide, and 200 high.
  for (const [width, height, crop] of [
    [75, 100, { l: 0.25, t: 0, r: 0.25, b: 0 }],
    [300, 100, { l: 0, t: 0.25, r: 0, b: 0.25 }],
    [301, 200, undefined],
    [300, 0, undefined],
  ] as const)
    expect(coverCrop(photograph(1), width, height)).toEqual(crop)
  expect(coverCrop(file(ascii('<svg/>')), 300, 100)).toBeUndefined()
})

test('a photograph is shown as its pixels are stored, and its file stays', () => {
  // An archive hands out its stored entries as windows onto the file.
  const opened = Buffer.concat([Buffer.from('the file around it'), photograph(6)])
  const before = Buffer.from(opened)
  expect(withoutOrientation(opened.subarray(18))).toEqual(photograph(1))
  expect(opened).toEqual(before)
  const turned = photograph(6)
  expect(withoutOrientation(turned)).toEqual(photograph(1))
  expect(turned).toEqual(photograph(6))
  for (const bytes of [photograph(1), turned.subarray(0, 20), file(ascii('GIF89a'))]) expect(withoutOrientation(bytes)).toBe(bytes)
})

test('a picture is what its bytes say, whatever its name', () => {
  const emf = file([1, 0, 0, 0], Array<number>(36).fill(0), ascii(' EMF'))
  for (const [path, bytes, type] of [
    ['a.svg', file([0, 0, 0]), 'image/svg+xml'],
    ['a.png', file(ascii('BM')), 'image/bmp'],
    ['a.png', file(ascii('II\x2a\0')), 'image/tiff'],
    ['a.png', file(ascii('MM\0\x2a')), 'image/tiff'],
    ['image.bin', emf, 'image/x-emf'],
    ['image.bin', undefined, undefined],
  ] as const)
    expect(partPictureType(path, bytes), path).toBe(type)
})
