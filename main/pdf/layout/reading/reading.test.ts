/*
 * Checks what is read from a page against small PDFs whose content streams are written out in the
 * tests, so that places, colours and pixels can be worked out by hand. Most tests go through
 * `read`, which builds a document of one page, opens it and extracts that page; the rules for font
 * names and for recognised text are also called directly. Small helpers then reduce the result to
 * words, a letter's place or rows of pixels. One PDFium instance is shared by all tests, while
 * each read opens a document of its own. Objects that a test adds are numbered from 6 in the order
 * of their list, so `6 0 R` is the first of them.
 */
import { inflateSync } from 'node:zlib'
import { expect, test } from 'vitest'
import { lines, pdfBytes, pdfStream, text, type PdfPage } from '../../../../test/fakes/pdf'
import { testPdfium } from '../../../../test/fakes/pdfium'
import { withPdfDocument } from '../../pdfium'
import type { ExtractedImage } from '../records'
import { OpenPages, extractPage, type ExtractOptions } from '.'
import { recoverOcrOverlay } from './quality'
import { familyFromPsName, italicFromPsName, stripTrailingStyleWords, weightFromPsName } from './font-names'

const pdfium = await testPdfium()

function read(page: string | PdfPage, parts: Parameters<typeof pdfBytes>[1] = {}, options: ExtractOptions = {}) {
  return withPdfDocument(pdfium, pdfBytes([page], parts), doc => new OpenPages(pdfium, doc).use(0, open => extractPage(open, options)))
}

/**
 * Generated characters are left out, so a space in the result is one that the page itself holds.
 */
function wordsOf({ chars }: ReturnType<typeof read>): string {
  return chars.map(char => (char.isGenerated ? '' : char.text)).join('')
}

/**
 * The angle loses its sign because a tiny negative turn would round to -0, which `toEqual` tells
 * apart from 0. A letter that is not on the page makes this throw.
 */
function placeOf(letter: string, page: ReturnType<typeof read>): number[] {
  const { originX, originY, angle } = page.chars.find(char => char.text === letter)!
  return [originX, originY, Math.abs(angle)].map(value => Math.round(value))
}

test('a sign without ink is the space of its font', () => {
  const font =
    '<</Type/Font/Subtype/Type3/FontBBox[0 0 1000 1000]/FontMatrix[0.001 0 0 0.001 0 0]/FirstChar 35/LastChar 36/Widths[500 500]' +
    '/Encoding<</Differences[35/numbersign/dollar]>>/CharProcs<</numbersign 7 0 R/dollar 8 0 R>>>>'
  const content = pdfStream(
    'BT /T 10 Tf 50 700 Td ($#$) Tj ET',
    '/Type/XObject/Subtype/Form/BBox[0 0 600 800]/Resources<</Font<</T 6 0 R>>>>',
  )
  // The procedure for # only states a width of 500 units, which is 5 pt at size 10, and paints
  // nothing; the one for $ fills a box. The text itself lies in a form, object 9, with its own
  // fonts.
  const objects = [font, pdfStream('500 0 0 0 0 0 d1'), pdfStream('500 0 0 0 400 700 d1 0 0 400 700 re f'), content]
  expect(wordsOf(read('/X Do', { objects, resources: '/XObject<</X 9 0 R>>' }))).toBe('$ $')
})

test('characters lie where the page shows them, whatever its boxes and its rotation', () => {
  const upright = text(300, 400, 'A')
  const crop = '/MediaBox[0 0 600 800]/CropBox[200 300 500 500]'
  // Places count from the lower left corner of what is shown: a crop box at 50, 60 moves 300, 400
  // to 250, 340. On the page of 600 by 800, a quarter turn takes x, y to y, 600 - x, and a half
  // turn takes it to 600 - x, 800 - y. The turned letters run against the page's rotation, so
  // their angle ends at 0.
  for (const [page, tree, place] of [
    [{ content: upright, entries: '/CropBox[50 60 600 800]' }, undefined, [250, 340, 0]],
    // Both boxes are inherited, and a crop box reaches no further than the page.
    [upright, crop, [100, 100, 0]],
    [{ content: upright, entries: '/CropBox[-50 -60 600 800]' }, undefined, [300, 400, 0]],
    [{ content: 'BT /F1 10 Tf 0 1 -1 0 300 400 Tm (A) Tj ET', entries: '/Rotate 90' }, undefined, [400, 300, 0]],
    [{ content: 'BT /F1 10 Tf -1 0 0 -1 100 200 Tm (A) Tj ET', entries: '/Rotate 180' }, undefined, [500, 600, 0]],
  ] as const)
    expect(placeOf('A', read(page, { ...(tree && { tree }) }))).toEqual(place)
})

