/*
 * Draws metafiles that are put together here record by record, and looks at the points of the
 * picture that comes out. Small makers give a record as its number and fields; emfBytes and
 * wmfBytes turn lists of records into bytes, and plusComment wraps records of EMF+ for a list of
 * EMF. Tables about shapes go through seenIn, which reads the colours of named points, and those
 * about texts through sidesOf, which asks where anything is painted. The tests after them take up
 * records that claim too much, and the memory that is held; the latter replace single members of
 * TOOLS to count or to measure. The order of records matters throughout, as each one changes the
 * state that the next ones draw with.
 */
import { setFlagsFromString } from 'node:v8'
import { runInNewContext } from 'node:vm'
import { gzipSync } from 'node:zlib'
import { createCanvas } from '@napi-rs/canvas'
import { expect, test } from 'vitest'
import { TOOLS, colourAt, emfBytes, float32, int16, int32, plusComment, wmfBytes, type EmfRecord } from '../../../test/fakes/pictures'
import { drawMetafile, type Canvas } from '.'

/**
 * At 100 by 100 pixels, the middle lies at 50, which sidesOf relies on, as it does on there being
 * 10,000 points.
 */
const SIZE = { width: 100, height: 100, scale: 1 }
/**
 * In the short form that colourAt answers with. An empty string in a table stands for a point
 * where nothing was painted, which is not the same as WHITE.
 */
const [RED, GREEN, BLUE, WHITE, BLACK] = ['f00', '0f0', '00f', 'fff', '000']

/** By the numbers of the records. */
const brush = (number: number, colour: number): EmfRecord[] => [
  [39, number, 0, colour, 0],
  [37, number],
]
const box = (left: number, top: number, right: number, bottom: number): EmfRecord => [43, left, top, right, bottom]
/**
 * Selected without being made first, unlike the brushes. Without it the boxes would get an outline
 * besides their filling.
 */
const NO_PEN: EmfRecord = [37, 0x80000008]
/**
 * Red is in the lowest byte here, so 0x0000ff is red and 0xff0000 is blue. Each of these is two
 * records, one that makes the brush and one that selects it, and has to be spread into a list.
 */
const [RED_BRUSH, GREEN_BRUSH, BLUE_BRUSH] = [brush(1, 0x0000ff), brush(2, 0x00ff00), brush(3, 0xff0000)]
const SAVE: EmfRecord = [33]
/**
 * Counted back from the present state: -1 is the one saved last.
 */
const RESTORE: EmfRecord = [34, -1]
/**
 * Six numbers in the order of matrix.ts. With (0, 1, -1, 0, 100, 0) a point (x, y) lands at (100 -
 * y, x), so a box of 50 by 100 at the corner comes to cover the upper half of the picture.
 */
const world = (...matrix: number[]): EmfRecord => [35, float32(...matrix)]

/**
 * Colours by point, with keys such as '25,75' for x and y in pixels.
 */
type Seen = Record<string, string>

/**
 * Reads just the points that are expected, so that both sides have the same keys and a failure
 * shows all wrong points at once.
 */
async function seenIn(bytes: Uint8Array, expected: Seen): Promise<Seen> {
  const canvas = await drawMetafile(bytes, TOOLS, SIZE)
  return Object.fromEntries(
    Object.keys(expected).map(point => [point, colourAt(canvas!, ...(point.split(',').map(Number) as [number, number]))]),
  )
}

/** Four pixels: red and green above blue and white. */
const DIB = Buffer.concat([
  int32(40, 2, 2),
  int16(1, 24),
  int32(0, 0, 0, 0, 0, 0),
  Buffer.from('ff0000ffffff0000' + '0000ff00ff000000', 'hex'),
])
/**
 * The part in `from` is counted from the lower left corner, as the rows of DIB begin at the
 * bottom: [0, 0, 2, 1] is the row of blue and white. Of the raster number the third byte counts,
 * so 0xcc0020 copies and 0x8800c6 mixes by 0x88.
 */
