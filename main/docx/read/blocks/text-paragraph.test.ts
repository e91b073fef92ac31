/*
 * Feeds small pieces of WordprocessingML to buildTextParagraph and compares the block that comes
 * back, mostly through one helper that wraps properties and content in a paragraph. The cases
 * share one context with three styles and one list, so their expectations rest on those
 * definitions. The later tests leave the helper aside: they cut content controls, look up sections
 * by offset, and read a paragraph with pictures against a context that has media.
 */
import { expect, test } from 'vitest'
import { runContext } from '../../../../test/fakes/docx'
import { ZipArchive } from '../../../files/zip'
import type { BuildContext, DocRun, NumberingDefinition, StyleInfo } from '../../model'
import { sectionSettingsFromXml } from '../../parts/sections'
import { sectionLookup, sectionsOf } from '../text/section-lookup'
import { parseSdtBlock, parseSdtTable, splitSdtParts } from './content-controls'
import { buildTextParagraph } from './text-paragraph'

const style = (styleId: string, info: Partial<StyleInfo>): [string, StyleInfo] => [
  styleId,
  { styleId, name: styleId, type: 'paragraph', ...info },
]
/**
 * Only level 0 is defined, as a bullet, while `numFormats` in the context calls the same list
 * ordered. The cases below rely on that split: level 0 gives a bullet, levels 1 and 2 give
 * ordered.
 */
const bullets: NumberingDefinition = {
  numId: '5',
  abstractNumId: '0',
  levels: new Map([[0, { numFmt: 'bullet', lvlText: '', start: 1 }]]),
  startOverrides: new Map(),
}
const context: BuildContext = {
  ...runContext({
    styles: new Map([
      style('Heading2', { headingLevel: 2 }),
      style('Numbered', { numPr: { numId: '5', ilvl: 1 } }),
      style('Secret', { display: { vanish: true } }),
    ]),
  }),
  zip: new ZipArchive(),
  numFormats: new Map([['5', 'ordered']]),
  numbering: new Map([['5', bullets]]),
  chartParts: new Map(),
  mediaByRid: new Map(),
  externalTxbxByRid: new Map(),
  // The offset is ignored, so no result in these cases depends on where a paragraph stands.
  sectionAt: () => sectionSettingsFromXml(''),
}
/**
 * Leaves out the three fields that are passed in, so that `toEqual` can compare all that was read.
 */
const read = (pPr: string, content = '<w:r><w:t>x</w:t></w:r>'): object => {
  // An empty `pPr` leaves the whole element out instead of writing an empty one.
  const xml = `<w:p>${pPr && `<w:pPr>${pPr}</w:pPr>`}${content}</w:p>`
  const {
    id: _id,
    docxIndex: _index,
    originalXml: _xml,
    ...block
  } = buildTextParagraph({ id: 'b0', docxIndex: 0, originalXml: xml }, xml, context)
  return block
}
const pStyle = (id: string): string => `<w:pStyle w:val="${id}"/>`
/**
 * Either half can be missing: `numPr('', '2')` names only a level and takes its list from the
 * style, `numPr('0')` names only a list.
 */
const numPr = (numId: string, ilvl = ''): string =>
  `<w:numPr>${ilvl && `<w:ilvl w:val="${ilvl}"/>`}${numId && `<w:numId w:val="${numId}"/>`}</w:numPr>`

test('headings and list items, by the paragraph itself or by its style', () => {
  // What the paragraph says goes before its style: outline level 9 undoes Heading2, and list 0
  // undoes the list of Numbered. Outline levels count from 0, so 0 is heading level 1. A list
  // makes a listItem even of a heading style, and an unknown list falls back to bullets.
  for (const [pPr, expected] of [
    [pStyle('Heading2'), { type: 'heading', level: 2 }],
    [pStyle('heading7'), { type: 'heading', level: 7 }],
    [`${pStyle('Heading2')}<w:outlineLvl w:val="9"/>`, { type: 'paragraph' }],
    ['<w:outlineLvl w:val="0"/>', { type: 'heading', level: 1 }],
    [pStyle('Heading2') + numPr('5'), { type: 'listItem', list: { kind: 'bullet', numId: '5', ilvl: 0 } }],
    [pStyle('Numbered'), { type: 'listItem', list: { kind: 'ordered', numId: '5', ilvl: 1 } }],
    [pStyle('Numbered') + numPr('', '2'), { type: 'listItem', list: { kind: 'ordered', numId: '5', ilvl: 2 } }],
    [pStyle('Numbered') + numPr('0'), { type: 'paragraph' }],
    [numPr('missing'), { type: 'listItem', list: { kind: 'bullet', numId: 'missing', ilvl: 0 } }],
  ] as const) {
    // Absent fields become undefined here, which `toEqual` treats as missing, so the short
    // expectations also prove that there is no level or list.
    const { type, level, list } = read(pPr) as { type?: string; level?: number; list?: object }
    expect({ type, level, list }, pPr).toEqual(expected)
  }
})