test('fonts tell family, weight and slant by the words in their names', () => {
  // The tag before the plus sign is dropped. A name that says nothing of weight gives undefined,
  // which is not the same as one that says Regular. Style words stay in the family when no hyphen
  // parts them from it, and a name that is nothing but a style word remains the family.
  for (const [name, family, weight, isItalic] of [
    ['ABCDEF+TimesNewRomanPS-BoldItalicMT', 'Times New Roman', 'bold', true],
    ['ArialMT', 'Arial', undefined, false],
    ['ArialBold', 'Arial Bold', 'bold', false],
    ['Helvetica-Narrow', 'Helvetica Narrow', undefined, false],
    ['PingFangSC-Regular', 'PingFang SC', 'regular', false],
    ['Bold', 'Bold', undefined, false],
    ['ABCDEF+CMBX12', 'CMBX12', 'bold', false],
    ['CMTI10', 'CMTI10', undefined, true],
  ] as const)
    expect([familyFromPsName(name), weightFromPsName(name), italicFromPsName(name)]).toEqual([family, weight, isItalic])
  expect(stripTrailingStyleWords('Arial Bold Italic')).toBe('Arial')
})

test('a font that the document lacks keeps its name', () => {
  // The font has a name but no embedded file, so PDFium has to draw with another one, whose name
  // must not show up in the result.
  const font = '<</Type/Font/Subtype/Type1/BaseFont/Garamond-Bold/Encoding/WinAnsiEncoding>>'
  const { chars } = read(text(50, 50, 'x', 10, 'F3'), { objects: [font], resources: '/Font<</F3 6 0 R>>' })
  expect([chars[0]!.fontFamily, chars[0]!.fontWeight]).toEqual(['Garamond', 700])
})

/** Red on the left, blue on the right. */
const PICTURE = pdfStream('\xff\0\0\0\0\xff', '/Type/XObject/Subtype/Image/Width 2/Height 1/ColorSpace/DeviceRGB/BitsPerComponent 8')
/**
 * The matrix maps the unit square to the page: `80 0 0 40 100 200` makes the picture 80 pt wide
 * and 40 pt high, with its lower left corner at 100, 200.
 */
const drawn = (matrix: string) => `${text(50, 700, 'words')} q ${matrix} cm /I Do Q`
const withPicture = { objects: [PICTURE], resources: '/XObject<</I 6 0 R>>' }

/** Its rows, a letter for each pixel. */
function pixelsOf({ data, pixelWidth, pixelHeight }: ExtractedImage): string[] {
  // In a PNG the four bytes before a chunk's type hold the length of its data, and the data
  // follows the type. Only the first IDAT chunk is read, so the picture has to fit in one.
  const at = Buffer.from(data).indexOf('IDAT')
  const raw = inflateSync(data.subarray(at + 4, at + 4 + new DataView(data.buffer, data.byteOffset).getUint32(at - 4)))
  const letter = (offset: number) => (raw[offset + 3]! < 128 ? '.' : raw[offset]! > 128 ? 'R' : 'B')
  // Each row starts with a byte for its filter, hence the 1 in the stride and in the offset: with
  // two pixels a row takes 9 bytes, and the second row's first pixel is at 10. The filter is not
  // undone, so the letters hold only for unfiltered rows.
  return Array.from({ length: pixelHeight }, (_, row) =>
    Array.from({ length: pixelWidth }, (__, column) => letter(row * (pixelWidth * 4 + 1) + 1 + column * 4)).join(''),
  )
}

test('a picture of one colour has the shape of its mask', () => {
  const picture = (width: number, colors: string, bytes: string, entries = '') =>
    pdfStream(bytes, `/Subtype/Image/Width ${width}/Height 1/BitsPerComponent 8/ColorSpace/${colors}${entries}`)
  const objects = [picture(1, 'DeviceRGB', '\xff\x00\x00', '/SMask 7 0 R'), picture(2, 'DeviceGray', '\xff\x00')]
  const [image] = read('2 0 0 1 100 200 cm /I Do', { objects, resources: '/XObject<</I 6 0 R>>' }).images
  // On 2 by 1 pt, four pixels per point ask for 8 by 4, which is 32 and more than 16 times the
  // single pixel of the picture. It is therefore rendered at that size, and as half of it is clear
  // under the mask, that render is kept.
  expect(pixelsOf(image!)).toEqual(Array(4).fill('RRRR....'))
})