const stretched = (to: readonly [number, number, number, number], from = [0, 0, 2, 2], raster = 0xcc0020): EmfRecord => {
  // Number and length of the record take 8 bytes and these 18 fields 72, so the header of the
  // bitmap begins at 80 and its 16 bytes of pixels at 120, after the 40 of the header. A field
  // more or less would shift both. The size of the target stands at the end, apart from its
  // corner.
  const fields = [0, 0, 99, 99, to[0], to[1], ...from, 80, 40, 120, 16, 0, raster, to[2], to[3]]
  return [81, ...fields, DIB]
}
/**
 * Differs from DIB in the four bytes at 16, which name the packing. Size and pixels stay as they
 * were, so nothing but that field can be the reason to leave the bitmap out.
 */
const packedAsJpeg: EmfRecord = [
  ...stretched([0, 0, 100, 100]).slice(0, -1),
  Buffer.concat([DIB.subarray(0, 16), int32(4), DIB.subarray(20)]),
] as never
/** A brush of eight by eight pixels, without a table of colours. */
const twoColoured = (number: number, byte: string): EmfRecord => {
  // One bit for each pixel. A row of eight needs one byte but is filled up to four, which makes 32
  // bytes for eight rows.
  const header = Buffer.concat([int32(40, 8, 8), int16(1, 1), int32(0, 32, 0, 0, 0, 0)])
  // The header lies at 32, after 8 bytes of number and length and six fields, and the pixels at
  // 72. Bytes of 00 choose the colour of the text throughout, ff that of the background.
  return [93, number, 2, 32, 40, 72, 32, header, Buffer.from(byte.repeat(32), 'hex')]
}

