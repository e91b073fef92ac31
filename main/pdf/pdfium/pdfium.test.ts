/*
 * Feeds small PDF documents, written out as text or built with `pdfBytes`, to PDFium and checks
 * what the wrappers give back: results and errors, pixels, font requests, lent memory and letter
 * boxes. Handles are plain numbers that end with their document, so the tests that draw load and
 * close the page inside the callback of `withPdfDocument` and carry out only the finished picture.
 * The expected numbers can be worked out by hand from the geometry of each page.
 */
import { readFileSync } from 'node:fs'
import { createRequire } from 'node:module'
import { expect, test } from 'vitest'
import { pdfBytes, pdfStream } from '../../../test/fakes/pdf'
import { testPdfium } from '../../../test/fakes/pdfium'
import { PdfLoadError, bitmapToRgba, drawPage, lendFonts, readPlacedText, startPdfium, withPdfDocument, withText } from '.'

/**
 * Shared by the tests except the one that counts font requests: `lendFonts` remembers what it has
 * asked for, so that one starts its own.
 */
const pdfium = await testPdfium()
const text = (value: string) => new TextEncoder().encode(value)

/**
 * 20 by 10 units, with a red bar over the leftmost 3 units at full height.
 */
const PAGE = text(`%PDF-1.4
1 0 obj <</Type/Catalog/Pages 2 0 R>> endobj
2 0 obj <</Type/Pages/Kids[3 0 R]/Count 1>> endobj
3 0 obj <</Type/Page/Parent 2 0 R/MediaBox[0 0 20 10]/Contents 4 0 R>> endobj
4 0 obj <</Length 27>> stream
1 0 0 rg 0 0 3 10 re f
endstream endobj
trailer <</Root 1 0 R>>`)

test('a document is closed whether work on it succeeds or fails', () => {
  expect(withPdfDocument(pdfium, PAGE, doc => pdfium.FPDF_GetPageCount(doc))).toBe(1)
  const failure = new Error('no')
  const fail = () => {
    throw failure
  }
  expect(() => withPdfDocument(pdfium, PAGE, fail)).toThrow(failure)
})

test('what cannot be opened says why', () => {
  // `toThrow` compares the message, which holds both the code and PDFium's number, so the 3 has to
  // come through `loadError`.
  expect(() => withPdfDocument(pdfium, text('no document'), () => 0)).toThrow(new PdfLoadError('corrupt', 3))
  expect(new PdfLoadError('unsupported', 5).message).toBe('PDFium could not load the document (unsupported, FPDF error 5)')
})

test('pixels come out in the order red, green, blue, whatever the length of a row', () => {
  const pixels = withPdfDocument(pdfium, PAGE, doc => {
    const page = pdfium.FPDF_LoadPage(doc, 0)
    // Three bytes a pixel, and rows of a length that is a multiple of four.
    const bitmap = pdfium.FPDFBitmap_CreateEx(5, 1, 2, 0, 0)
    pdfium.FPDFBitmap_FillRect(bitmap, 0, 0, 5, 1, 0xffffffff)
    // One pixel for each unit, of which the bitmap holds the top left 5 by 1: the bar covers
    // pixels 0 to 2, and 3 and 4 stay white. Without flags PDFium writes blue first, so the
    // conversion has to swap the colours and add an alpha of 255.
    pdfium.FPDF_RenderPageBitmap(bitmap, page, 0, 0, 20, 10, 0, 0)
    const image = bitmapToRgba(pdfium, bitmap)
    pdfium.FPDFBitmap_Destroy(bitmap)
    pdfium.FPDF_ClosePage(page)
    return image
  })
  const red = [255, 0, 0, 255]
  const white = [255, 255, 255, 255]
  expect(pixels).toEqual({ rgba: new Uint8Array([red, red, red, white, white].flat()), width: 5, height: 1 })
})

test('a page is drawn with what its forms hold, buttons and seals', () => {
  const seal = (flags: number): string => `<</Type/Annot/Subtype/Widget/FT/Sig/F ${flags}/Rect[300 400 400 500]/AP<</N 7 0 R>>>>`
  const look = pdfStream('1 0 0 rg 0 0 100 100 re f', '/Type/XObject/Subtype/Form/BBox[0 0 100 100]')
  // `drawFields` skips a widget with bit 2 or 32 set: 4 has neither and shows red, 2 leaves the
  // white paper.
  for (const [flags, wanted] of [
    [4, [255, 0, 0]],
    [2, [255, 255, 255]],
  ] as const) {
    const file = pdfBytes([{ content: '', entries: '/Annots[6 0 R]' }], { objects: [seal(flags), look] })
    const { rgba } = withPdfDocument(pdfium, file, doc => {
      const page = pdfium.FPDF_LoadPage(doc, 0)
      // The middle of the seal, at twice its size.
      const place = { left: -700, top: -700, width: 1200, height: 1600 }
      // The seal's middle (350, 450) lies 2 · 350 = 700 from the left and 2 · (800 - 450) = 700
      // from the top, so this offset brings it to the only pixel.
      const drawn = drawPage(pdfium, page, { width: 1, height: 1, place, hasFields: true })!
      pdfium.FPDF_ClosePage(page)
      return drawn
    })
    expect(rgba.slice(0, 3).join()).toBe(wanted.join())
  }
})