test('pictures are turned and mirrored as the page shows them', () => {
  // With `0 80 -40 0 140 200` the picture's left side becomes the bottom, so blue lies above red.
  // The page's quarter turn then takes x, y to y, 600 - x. There is still one letter for each
  // stored pixel, because a finer render without clear pixels is given up for the natural size.
  for (const [matrix, entries, box, pixels] of [
    ['80 0 0 40 100 200', '', [100, 200, 180, 240], ['RB']],
    ['-80 0 0 40 180 200', '', [100, 200, 180, 240], ['BR']],
    ['0 80 -40 0 140 200', '', [100, 200, 140, 280], ['B', 'R']],
    ['80 0 0 40 100 200', '/Rotate 90', [200, 420, 240, 500], ['R', 'B']],
    ['0 80 -40 0 140 200', '/Rotate 90', [200, 460, 280, 500], ['RB']],
  ] as const) {
    const [image] = read({ content: drawn(matrix), entries }, withPicture).images
    const { x0, y0, x1, y1 } = image!.box
    expect([[x0, y0, x1, y1].map(Math.round), pixelsOf(image!)]).toEqual([box, pixels])
  }
})

test('a clip crops a picture when it cuts off more than its edge', () => {
  // The first clip takes 0.5 pt off the right, less than the 1 pt that counts as a cut, so the box
  // stays whole. The second leaves 40 of 80 pt, which is one of the two pixels.
  for (const [clip, right] of [
    ['100 200 79.5 40', 180],
    ['100 200 40 40', 140],
  ] as const) {
    const [image] = read(`${text(50, 700, 'words')} q ${clip} re W n 80 0 0 40 100 200 cm /I Do Q`, withPicture).images
    expect(image!.box.x1).toBeCloseTo(right)
    expect(pixelsOf(image!)).toEqual([right === 180 ? 'RB' : 'R'])
  }
})

test('a scan is given as a picture of its page and holds no other, and its hidden text is read', () => {
  const scan = 'q 600 0 0 800 0 0 cm /I Do Q'
  const plain = read(scan, withPicture)
  // The page of 600 pt is rendered at two pixels per point.
  expect([plain.scanned, plain.images.length, plain.render?.pixelWidth]).toEqual([true, 0, 1200])
  // `3 Tr` writes text that is neither filled nor stroked. Once it is recovered the page no longer
  // counts as scanned and its letters are not marked invisible, yet the picture behind them is
  // still left out.
  const hidden = read(`${scan} 3 Tr ${lines(50, 700, ['hidden words that were recognised'])}`, withPicture)
  expect([hidden.scanned, hidden.ocrTextRecovered, hidden.chars.some(char => char.invisible)]).toEqual([false, true, false])
  expect(hidden.images).toEqual([])
})

test('words of a font without letters get the width that the space behind them took', () => {
  const { chars } = read(text(50, 700, 'tenants ') + text(100, 700, 'pay the rent in four parts'))
  // Without the generated characters the indexes follow the written text: 0 to 6 are the letters
  // of the first word and 7 is its space.
  const hidden = chars.filter(char => !char.isGenerated).map(char => ({ ...char, invisible: true as const, fontFamily: 'Glyph Less Font' }))
  // Taken before the call, because `recoverOcrOverlay` changes the characters it is given.
  // Afterwards the last letter reaches to this edge and the space has no width left.
  const end = hidden[7]!.box.x1
  expect(recoverOcrOverlay(hidden, () => 1)).toBe(true)
  expect([hidden[6]!.box.x1, hidden[7]!.box.x0, hidden[7]!.box.x1].map(x => x.toFixed(3))).toEqual(Array(3).fill(end.toFixed(3)))
  expect(hidden.some(char => char.fontFamily !== '')).toBe(false)
})