// Points lie well inside or outside the shapes, away from soft edges. In the row of the viewport,
// 1000 units upwards become 100 pixels from a base at 100, so a box from 0 to 500 covers x from 0
// to 50 and y from 50 to 100. In the row of inversions, green over red gives 'ff0' where it is
// laid once, and red again in the upper left, where it is laid twice.
test.each<[string, EmfRecord[], Seen]>([
  [
    'an area covers what was there',
    [NO_PEN, ...RED_BRUSH, box(10, 10, 50, 50), ...BLUE_BRUSH, box(30, 30, 80, 80)],
    { '20,20': RED, '40,40': BLUE, '5,5': '' },
  ],
  [
    'figures of one path leave holes',
    [NO_PEN, ...RED_BRUSH, [59], box(10, 10, 90, 90), box(30, 30, 70, 70), [60], [62, 0, 0, 99, 99]],
    { '20,50': RED, '50,50': '' },
  ],
  [
    'a line goes on from the last point',
    [
      [27, 10, 50],
      [54, 50, 50],
      [54, 50, 90],
    ],
    { '30,50': BLACK, '50,70': BLACK, '70,50': '' },
  ],
  ['arcs run against the clock', [...RED_BRUSH, [47, 0, 0, 100, 100, 100, 50, 50, 0]], { '70,30': RED, '30,30': '', '70,70': '' }],
  [
    'a window is spread over its viewport',
    [NO_PEN, ...RED_BRUSH, [17, 8], [9, 1000, -1000], [11, 100, 100], [12, 0, 100], box(0, 0, 500, 500)],
    { '25,75': RED, '25,25': '', '75,75': '' },
  ],
  [
    'drawings are turned',
    [NO_PEN, ...RED_BRUSH, world(0, 1, -1, 0, 100, 0), box(0, 0, 50, 100)],
    { '20,20': RED, '80,20': RED, '50,80': '' },
  ],
  [
    'what is saved comes back, with its clip',
    [NO_PEN, ...RED_BRUSH, SAVE, [30, 0, 0, 50, 100], ...BLUE_BRUSH, box(0, 0, 100, 50), RESTORE, box(0, 50, 100, 100)],
    { '25,25': BLUE, '75,25': '', '75,75': RED },
  ],
  [
    'the region of a clip is given in units of the device',
    [
      NO_PEN,
      ...RED_BRUSH,
      world(0.5, 0, 0, 0.5, 0, 0),
      [75, 48, 5, int32(32, 1, 1, 16, 50, 0, 100, 100), int32(50, 0, 100, 100)],
      box(0, 0, 200, 200),
    ],
    { '25,50': '', '75,50': RED },
  ],
  [
    'a clip from a path ends with what replaces it',
    [NO_PEN, ...RED_BRUSH, [59], box(0, 0, 50, 100), [60], [67, 5], box(0, 0, 100, 50), [75, 0, 5], box(0, 50, 100, 100)],
    { '75,25': '', '75,75': RED },
  ],
  [
    'two inversions leave what was there',
    [NO_PEN, ...RED_BRUSH, box(0, 0, 100, 100), [20, 7], ...GREEN_BRUSH, box(0, 0, 50, 100), box(0, 0, 50, 50)],
    { '25,25': RED, '25,75': 'ff0', '75,75': RED },
  ],
  ['bitmaps stand upright', [stretched([0, 0, 100, 100])], { '5,5': RED, '95,5': GREEN, '5,95': BLUE, '95,95': WHITE }],
  ['a bitmap packed in a way that is not known leaves the ground', [packedAsJpeg], { '5,5': '', '95,95': '' }],
  ['a negative height turns a bitmap over', [stretched([0, 100, 100, -100])], { '5,5': BLUE, '95,95': GREEN }],
  ['part of a bitmap is counted from below', [stretched([0, 0, 100, 100], [0, 0, 2, 1])], { '5,50': BLUE, '95,50': WHITE }],
  [
    'a pattern of two colours has those of text and background',
    [
      NO_PEN,
      [24, 0x0000ff],
      [25, 0xff0000],
      twoColoured(1, '00'),
      [37, 1],
      box(0, 0, 50, 100),
      twoColoured(1, 'ff'),
      [37, 1],
      box(50, 0, 100, 100),
    ],
    { '25,50': RED, '75,50': BLUE },
  ],
  [
    'white in a mask keeps what was there, black makes room',
    [NO_PEN, ...brush(1, 0xffffff), box(0, 0, 100, 100), stretched([0, 0, 100, 100], undefined, 0x8800c6)],
    { '5,5': RED, '95,95': WHITE },
  ],
  ['unpainted ground stays so under a white mask', [stretched([0, 0, 100, 100], undefined, 0x8800c6)], { '5,5': RED, '95,95': '' }],
  [
    'colours go over into each other',
    [[118, 0, 0, 99, 99, 2, 1, 0, int32(0, 0), int16(-1, 0, 0, 0), int32(100, 100), int16(0, 0, -1, 0), int32(0, 1)]],
    { '5,50': RED, '25,50': 'c03', '95,50': BLUE },
  ],
])('EMF: %s', async (_, records, expected) => {
  expect(await seenIn(emfBytes(records), expected)).toEqual(expected)
})

const text = (letters: string, x: number, y: number, advances: number[] = []): EmfRecord => {
  // The fields end at byte 76. Advances come first, four bytes each, then the letters: with three
  // advances the letters begin at 88.
  const start = 76 + advances.length * 4
  // The last field says where the advances lie, and is 0 when there are none, by way of the `&&`.
  const fields = [0, 0, 99, 99, 1, 0, 0, x, y, letters.length, start, 0, 0, 0, -1, -1, advances.length && 76]
  return [84, ...fields, int32(...advances), Buffer.from(letters, 'utf16le')]
}
/**
 * The name fills 32 characters of two bytes, whatever its length. The last record keeps the ground
 * behind the letters unpainted; a filled ground would count as ink in sidesOf.
 */
const font = (height: number, tenthsOfDegrees = 0): EmfRecord[] => [
  [82, 9, height, 0, tenthsOfDegrees, 0, 400, 0, 0, Buffer.from('sans-serif'.padEnd(32, '\0'), 'utf16le')],
  [37, 9],
  [18, 1],
]

