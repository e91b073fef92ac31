/*
 * Edits a paragraph's markup and reads it back through the real document reader, so writer and
 * reader must agree on units and names. Cases the reader need not judge, such as an exact undo,
 * the layer and the size rules of text boxes, are compared as strings.
 */
import { expect, test } from 'vitest'
import { docxBytes } from '../../../../test/fakes/docx'
import type { DrawingEdit, ImageBlock } from '../../model'
import { parseDocx } from '../../read/parse-docx'
import { editDrawing } from './edit-drawing'
import { pictureParagraphXml } from './picture'

const IMAGE = { mime: 'image/png', base64: '', widthPx: 100, heightPx: 50 }

/**
 * Packs the paragraph into a document whose rId1 leads to an image file; a picture written with
 * another id would find no file here. The first block is taken to be the picture.
 */
async function read(xml: string): Promise<ImageBlock> {
  const rels =
    '<Relationships><Relationship Id="rId1" Type="http://schemas.openxmlformats.org/officeDocument/2006/relationships/image" Target="media/a.png"/></Relationships>'
  const { blocks } = await parseDocx(await docxBytes(xml, { 'word/_rels/document.xml.rels': rels, 'word/media/a.png': 'x' }))
  return blocks[0] as ImageBlock
}

test('a picture that is changed reads as it was set, and as before when all is taken back', async () => {
  const inline = pictureParagraphXml(IMAGE, 'rId1', 1)
  const floating = pictureParagraphXml({ ...IMAGE, wrap: 'front', posOffsetEmu: { x: 9525, y: 19050 } }, 'rId1', 1)
  // 9525 EMU are one pixel. A turn of -90 reads back as 270, since the file holds angles from 0 up
  // to a full turn.
  const rows: [old: string, edit: DrawingEdit, expected: Partial<ImageBlock>][] = [
    [inline, { widthPx: 200, heightPx: 100 }, { imageWidthPx: 200, imageHeightPx: 100 }],
    [inline, { rotDeg: -90, flipH: true }, { imageRotDeg: 270, imageFlipH: true }],
    [inline, { align: 'center' }, { imageAlign: 'center' }],
    [inline, { wrap: 'square-left' }, { imageWrap: 'square-left' }],
    [inline, { wrap: 'behind', offsetXEmu: 9525, offsetYEmu: 0 }, { imageWrap: 'behind', imageOffsetXEmu: 9525 }],
    [floating, { offsetYEmu: 28575 }, { imageWrap: 'front', imageOffsetXEmu: 9525, imageOffsetYEmu: 28575 }],
    [floating, { wrap: null }, { imageWidthPx: 100 }],
  ]
  for (const [old, edit, expected] of rows) expect(await read(editDrawing(old, edit)), JSON.stringify(edit)).toMatchObject(expected)
  // A partial match ignores extra fields, so the missing wrap needs its own check.
  expect(await read(editDrawing(floating, { wrap: null }))).not.toHaveProperty('imageWrap')
  // Turning back to 0 and false removes the attributes instead of writing zeros, hence the
  // identical string.
  expect(editDrawing(editDrawing(inline, { rotDeg: 30, flipV: true }), { rotDeg: 0, flipV: false })).toBe(inline)
  expect(editDrawing(floating, { zOrder: 5 })).toMatch(/relativeHeight="251658245"/)
})

test('a text box that followed the page and its text gets the size that was set', () => {
  const box = (size: string, percent: string, fit: string): string =>
    `<wp:anchor><wp:extent ${size}/>${percent}</wp:anchor><wps:bodyPr><a:${fit}/></wps:bodyPr>`
  const old = box('cx="1" cy="1"', '<wp14:sizeRelH><wp14:pctWidth>40000</wp14:pctWidth></wp14:sizeRelH><wp14:sizeRelV/>', 'spAutoFit')
  // With a height given, the box must also stop growing with its text.
  expect(editDrawing(old, { widthPx: 100, heightPx: 50 })).toBe(box('cx="952500" cy="476250"', '', 'noAutofit'))
  // Width alone leaves the percent height, the old height and the fit to the text as they were.
  expect(editDrawing(old, { widthPx: 100 })).toBe(box('cx="952500" cy="1"', '<wp14:sizeRelV/>', 'spAutoFit'))
})