test('hidden paragraphs stay unless they hold what must be found', () => {
  const hidden = { type: 'passthrough', label: 'Hidden paragraph', invisibleMarker: true }
  const mark = '<w:rPr><w:vanish/></w:rPr>'
  // A hidden style is overruled by a bookmark, a list number or a run that turns `w:vanish` off. A
  // hidden mark alone hides the paragraph only while no run shows anything: a tab stop among the
  // properties does not count, a tab character in a run does.
  for (const [pPr, content, isHidden] of [
    [pStyle('Secret'), '<w:r><w:t>x</w:t></w:r>', true],
    [pStyle('Secret'), '<w:bookmarkStart w:id="1" w:name="x"/>', false],
    [pStyle('Secret') + numPr('5'), '', false],
    [pStyle('Secret'), '<w:r><w:rPr><w:vanish w:val="0"/></w:rPr><w:t>x</w:t></w:r>', false],
    [mark, '', true],
    [`${mark}<w:tabs><w:tab w:pos="1"/></w:tabs>`, '<w:r/>', true],
    [mark, '<w:r><w:tab/></w:r>', false],
    [mark, '<w:r><w:t>x</w:t></w:r>', false],
    ['<w:rPr><w:vanish/><w:specVanish/></w:rPr>', '', false],
  ] as const) {
    const block = read(pPr, content)
    if (isHidden) expect(block).toEqual(hidden)
    else expect(block).not.toEqual(hidden)
  }
})

test('bookmarks, comments, moves and changes of the whole paragraph', () => {
  // The name serves as id too, so start and end pair up without a counter.
  const bookmark = (name: string): string => `<w:bookmarkStart w:id="${name}" w:name="${name}"/><w:bookmarkEnd w:id="${name}"/>`
  expect(read('', bookmark('_Toc1') + bookmark('A&amp;B') + bookmark('A&amp;B'))).toMatchObject({
    hiddenBookmarks: ['_Toc1'],
    bookmarks: ['A&B'],
  })
  // Comment 3 begins and ends here, comment 4 only begins. With no run and no reference, just 4 is
  // reported; the reference further down brings 3 back as both a start and an end, after 4.
  const range = '<w:commentRangeStart w:id="3"/><w:commentRangeEnd w:id="3"/><w:commentRangeStart w:id="4"/>'
  expect(read('', range)).toEqual({ type: 'paragraph', runs: [], commentStarts: ['4'] })
  const reference = '<w:r><w:commentReference w:id="3"/></w:r>'
  expect(read('', range + reference)).toEqual({ type: 'paragraph', runs: [], commentStarts: ['4', '3'], commentEnds: ['3'] })
  expect(read('', '<w:moveTo w:author="A"><w:r><w:t>x</w:t></w:r></w:moveTo>')).toMatchObject({ moveRevision: 'to' })

  // The old properties are nested inside the current ones, so a reader that looked too deep would
  // take "right" for the alignment of today. `rawPPr` must still hold both.
  const change = `<w:jc w:val="center"/><w:pPrChange w:author="A" w:id="1"><w:pPr>${pStyle('Heading2')}<w:jc w:val="right"/></w:pPr></w:pPrChange>`
  expect(read(change)).toMatchObject({
    format: { align: 'center' },
    rawPPr: `<w:pPr>${change}</w:pPr>`,
    pPrChangeInfo: { author: 'A', id: '1', old: { align: 'right', styleId: 'Heading2', type: 'docHeading', level: 2 } },
  })
  // A deleted mark alone leaves the text standing and is told as `paraMarkDel`. Once the run is
  // deleted too, by the same author and date, the deletion belongs to the whole block and the run
  // no longer carries its own.
  const deletedMark = '<w:rPr><w:del w:author="A" w:date="D"/></w:rPr>'
  expect(read(deletedMark)).toMatchObject({ paraMarkDel: { author: 'A', date: 'D' }, runs: [{ text: 'x' }] })
  expect(read(deletedMark, '<w:del w:author="A" w:date="D"><w:r><w:delText>x</w:delText></w:r></w:del>')).toEqual({
    type: 'paragraph',
    blockRevision: { kind: 'del', author: 'A', date: 'D' },
    runs: [{ text: 'x' }],
  })
})

test('an empty paragraph keeps the size of its mark, positional tabs become stops', () => {
  expect(read('<w:rPr><w:sz w:val="28"/></w:rPr>', '')).toMatchObject({ format: { emptyRunSizeHalfPoints: 28 } })
  // The last run has an empty size, so the size is taken from the run before it, 20 half-points or
  // 10 points.
  const lastSize = '<w:r><w:rPr><w:sz w:val="20"/><w:rFonts w:hAnsi="F"/></w:rPr></w:r><w:r><w:rPr><w:sz w:val=""/></w:rPr></w:r>'
  expect(read('', lastSize)).toMatchObject({ format: { emptyRunSizeHalfPoints: 20, emptyRunFontFamily: 'F' } })
  // Two positional tabs with the same alignment share one stop.
  expect(read('', '<w:r><w:ptab w:alignment="right"/><w:ptab w:alignment="right"/></w:r>')).toMatchObject({
    format: { tabStops: [{ pos: 100, val: 'right', rel: 'margin' }] },
  })
})