/** On which sides of the middle something is painted; fonts differ between machines. */
async function sidesOf(records: EmfRecord[]): Promise<string> {
  const canvas = await drawMetafile(emfBytes(records), TOOLS, SIZE)
  // Index 5025 becomes the point (25, 50): row by row, from the top left.
  const points = Array.from({ length: 10_000 }, (_, index) => [index % 100, Math.floor(index / 100)] as const)
  const painted = points.filter(([x, y]) => colourAt(canvas!, x, y) !== '')
  const sides = { left: 0, right: 0, above: 0, below: 0 }
  // Each point counts twice, once across and once down. Those at 50 belong to the right and to
  // below.
  for (const [x, y] of painted) {
    sides[x < 50 ? 'left' : 'right']++
    sides[y < 50 ? 'above' : 'below']++
  }
  // A side needs more than a tenth of the ink, so that a stem or a soft edge reaching a little
  // over the middle does not count. When nothing is painted, no side passes and the answer is
  // empty, which no row expects. Names come in the order of `sides`.
  return Object.entries(sides)
    .filter(([, count]) => count > painted.length / 10)
    .map(([side]) => side)
    .join(' ')
}

test.each<[string, EmfRecord[], string]>([
  ['hang from their point', [text('HH', 50, 50)], 'right below'],
  ['stand on their point', [[22, 24], text('HH', 50, 50)], 'right above'],
  ['end at their point', [[22, 26], text('HH', 50, 50)], 'left above'],
  ['lie around their point', [[22, 30], text('HH', 50, 50)], 'left right above'],
  ['are painted at once while a path is open', [[59], text('HH', 50, 50), [60]], 'right below'],
  ['reach as far as the record says', [[22, 24], text('I I', 10, 50, [50, 20, 10])], 'left right above'],
])('texts %s', async (_, records, sides) => {
  expect(await sidesOf([...font(-20), ...records])).toBe(sides)
})

// Angles run against the clock. After a quarter turn the text runs upwards with its top to the
// left, and after a half it runs to the left with its top down.
test('texts are turned around their point', async () => {
  expect(await sidesOf([...font(-20, 900), [22, 24], text('HH', 50, 50)])).toBe('left above')
  expect(await sidesOf([...font(-20, 1800), [22, 24], text('HH', 50, 50)])).toBe('left below')
})

test('letters are as wide as the picture is stretched', async () => {
  const bytes = emfBytes([...font(-20), text('H', 0, 0)])
  // The last column with ink in row 14, which crosses the stems of the H. The height is 100 in
  // both pictures, so the row meets the letter at the same place.
  const inkWidth = async (width: number): Promise<number> => {
    const canvas = (await drawMetafile(bytes, TOOLS, { width, height: 100, scale: 1 }))!
    return Array.from({ length: width }, (_, x) => x)
      .filter(x => colourAt(canvas, x, 14) !== '')
      .at(-1)!
  }
  // Rounded, because a column is a whole pixel and the edge of the stem may fall within one.
  expect(Math.round((await inkWidth(400)) / (await inkWidth(100)))).toBe(4)
})

/**
 * Set in the flags, it makes the first field of the data a colour. Without it, that field is the
 * number of a brush, as in the row about the gradient.
 */
const COLOUR = 0x8000
/**
 * The place is x, y, width and height, unlike that of `box`, which ends with right and bottom: 50,
 * 50, 50, 50 reaches to 100.
 */
const plusBox = (colour: number, ...place: number[]): readonly [number, number, Uint8Array] => [
  0x400a,
  COLOUR,
  Buffer.concat([int32(colour, 1), float32(...place)]),
]
/**
 * The flag 1 says that the picture holds everything twice, in EMF+ and in plain records. From
 * there on the plain ones are left out, unless LEAVE comes before them.
 */
const HEADER = [0x4001, 1, int32(0, 0, 254, 254)] as const
/**
 * Lets the plain records draw until the next one of EMF+ comes.
 */
const LEAVE = [0x4004, 0] as const
/**
 * Opacity is in the highest byte, then red, green and blue: the other way round than in `brush`.
 */
const [PLUS_RED, PLUS_GREEN] = [0xffff0000, 0xff00ff00]

/**
 * One colour over eight by eight pixels, the block that a JPEG works on, so that there is no edge
 * for the compression to blur.
 */
function redJpeg(): Uint8Array {
  const canvas = createCanvas(8, 8)
  const context = canvas.getContext('2d')
  context.fillStyle = '#f00'
  context.fillRect(0, 0, 8, 8)
  return canvas.toBuffer('image/jpeg')
}