test('what was written into fields is text of the page, behind the words that say what it is', () => {
  const field = '<</Type/Annot/Subtype/Widget/FT/Tx/T(Name)/V(Ana Reis)/F 4/Rect[100 696 200 710]>>'
  const page = { content: text(50, 700, 'Name') + text(50, 680, 'Date'), entries: '/Annots[6 0 R]' }
  const found = read(page, { objects: [field], catalog: '/AcroForm<</Fields[6 0 R]>>' })
  // The field lies on the line of the first label, so its value has to come between the two labels
  // and not after all the text of the page.
  expect([found.fieldCount, found.chars.map(char => char.text.trim()).join('')]).toEqual([1, 'NameAnaReisDate'])
  // What nobody sees in the form stays unseen.
  const hidden = read(page, { objects: [field.replace('/F 4', '/F 2')], catalog: '/AcroForm<</Fields[6 0 R]>>' })
  expect(hidden.chars.map(char => char.text.trim()).join('')).toBe('NameDate')
  // A long answer has as many lines as its field is wide.
  const long = field.replace('Ana Reis', 'the tenant has paid the rent of May').replace('100 696 200 710', '100 600 200 680')
  const { chars } = read(page, { objects: [long], catalog: '/AcroForm<</Fields[6 0 R]>>' })
  // Letters are grouped by their baseline. The set keeps the order in which baselines are first
  // met, so the order of the lines is checked as well. Only what lies right of 100 is the answer;
  // the labels start at 50.
  const lineOf = (y: number): string => chars.flatMap(char => (char.originY === y ? char.text : [])).join('')
  const written = chars.filter(char => char.box.x0 > 100)
  expect([...new Set(written.map(char => char.originY))].map(lineOf)).toEqual(['the tenant has', 'paid the rent of', 'May'])
})

test('a page cannot take more memory for its picture than others', () => {
  // At two pixels per point this page would be 28,800 pixels wide and as many high, about 829
  // million in all.
  const { render } = read({ content: 'q 14400 0 0 14400 0 0 cm /I Do Q', entries: '/MediaBox[0 0 14400 14400]' }, withPicture)
  expect(render!.pixelWidth * render!.pixelHeight).toBeLessThanOrEqual(24_000_000)
})

test('a page with more letters or drawings than anybody can read is given as a picture', () => {
  const level = (next: number) =>
    pdfStream('/X Do '.repeat(60), `/Type/XObject/Subtype/Form/BBox[0 0 9 9]/Resources<</XObject<</X ${next} 0 R>>>>`)
  const dot = pdfStream('0 0 1 1 re f', '/Type/XObject/Subtype/Form/BBox[0 0 9 9]')
  // Each form draws the next one 60 times, so 50 calls on the page make 50 × 60 × 60 = 180,000
  // squares from a very short file. The other page has 60 lines of 1,000 letters.
  const nested = { objects: [level(7), level(8), dot], resources: '/XObject<</X 6 0 R>>' }
  for (const page of [read(lines(5, 790, Array<string>(60).fill('ab'.repeat(500)), 1)), read('/X Do '.repeat(50), nested)]) {
    // An empty object matches any render, so this only asks that there is one.
    expect(page).toMatchObject({ degradedReason: 'crowded', chars: [], render: {} })
  }
  expect(read(text(50, 400, 'a')).degraded).toBe(false)
})

test('text under a ground that covers the page cannot be seen, and the ground is a picture', () => {
  // The order of painting decides: the blue ground comes after the first words and before the
  // second, which are white.
  const ground = '0 0 0.5 rg 0 0 600 800 re f 1 g'
  const page = read(`${text(50, 700, 'buried')} ${ground} ${text(50, 500, 'seen')}`)
  expect(wordsOf(page)).toBe('seen')
  expect(page.bgRender).toBeDefined()
  // A white ground looks like bare paper and needs no picture.
  const white = read(`1 g 0 0 600 800 re f 0 g ${text(50, 500, 'seen')}`)
  expect([white.bgRender, wordsOf(white)]).toEqual([undefined, 'seen'])
})

test('a gradient is seen behind the page and behind a part of it, though PDFium calls its areas white', () => {
  const shading =
    '<</ShadingType 2/ColorSpace/DeviceRGB/Coords[0 0 600 0]/Function<</FunctionType 2/Domain[0 1]/C0[0 0 1]/C1[1 0 0]/N 1>>>>'
  // White at a tenth of its strength over the gradient; it must neither become a path of its own
  // nor keep the gradient from being the background.
  const faint = pdfStream('1 g 0 0 90 90 re f', '/Type/XObject/Subtype/Form/BBox[0 0 90 90]')
  const parts = {
    objects: [`<</PatternType 2/Shading ${shading}>>`, faint, '<</ca 0.1>>'],
    resources: '/Pattern<</P 6 0 R>>/XObject<</F 7 0 R>>/ExtGState<</G 8 0 R>>',
  }
  const filled = (box: string) => `q /Pattern cs /P scn ${box} re f Q `
  const paper = '1 g 0 0 600 800 re f 0 g '
  const adorned = read(`${paper}${filled('0 0 600 800')} q /G gs /F Do Q ${text(50, 500, 'seen')}`, parts)
  expect([adorned.bgRender !== undefined, adorned.paths, adorned.decorImages]).toEqual([true, [], undefined])
  // The gradient now fills only x from 40 to 240, so it is a picture in that place, and its path
  // is kept beside it.
  const boxed = read(`${paper}${filled('40 480 200 60')}${text(50, 500, 'seen')}`, parts)
  expect([boxed.bgRender, boxed.paths.length, boxed.decorImages?.map(({ box }) => box.x1)]).toEqual([undefined, 1, [240]])
})