test('XML that is no paragraph is carried over with its text', () => {
  const block = (xml: string): object => buildTextParagraph({ id: 'b0', docxIndex: 0, originalXml: xml }, xml, context)
  // The closing tag does not match, so parsing fails; the next case parses well but has no `w:p`
  // at its top. The labels tell the two apart, and both keep the text.
  expect(block('<w:p><w:t>x</w:t></w:q>')).toMatchObject({ type: 'passthrough', label: 'Paragraph', previewText: 'x' })
  expect(block('<w:q><w:t>x</w:t></w:q>')).toMatchObject({ type: 'passthrough', label: 'Unknown paragraph', previewText: 'x' })
})

test('a content control is cut into parts that give it back whole', () => {
  const open = '<w:sdt><w:sdtPr><w:alias w:val="x"/></w:sdtPr><w:sdtContent>'
  const close = '</w:sdtContent></w:sdt>'
  const nested = `${open}<w:bookmarkStart/>${open}<w:p>1</w:p><w:x/>${close}<w:tbl><w:p/></w:tbl> ${close}`
  // The parts must join up to the input without gaps, while the child ranges hold only the
  // paragraph and the table. The bookmark, `w:x` and the space therefore fall to the wrapping
  // around a child.
  const parts = splitSdtParts(nested)!
  expect(parts.map(part => nested.slice(part.start, part.end)).join('')).toBe(nested)
  expect(parts.map(part => nested.slice(part.childStart, part.childEnd))).toEqual(['<w:p>1</w:p>', '<w:tbl><w:p/></w:tbl>'])

  // One paragraph leaves nothing to split, and the control inside it does not count as a part.
  // Whatever stands before the paragraph goes into `openXml`, so opening, child and closing give
  // the input back.
  const single = `${open}<w:x/><w:p><w:sdt><w:sdtContent>1</w:sdtContent></w:sdt></w:p>${close}`
  expect(splitSdtParts(single)).toBeUndefined()
  expect(parseSdtBlock(single)).toEqual({
    pXml: '<w:p><w:sdt><w:sdtContent>1</w:sdtContent></w:sdt></w:p>',
    shell: { alias: 'x', tag: '', controlType: 'text', openXml: `${open}<w:x/>`, closeXml: close },
  })
  expect(parseSdtTable(`${open}<w:x/><w:tbl><w:p/></w:tbl>${close}`)).toEqual({
    tableXml: '<w:tbl><w:p/></w:tbl>',
    shell: { alias: 'x', tag: '', controlType: 'text', openXml: `${open}<w:x/>`, closeXml: close },
  })
  // A table inside a paragraph is not a direct child of the control, so it is not taken.
  expect(parseSdtTable(`${open}<w:p><w:tbl/></w:p>${close}`)).toBeUndefined()
  expect(splitSdtParts('<w:sdt/>')).toBeUndefined()
})

test('a place belongs to the section that ends after it', () => {
  const section = (width: number, inner = ''): string => `<w:sectPr><w:pgSz w:w="${width}"/>${inner}</w:sectPr>`
  // The width 9 sits in a tracked change and must not count as a section of its own.
  const xml = `abc<w:sectPrChange/>${section(1, `<w:sectPrChange>${section(9)}</w:sectPrChange>`)}def${section(2)}ghi`
  const sectionAt = sectionLookup(sectionsOf(xml))
  // "ghi" stands after the last section properties and still gets the last section, hence the
  // second 2.
  expect(['abc', 'def', 'ghi'].map(place => sectionAt(xml.indexOf(place)).pageWidth)).toEqual([1, 2, 2])
  // With no sections at all the usual page applies: 12,240 twentieths of a point, or 8.5 inches.
  expect(sectionLookup([])(7).pageWidth).toBe(12_240)
})

test('pictures that must not overlap move below each other', async () => {
  // An extent of 952,500 EMU is 100 pixels at 9,525 EMU each.
  const picture = (id: number, allowOverlap: string): string =>
    `<w:r><w:drawing><wp:anchor allowOverlap="${allowOverlap}"><wp:extent cx="952500" cy="952500"/><wp:wrapSquare/><a:blip r:embed="r${id}"/></wp:anchor></w:drawing></w:r>`
  const xml = `<w:p>${picture(1, '1')}${picture(2, '0')}</w:p>`
  const withMedia = {
    ...context,
    mediaByRid: new Map([
      ['r1', 'data:1'],
      ['r2', 'data:2'],
    ]),
  }
  const block = buildTextParagraph({ id: 'b0', docxIndex: 0, originalXml: xml }, xml, withMedia)
  const { runs } = block as { runs: DocRun[] }
  // Only the second picture forbids overlap, so only it moves: to 102 pixels, the height of the
  // first and 2 more, and it no longer wraps text.
  expect(runs.map(({ image }) => [image!.wrap, image!.offsetXEmu, image!.offsetYEmu])).toEqual([
    ['square-left', undefined, undefined],
    ['front', 0, 102 * 9525],
  ])
})