// The image in parts has 32 bytes, a number that each part repeats at its start: 24 come in the
// first and 8 in the second. In the row of what is saved, doubling turns the red box into 100 by
// 50, of which the clip leaves the left half; the green one comes after the return and is neither
// doubled nor cut. The gradient runs from 40 to 60, so 35 and 65 lie beyond its ends.
test.each<[string, EmfRecord[], Seen]>([
  [
    'a picture that holds everything twice is drawn once',
    [plusComment(HEADER, plusBox(PLUS_RED, 0, 0, 50, 50)), NO_PEN, ...BLUE_BRUSH, box(0, 0, 100, 100)],
    { '25,25': RED, '75,75': '' },
  ],
  [
    'the other records draw where they are asked to',
    [
      plusComment(HEADER, LEAVE),
      NO_PEN,
      ...BLUE_BRUSH,
      box(0, 0, 100, 100),
      plusComment(plusBox(PLUS_RED, 0, 0, 50, 50)),
      box(0, 0, 100, 100),
    ],
    { '25,25': RED, '75,75': BLUE },
  ],
  [
    'what is saved comes back, with its clip',
    [
      plusComment(HEADER, [0x4025, 0, int32(7)], [0x4032, 0, float32(0, 0, 50, 100)], [0x402e, 0, float32(2, 2)]),
      plusComment(plusBox(PLUS_RED, 0, 0, 50, 25), [0x4026, 0, int32(7)], plusBox(PLUS_GREEN, 0, 50, 100, 50)),
    ],
    { '25,25': RED, '75,25': '', '25,75': GREEN, '75,75': GREEN },
  ],
  [
    'a region without an end lifts the clip before it',
    [
      plusComment(
        HEADER,
        [0x4032, 0, float32(0, 0, 50, 100)],
        [0x4008, 0x400, int32(0, 0, 0x10000003)],
        [0x4034, 0, Buffer.alloc(0)],
        plusBox(PLUS_RED, 0, 0, 100, 100),
      ),
    ],
    { '25,25': RED, '75,25': RED },
  ],
  [
    'arcs run with the clock from their first angle',
    [plusComment(HEADER, [0x4010, COLOUR, Buffer.concat([int32(PLUS_RED), float32(180, 200, 0, 0, 100, 100)])])],
    { '50,20': RED, '50,80': '' },
  ],
  [
    'an image in several parts lies between the shapes around it',
    [
      plusComment(HEADER, plusBox(PLUS_GREEN, 0, 0, 100, 100), [
        0x4008,
        0x8500,
        Buffer.concat([int32(32, 0, 1, 1, 1, 4), int32(0x26200a)]),
      ]),
      plusComment([0x4008, 0x8500, int32(32, 0, 0xffff0000 | 0)]),
      plusComment([0x401a, 0, Buffer.concat([int32(0, 2), float32(0, 0, 1, 1, 20, 20, 60, 60)])], plusBox(PLUS_GREEN, 50, 50, 50, 50)),
    ],
    { '10,10': GREEN, '40,40': RED, '60,60': GREEN },
  ],
  [
    'an image may be a JPEG',
    [
      plusComment(
        HEADER,
        [0x4008, 0x500, Buffer.concat([int32(0, 1, 8, 8, 0, 0, 1), redJpeg()])],
        [0x401a, 0, Buffer.concat([int32(0, 2), float32(0, 0, 8, 8, 20, 20, 60, 60)])],
      ),
    ],
    { '10,10': '', '50,50': RED },
  ],
  [
    'a pen has its colour after its arrowheads',
    [
      plusComment(
        HEADER,
        [0x4008, 0x200, Buffer.concat([int32(0, 0, 0x1806, 0), float32(20), int32(0xff, 0xff, 4, 0, 8, 0, 0, 0, 0, PLUS_RED)])],
        [0x400d, 0, Buffer.concat([int32(2), float32(0, 50, 100, 50)])],
      ),
    ],
    { '50,50': RED, '50,80': '' },
  ],
  [
    'the last colours of a gradient go on beyond its ends',
    [
      plusComment(
        HEADER,
        [0x4008, 0x100, Buffer.concat([int32(0, 4, 0, 0), float32(40, 0, 20, 100), int32(PLUS_RED, PLUS_GREEN, 0, 0)])],
        [0x400a, 0, Buffer.concat([int32(0, 1), float32(0, 0, 100, 100)])],
      ),
    ],
    { '5,50': RED, '35,50': RED, '65,50': GREEN, '95,50': GREEN },
  ],
])('EMF+: %s', async (_, records, expected) => {
  expect(await seenIn(emfBytes(records), expected)).toEqual(expected)
})