test('letters of all Europe are drawn where the document brings no font', () => {
  const font = (name: string, letter: string): string =>
    `<</Type/Font/Subtype/TrueType/BaseFont/${name}/FirstChar 65/LastChar 65/Widths[600]/Encoding<</Differences[65/${letter}]>>` +
    `/FontDescriptor<</Type/FontDescriptor/FontName/${name}/Flags 32/FontBBox[0 -200 1000 900]/ItalicAngle 0/Ascent 900/Descent -200/StemV 80>>>>`
  // A Latin, a Cyrillic and a Greek letter, each put in place of "A" by its glyph name.
  for (const [name, letter] of [
    ['TimesNewRomanPSMT', 'aogonek'],
    ['Arial,Bold', 'afii10031'],
    ['Frutiger', 'omega'],
  ] as const) {
    const file = pdfBytes(['BT /F6 600 Tf 100 200 Td (A) Tj ET'], { objects: [font(name, letter)], resources: '/Font<</F6 6 0 R>>' })
    const { rgba } = withPdfDocument(pdfium, file, doc => {
      const page = pdfium.FPDF_LoadPage(doc, 0)
      const drawn = drawPage(pdfium, page, { width: 60, height: 80 })!
      pdfium.FPDF_ClosePage(page)
      return drawn
    })
    // White, opaque paper is 255 in every byte, so a 0 can only come from the ink of a letter.
    expect(rgba.includes(0), letter).toBe(true)
  }
})

test('fonts that the program does not have are asked of the computer, once each', async () => {
  const asked: string[] = []
  const bare = await startPdfium(readFileSync(createRequire(import.meta.url).resolve('@embedpdf/pdfium/pdfium.wasm')))
  lendFonts(bare, {
    // `void` answers undefined, so each font counts as missing and `lend` goes on to the next
    // source, if there is one.
    own: name => void asked.push(name),
    installed: (name, letters) => void asked.push(`${name} ${letters[0] ?? ''}`),
  })
  const info = (name: string): string =>
    `/FontDescriptor<</Type/FontDescriptor/FontName/${name}/Flags 4/FontBBox[0 -200 1000 900]/ItalicAngle 0/Ascent 900/Descent -200/StemV 80>>`
  const gothic = `<</Type/Font/Subtype/CIDFontType2/BaseFont/MS-Gothic/CIDSystemInfo<</Registry(Adobe)/Ordering(Japan1)/Supplement 2>>${info('MS-Gothic')}>>`
  const file = pdfBytes(['BT /F6 20 Tf 100 200 Td <82a0> Tj /F8 20 Tf (A) Tj /F9 20 Tf (A) Tj ET'], {
    objects: [
      '<</Type/Font/Subtype/Type0/BaseFont/MS-Gothic/Encoding/90ms-RKSJ-H/DescendantFonts[7 0 R]>>',
      gothic,
      `<</Type/Font/Subtype/TrueType/BaseFont/Verdana/FirstChar 65/LastChar 65/Widths[600]${info('Verdana')}>>`,
      `<</Type/Font/Subtype/TrueType/BaseFont/Calibri/FirstChar 65/LastChar 65/Widths[600]${info('Calibri')}>>`,
    ],
    resources: '/Font<</F6 6 0 R/F8 8 0 R/F9 9 0 R>>',
  })
  // The second round opens the document anew, yet adds no requests, because `lend` keeps the names
  // it did not find.
  for (const _ of [1, 2]) {
    withPdfDocument(bare, file, doc => {
      const page = bare.FPDF_LoadPage(doc, 0)
      drawPage(bare, page, { width: 60, height: 80 })
      bare.FPDF_ClosePage(page)
    })
  }
  // An East Asian character set asks the computer alone. Verdana has no twin, so the computer
  // comes first and then the program's sans font. Calibri has the twin Carlito, so the computer is
  // not asked.
  expect(asked).toEqual(['MS-Gothic-Regular 日', 'Verdana-Regular ', 'LiberationSans-Regular.ttf', 'Carlito-Regular.ttf'])
})

test('texts are lent with the zero that ends them', () => {
  // The bytes are spread into an array within the callback, since the memory is freed when it
  // returns.
  expect(withText(pdfium, 'é', pointer => [...pdfium.memory.HEAPU8.subarray(pointer, pointer + 3)])).toEqual([0xc3, 0xa9, 0])
})

test('letters are as high as lines are, whatever room their font has for others', () => {
  const descriptor =
    '<</Type/FontDescriptor/FontName/Tall/Flags 32/FontBBox[-1000 -700 2000 1300]/Ascent 1300/Descent -700/ItalicAngle 0/StemV 80>>'
  const font = `<</Type/Font/Subtype/TrueType/BaseFont/Tall/FirstChar 65/LastChar 65/Widths[600]/FontDescriptor ${descriptor}>>`
  const page = { content: 'BT /F1 10 Tf 60 700 Td (A) Tj ET', entries: `/Resources<</Font<</F1 ${font}>>>>` }
  const { boxes } = withPdfDocument(pdfium, pdfBytes([page]), doc =>
    readPlacedText(pdfium, pdfium.FPDFText_LoadPage(pdfium.FPDF_LoadPage(doc, 0))),
  )
  // At size 10 the font's box runs from 693 to 713. Its height of 20 exceeds 1.45 · 10, so it is
  // cut to 0.3 · 10 below and 1 · 10 above the baseline at 700.
  expect([boxes[1], boxes[3]]).toEqual([697, 710])
})