test('on slides plain shapes stay shapes, and arrows are pictures, each in its place among others', () => {
  const circle = (x: number) => `0 0 1 rg ${x} 100 m ${x} 150 ${x + 80} 150 ${x + 80} 100 c ${x + 80} 50 ${x} 50 ${x} 100 c f `
  const arrow = '2 w 300 300 m 390 300 l S 390 290 m 400 300 l 390 310 l f '
  const page = `${circle(50)}1 0 0 rg 60 90 20 20 re f ${circle(90)}${arrow}${text(300, 500, 'seen')}`
  const { decorImages = [], outlines = [], paths } = read(page, {}, { isSlide: true })
  const placeOf = ({ box, z }: { box: { x0: number; x1: number }; z?: number }) => [Math.round(box.x0), Math.round(box.x1), z]
  // The numbers in `z` follow the painting: circle 0, red square 1, circle 2, then the arrow's
  // line and head. The two parts of the arrow become one picture at the place of the first, 3, and
  // the square stays among the paths.
  expect([outlines.map(placeOf), decorImages.map(placeOf)]).toEqual([
    [
      [50, 130, 0],
      [90, 170, 2],
    ],
    [[298, 401, 3]],
  ])
  expect(paths.map(path => path.fillColor)).toEqual(['FF0000'])
  expect(read(page).decorImages).toBeUndefined()
})

test('for a workbook, text that runs up the page makes the page turn', () => {
  const up = Array.from({ length: 3 }, (_, row) => `BT /F1 10 Tf 0 1 -1 0 ${100 + row * 12} 50 Tm (sideways) Tj ET`).join(' ')
  expect(read(up).degradedReason).toBe('vertical-text')
  // Turning the page swaps its sides, from 600 by 800 to 800 by 600, and the letters then run
  // level.
  const page = read(up, {}, { cellData: true })
  expect([page.widthPt, page.heightPt, page.degraded, page.chars.every(char => char.isGenerated || Math.abs(char.angle) < 0.01)]).toEqual([
    800,
    600,
    false,
    true,
  ])
  const mixed = read(up + lines(200, 700, ['upright words', 'upright words']), {}, { cellData: true })
  // Beside upright lines the page is not turned, and the three words of 8 letters that run upwards
  // are dropped, 24 in all.
  expect([mixed.widthPt, mixed.rotatedDropped]).toEqual([600, 24])
})

test('a picture that was cut into strips is one again', () => {
  // Four strips of 20 pt touch each other from 200 to 280. The words written over them must not
  // keep them apart.
  const strips = [0, 1, 2, 3].map(row => `q 80 0 0 20 100 ${200 + row * 20} cm /I Do Q`).join(' ')
  const { images } = read(`${text(50, 700, 'words')} ${strips} ${text(120, 230, 'over it')}`, withPicture)
  expect(images.map(({ box }) => [box.x0, box.y0, box.x1, box.y1].map(Math.round))).toEqual([[100, 200, 180, 280]])
  // Four strips of 200 pt fill the height of 800, so together they count as a scan though none
  // covers the page alone.
  const scan = [0, 1, 2, 3].map(row => `q 600 0 0 200 0 ${row * 200} cm /I Do Q`).join(' ')
  expect(read(scan, withPicture).scanned).toBe(true)
  const searchable = read(`${scan} 3 Tr ${lines(50, 700, ['hidden words that were recognised'])}`, withPicture)
  expect([searchable.ocrTextRecovered, searchable.images.length]).toEqual([true, 0])
})

test('text with a shadow has the colour that lies on top', async () => {
  const page = read(`0.75 g ${text(61, 699, 'Maria Silva', 12)}0 g ${text(60, 700, 'Maria Silva', 12)}0 0 1 rg ${text(60, 600, 'Ana')}`)
  // The map keeps the last colour met for a letter. The capitals M and A each stand in one of the
  // two texts only, so they tell the shadowed name from the plain blue word.
  const colors = new Map(page.chars.filter(char => !char.isGenerated).map(char => [char.text, char.color]))
  expect([colors.get('M'), colors.get('A')]).toEqual(['000000', '0000FF'])
})