// Fields run backwards, so a box is bottom, right, top, left. In the first row the pen has number
// 0 and the red brush 1; once 0 is deleted, the green brush takes it. In the last row the two cuts
// meet at 7 of 30 units, which is 23.3 pixels: if each cut softened its own edge, a trace of red
// would stay in row 23.
test.each<[string, (readonly [number, ...number[]])[], Seen]>([
  [
    'a new object gets the lowest free number',
    [
      [0x2fa, 5, 0, 0, 0, 0],
      [0x2fc, 0, 0x00ff, 0, 0],
      [0x12d, 0],
      [0x1f0, 0],
      [0x2fc, 0, -256, 0, 0],
      [0x12d, 0],
      [0x41b, 50, 100, 0, 0],
      [0x12d, 1],
      [0x41b, 100, 100, 50, 0],
    ],
    { '50,25': GREEN, '50,75': RED },
  ],
  [
    'a window that grows upwards',
    [
      [0x20b, 100, 0],
      [0x20c, -100, 100],
      [0x2fc, 0, 0xff, 0, 0],
      [0x12d, 0],
      [0x41b, 0, 100, 50, 0],
    ],
    { '50,75': RED, '50,25': '' },
  ],
  [
    'what is cut out side by side leaves no line',
    [
      [0x20c, 30, 30],
      [0x415, 7, 30, 0, 0],
      [0x415, 30, 30, 7, 0],
      [0x2fc, 0, 0xff, 0, 0],
      [0x12d, 0],
      [0x41b, 30, 30, 0, 0],
    ],
    { '50,22': '', '50,23': '', '50,24': '' },
  ],
])('WMF: %s', async (_, records, expected) => {
  expect(await seenIn(wmfBytes(records), expected)).toEqual(expected)
})

test('a WMF that was made from an EMF shows the EMF', async () => {
  const original = emfBytes([NO_PEN, ...RED_BRUSH, box(0, 0, 100, 100)])
  // The length in front counts 34 bytes of fields after it and then the whole EMF, which lies here
  // in a single piece.
  const comment = Buffer.concat([
    int16(15, original.length + 34),
    int32(0x43464d57, 1, 0x10000),
    int16(0),
    int32(0, 1, original.length, 0, original.length),
    original,
  ])
  // Records of a WMF consist of words of 16 bits, so the bytes are read back as such.
  const words = Array.from({ length: comment.length / 2 }, (_, index) => comment.readInt16LE(index * 2))
  // The record after the comment has a raster byte of 0, which paints all black. The point stays
  // red only if the records of the WMF itself are not drawn over the EMF.
  expect(
    await seenIn(
      wmfBytes([
        [0x626, ...words],
        [0x61d, 0x42, 0, 100, 100, 0, 0],
      ]),
      { '50,50': RED },
    ),
  ).toEqual({ '50,50': RED })
})

test('a WMF that names neither its box nor a window is as large as its first bitmap', async () => {
  const dib = Array.from({ length: DIB.length / 2 }, (_, index) => DIB.readInt16LE(index * 2))
  const PLACEABLE_HEADER = 22
  // The header cut off here would name the box. The size of the target in the record, 100 by 100,
  // is then what is left to go by.
  const bytes = wmfBytes([[0xf43, 0x20, 0xcc, 0, 2, 2, 0, 0, 100, 100, 0, 0, ...dib]]).subarray(PLACEABLE_HEADER)
  expect(await seenIn(bytes, { '10,10': RED })).toEqual({ '10,10': RED })
})

// The text is long enough for a header, so it has to be turned down for what it says and not for
// its length.
test('packed pictures are unpacked, and what is no metafile gives nothing', async () => {
  const packed = gzipSync(emfBytes([NO_PEN, ...RED_BRUSH, box(0, 0, 100, 100)]))
  expect(await seenIn(packed, { '50,50': RED })).toEqual({ '50,50': RED })
  expect(await drawMetafile(Buffer.from('no picture at all, but long enough to hold a header'), TOOLS)).toBeUndefined()
})

const HUGE = 0x7fffffff
/** The bitmap of the other tests with another header. */
const claimed = (header: Buffer): EmfRecord =>
  [...stretched([0, 0, 99, 99]).slice(0, -1), Buffer.concat([header, DIB.subarray(header.length)])] as never

// Lengths, counts and sizes go far beyond the few bytes that follow. The bitmap of few runs claims
// 60,000 by 60,000 pixels, 3.6 billion, from a handful of bytes. The row of EMF+ ends with LEAVE,
// as the box that is drawn afterwards is a plain record.
test.each<[string, EmfRecord[]]>([
  [
    'points that are not there',
    [
      [3, 0, 0, 99, 99, HUGE],
      [8, 0, 0, 99, 99, HUGE, HUGE],
      [56, 0, 0, 99, 99, -1],
    ],
  ],
  ['regions that are not there', [[75, HUGE, 5, 32, 1, HUGE, HUGE, 0, 0, 0, 0]]],
  ['a bitmap larger than memory', [claimed(int32(40, HUGE, HUGE))]],
  ['a bitmap of few runs', [claimed(Buffer.concat([int32(40, 60_000, 60_000), int16(1, 8), int32(1)]))]],
  ['a text that ends elsewhere', [[84, 0, 0, 99, 99, 1, 0, 0, 0, 0, HUGE, 76, 0, 0, 0, 0, 0, HUGE]]],
  [
    'levels that were never saved',
    [
      [34, -HUGE],
      [34, 0],
      [34, HUGE],
    ],
  ],
  ['an object without an end', [plusComment(HEADER, [0x4008, 0x8500, int32(HUGE, 0, 1)], LEAVE)]],
  [
    'dashes without length',
    [
      [95, 1, 0, 0, 0, 0, 0x10007, 1, 0, 0, 0, 2, 0, 0],
      [37, 1],
      [27, 0, 0],
      [54, 99, 99],
    ],
  ],
])('a picture that claims %s goes on to its next record', async (_, records) => {
  // The clip is lifted before the box, since a row may have left one behind. Red in the middle
  // then shows that reading went on.
  const bytes = emfBytes([...records, NO_PEN, ...RED_BRUSH, [75, 0, 5], box(0, 0, 100, 100)])
  expect(await seenIn(bytes, { '50,50': RED })).toEqual({ '50,50': RED })
})

test('the size of a picture has a bound, whatever its header claims', async () => {
  const bytes = Buffer.from(emfBytes([]))
  // Right and lower edge of the frame, in hundredths of a millimetre: more than 21 kilometres each
  // way.
  bytes.writeInt32LE(HUGE, 32)
  bytes.writeInt32LE(HUGE, 36)
  const { width, height } = (await drawMetafile(bytes, TOOLS, { scale: 4 }))!
  // As many pixels as 8192 by 8192.
  expect(width * height).toBeLessThan(2 ** 26)
})

/**
 * One level of lists is taken away, so `itemsOf` gives a list even for one record; a bare record
 * would fall apart into its fields.
 */
const repeated = <Item>(count: number, itemsOf: (index: number) => Item[]): Item[] =>
  Array.from({ length: count }, (_, index) => itemsOf(index)).flat()
/** A region where 512 rectangles lie on each other. */
const regionOf = (depth: number): Buffer =>
  depth === 0
    ? Buffer.concat([int32(0x10000000), float32(0, 0, 90, 90)])
    : Buffer.concat([int32(1), regionOf(depth - 1), regionOf(depth - 1)])

// Copying the clip at each level would be costly: 600 levels of 1000 boxes make 600,000 outlines
// in the first row. In the second, the region of 512 rectangles is joined 300 times, and level n
// would hold n times 512.
test.each<[string, EmfRecord[]]>([
  ['moved', [...repeated<EmfRecord>(1000, () => [[30, 0, 0, 90, 90]]), ...repeated<EmfRecord>(600, () => [[26, 1, 0], SAVE])]],
  [
    'joined',
    [
      plusComment(
        HEADER,
        [0x4008, 0x800, Buffer.concat([int32(0, 1), regionOf(9)])],
        ...repeated<[number, number, Uint8Array?]>(300, index => [
          [0x4034, 0x100],
          [0x4025, 0, int32(index)],
        ]),
        LEAVE,
      ),
    ],
  ],
])('clips that are %s and saved again and again take little memory', async (_, records) => {
  // The flag has to be set before the new context is made, as `gc` is put into contexts that are
  // created after it.
  setFlagsFromString('--expose-gc')
  const collect = runInNewContext('gc') as () => void
  // Collects first, so that the number is what is still held and not what merely waits to be
  // cleared.
  const heldMb = (): number => {
    collect()
    return process.memoryUsage().heapUsed / 2 ** 20
  }
  const bytes = emfBytes([...records, text('H', 0, 0)])
  const before = heldMb()
  let most = 0
  // The text comes last, and asks for its font while everything is still held.
  const fontFamily = (): string => ((most = heldMb()), 'sans-serif')
  await drawMetafile(bytes, { ...TOOLS, fontFamily }, SIZE)
  // Shows that the font was asked for. Otherwise `most` would still be 0, and the next check would
  // hold without having measured anything.
  expect(most).toBeGreaterThan(0)
  expect(most - before).toBeLessThan(100)
})

test('an image that was read is given back once it is drawn', async () => {
  const image = Buffer.concat([int32(0, 1, 8, 8, 0, 0, 1), redJpeg()])
  // The same image comes once as an object that is drawn into the left half, and once inside a
  // brush that fills the right one, so both ways of holding it are covered.
  const bytes = emfBytes([
    plusComment(
      HEADER,
      [0x4008, 0x500, image],
      [0x4008, 0x101, Buffer.concat([int32(0, 2, 0, 0), image])],
      [0x401a, 0, Buffer.concat([int32(0, 2), float32(0, 0, 8, 8, 0, 0, 50, 100)])],
      [0x400a, 0, Buffer.concat([int32(1, 1), float32(50, 0, 50, 100)])],
    ),
  ])
  let [read, held] = [0, 0]
  // Counts up when a picture is read and down when it is closed; all else is left to TOOLS.
  const picture = async (file: Uint8Array): Promise<Canvas> => {
    read++
    held++
    return Object.assign(await TOOLS.picture(file), { close: () => held-- })
  }
  const canvas = (await drawMetafile(bytes, { ...TOOLS, picture }, SIZE))!
  // Two were read and none is held at the end. The colours show that neither was closed before it
  // was drawn.
  expect([colourAt(canvas, 25, 50), colourAt(canvas, 75, 50), read, held]).toEqual([RED, RED, 2, 0])
})

test('of all canvases that bitmaps need, only the picture keeps its memory', async () => {
  const canvases: Canvas[] = []
  const canvas: typeof TOOLS.canvas = (width, height) => {
    const context = TOOLS.canvas(width, height)
    canvases.push(context.canvas)
    return context
  }
  // One bitmap is copied straight onto the picture, the other is mixed with what is there, which
  // takes another way in `transfer`.
  const [copied, mixed] = [stretched([0, 0, 100, 100]), stretched([0, 0, 100, 100], undefined, 0x8800c6)]
  const drawn = await drawMetafile(emfBytes([copied, mixed]), { ...TOOLS, canvas }, SIZE)
  expect(canvases.length).toBeGreaterThan(2)
  // A canvas that was released has a width of 0. The check before makes sure that there were
  // others besides the picture at all.
  expect(canvases.filter(({ width }) => width > 0)).toEqual([drawn])
})
