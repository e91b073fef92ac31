/*
 * Checks how formats are read from small pieces of WordprocessingML: paragraphs, toggles,
 * shadings, tables, visible text and whole style parts. Most tests are tables of XML and expected
 * result, run in a loop with the XML as the message, so that a failure names its row. The style
 * tests go through `stylesOf`, which packs the XML into a document and loads it as a real one
 * would be. `toEqual` passes over fields that are undefined, so an expectation lists just what is
 * set.
 */
import { expect, test, vi } from 'vitest'
import { docxBytes, node } from '../../../../test/fakes/docx'
import { loadDocxZip } from '../../package'
import { plainText } from '../text/visible-text'
import { extractParaFormat, ptabDisplayStops } from './paragraph-format'
import { boolProp, underlineProp } from './property-values'
import { shdDisplayFill } from './shading'
import { parseStyles, type Styles } from './styles'
import { borderLinesOf, cellMarginsOf, mergedBorderLinesOf, tableLookOf } from './table-properties'

// The rows hold the less obvious rules. `start` is right in a right-to-left paragraph, `hanging`
// wins over `firstLine` and turns negative, a line of 240.5 is dropped as no whole number, and
// `autoSpace` is off only when both of its switches are. Settings that are explicitly off stay as
// false, since they may have to override a style.
test('the format of a paragraph', () => {
  // In these rows 276 / 240 gives the spacing 1.15, a border size of 12 eighths gives 1.5 points,
  // and half black on white gives 808080. Empty `borders` mean that the last `w:pBdr` took the
  // lines away, which differs from no borders being named.
  for (const [pPr, expected] of [
    ['<w:pStyle w:val="X"/>', undefined],
    ['<w:jc w:val="both"/>', { align: 'justify' }],
    ['<w:jc w:val="thaiDistribute"/>', undefined],
    ['<w:bidi/><w:jc w:val="start"/>', { bidi: true, align: 'right' }],
    ['<w:spacing w:line="276"/>', { lineRawTwips: 276, lineSpacing: 1.15, lineRule: 'auto' }],
    ['<w:spacing w:line="300" w:lineRule="exact"/>', { lineRawTwips: 300, lineRule: 'exact' }],
    ['<w:spacing w:line="0" w:lineRule="atLeast"/>', { lineRawTwips: 0, lineRule: 'atLeast' }],
    ['<w:spacing w:line="240.5" w:before="-20" w:after="0" w:afterAutospacing="on"/>', { spaceAfter: 0, spaceAfterAuto: true }],
    ['<w:ind w:start="-120" w:hanging="360" w:firstLine="720"/>', { indentLeft: -120, indentFirstLine: -360 }],
    ['<w:ind w:firstLine="0"/>', { indentFirstLine: 0 }],
    [
      '<w:pageBreakBefore w:val="false"/><w:keepNext w:val="0"/><w:snapToGrid w:val="off"/><w:widowControl w:val="0"/>',
      { pageBreakBefore: false, keepNext: false, snapToGrid: false, widowControl: false },
    ],
    ['<w:suppressLineNumbers/>', { suppressLineNumbers: true }],
    ['<w:autoSpaceDE w:val="0"/>', undefined],
    ['<w:autoSpaceDE w:val="0"/><w:autoSpaceDN w:val="0"/>', { autoSpace: false }],
    ['<w:shd w:val="pct50" w:color="000000" w:fill="FFFFFF"/>', { shadingFill: 'FFFFFF', shadingDisplay: '808080' }],
    ['<w:pBdr><w:top w:val="single" w:sz="4"/></w:pBdr><w:pBdr><w:top w:val="nil"/></w:pBdr>', { borders: '' }],
    [
      '<w:pBdr><w:left w:val="single"/><w:bottom w:val="single" w:sz="12" w:color="auto"/></w:pBdr>',
      { borders: 'bl', borderLines: { b: { szPt: 1.5 } } },
    ],
    ['<w:pBdr><w:top w:val="double"/></w:pBdr>', { borders: 't', borderLines: { t: { style: 'double' } } }],
    ['<w:tabs><w:tab w:val="start" w:pos="9"/><w:tab w:val="right"/></w:tabs>', { tabStops: [{ pos: 9, val: 'left' }] }],
    ['<w:framePr w:dropCap="drop" w:lines="0"/>', { dropCap: { type: 'drop', lines: 3 } }],
  ] as const) {
    expect(extractParaFormat(node(`<w:pPr>${pPr}</w:pPr>`)), pPr).toEqual(expected)
  }
  // Of three positional tabs just the centred one gives a stop: the one in `w:pPr` is no content
  // of a run, and the left one needs none.
  const tabs =
    '<w:pPr><w:ptab w:alignment="right"/></w:pPr><w:r><w:ptab w:alignment="center" w:leader="dot"/><w:ptab w:alignment="left"/></w:r>'
  // The position 50 goes with `rel`, so it is a share of the width between the margins and not a
  // length in twips.
  expect(ptabDisplayStops(node(`<w:p>${tabs}</w:p>`))).toEqual([{ pos: 50, val: 'center', leader: 'dot', rel: 'margin' }])
})

// The same element is read in two ways. As a toggle, a bare `<w:u/>` is on and `OFF` is off in
// capitals too. As an underline, a bare element draws nothing, while a value other than `none`
// does, even an empty one.
test('toggles and underline', () => {
  for (const [xml, on, underlined] of [
    ['<p/>', false, false],
    ['<p><w:u/></p>', true, false],
    ['<p><w:u w:val="single"/></p>', true, true],
    ['<p><w:u w:val="none"/></p>', false, false],
    ['<p><w:u w:val="OFF"/></p>', false, true],
    ['<p><w:u w:val=""/></p>', true, true],
  ] as const) {
    expect(boolProp(node(xml), 'w:u'), xml).toBe(on)
    expect(underlineProp(node(xml)), xml).toBe(underlined)
  }
})

test('what a shading looks like', () => {
  // The colour is mixed into the fill by the share of the pattern. `pct37` stands for 37.5
  // percent, so green and blue are 255 * 0.625 = 159, or 9F. The thin stripe counts as a quarter:
  // 255 * 0.75 = 191, or BF. An unknown pattern leaves the plain fill, without its `#`.
  for (const [attributes, expected] of [
    ['w:val="pct37" w:color="FF0000" w:fill="FFFFFF"', 'FF9F9F'],
    ['w:val="clear" w:fill="auto"', undefined],
    ['w:val="solid" w:color="auto"', '000000'],
    ['w:val="thinDiagStripe" w:color="000000" w:fill="FFFFFF"', 'BFBFBF'],
    ['w:val="pct500" w:fill="#ffcc00"', 'ffcc00'],
  ] as const) {
    expect(shdDisplayFill(node(`<w:shd ${attributes}/>`)), attributes).toBe(expected)
  }
})

test('borders, margins and look of tables', () => {
  // `w:start` and `w:left` name the same side, and here the single line of `w:left` wins. A size
  // of 0 and a border without a style are left out.
  const borders = '<w:start w:val="double"/><w:left w:val="single" w:sz="0" w:color="#ff0000"/><w:top/><w:insideH w:val="dotted" w:sz="4"/>'
  const lines = { left: { style: 'single', color: 'ff0000' } }
  // The flag decides about inner lines: with false `insideH` is missing, with true below it is
  // there.
  expect(borderLinesOf(node(`<x>${borders}</x>`), false)).toEqual(lines)
  // Repeated border elements merge side by side: the second one replaces the left line with `nil`,
  // while `insideH` from the first survives.
  const twice = `<w:tblBorders>${borders}</w:tblBorders><w:tblBorders><w:left w:val="nil"/></w:tblBorders>`
  expect(mergedBorderLinesOf(node(`<x>${twice}</x>`), 'w:tblBorders', true)).toEqual({
    left: { style: 'nil' },
    insideH: { style: 'dotted', szEighths: 4 },
  })
  // A width in percent is dropped, one without a type is read as twips, and 0 is kept as a margin
  // that was really set.
  expect(cellMarginsOf(node('<x><w:top w:w="5" w:type="pct"/><w:left w:w="0"/><w:end w:w="7" w:type="dxa"/></x>'))).toEqual({
    left: 0,
    right: 7,
  })

  // Also the look of a table that says nothing. `04A0` spells out the same: 0020 is the first row,
  // 0080 the first column and 0400 switches off banded columns.
  const look = { firstRow: true, lastRow: false, firstColumn: true, lastColumn: false, bandedRows: true, bandedColumns: false }
  expect(tableLookOf(undefined)).toEqual(look)
  expect(tableLookOf(node('<x><w:tblLook w:val="04A0"/></x>'))).toEqual(look)
  // Attributes win over the bits. `0000` alone would clear the first row, which `w:firstRow`
  // brings back. Rows stay banded because the bit that forbids it is not set.
  expect(tableLookOf(node('<x><w:tblLook w:val="0000" w:firstRow="1" w:noVBand="1"/></x>'))).toEqual({
    ...look,
    firstColumn: false,
  })
})

test('visible text keeps cells apart and finds its way through damaged tags', () => {
  // Entities are decoded once, so `&amp;#65;` ends as the text `&#65;` and not as A. Deleted text
  // and tabs are left out, and so is text whose closing tag is missing.
  for (const [xml, expected] of [
    ['<w:tc><w:t>a</w:t></w:tc><w:tc/><w:tc></w:tc><w:tc><w:t xml:space="preserve"> &amp;#65;&#x42;</w:t></w:tc>', 'a  &#65;B'],
    ['<w:tc></w:tc><w:tc><w:t>b</w:t><w:t/><w:delText>c</w:delText><w:tab/><w:t>d</w:t></w:tc>', 'bd'],
    ['<w:t>a</w:t><w:t>b', 'a'],
  ] as const) {
    expect(plainText(xml)).toBe(expected)
  }
  // No `w:t` is ever closed here. The many repeats would make a search that runs to the end for
  // each opening tag take very long.
  expect(plainText('<w:t>x</w:p>'.repeat(100_000))).toBe('')
})

/**
 * The theme fonts are fixed as M and N, so that a font taken from the theme could be told from one
 * named in the XML.
 */
async function stylesOf(content: string): Promise<Styles> {
  return parseStyles(
    await loadDocxZip(await docxBytes('', { 'word/styles.xml': `<w:styles>${content}</w:styles>` })),
    {},
    { major: 'M', minor: 'N' },
  )
}

const style = (id: string, content: string, type = 'paragraph'): string =>
  `<w:style w:type="${type}" w:styleId="${id}">${content}</w:style>`

// Covers inheritance over several steps, a ring of styles that name each other as base, and linked
// styles. The ring has to end, with both members getting the formats of both.
test('styles inherit, switch off and link', async () => {
  // `Child` sets bold, indents and numbering to 0 in order to undo its base. Level 9 in `Body`
  // ends the heading that it would inherit. `Subclause` names just a level and takes the number 3
  // from `Clause`. `Lost` is of a type that is not kept.
  const { styles } = await stylesOf(
    style(
      'Titre3',
      '<w:name w:val="heading 3"/><w:rPr><w:b/><w:sz w:val="24"/></w:rPr><w:pPr><w:ind w:left="100" w:firstLine="700"/></w:pPr>',
    ) +
      style(
        'Child',
        '<w:basedOn w:val="Titre3"/><w:rPr><w:b w:val="0"/></w:rPr><w:pPr><w:numPr><w:numId w:val="0"/></w:numPr><w:ind w:left="0" w:firstLine="0"/></w:pPr>',
      ) +
      style('Body', '<w:basedOn w:val="Child"/><w:pPr><w:outlineLvl w:val="9"/><w:jc w:val="distribute"/></w:pPr>') +
      style('Grandchild', '<w:basedOn w:val="Body"/>') +
      style('Clause', '<w:pPr><w:numPr><w:numId w:val="3"/></w:numPr></w:pPr>') +
      style('Subclause', '<w:basedOn w:val="Clause"/><w:pPr><w:numPr><w:ilvl w:val="1"/></w:numPr></w:pPr>') +
      style('Quote', '<w:basedOn w:val="Subclause"/>') +
      style('Ring', '<w:basedOn w:val="Ring2"/><w:rPr><w:i/></w:rPr>') +
      style('Ring2', '<w:basedOn w:val="Ring"/><w:rPr><w:b/></w:rPr>') +
      style('normal', '') +
      style('Para', '<w:link w:val="Char"/><w:rPr><w:b/></w:rPr>') +
      style('Char', '<w:rPr><w:sz w:val="24"/></w:rPr>', 'character') +
      style('Lost', '', 'numbering'),
  )
  // Name and type are dropped so that the expectation shows just what was worked out. The order is
  // that of the XML.
  const shown = Array.from(styles.values(), ({ name: _name, type: _type, ...info }) => info)
  const flush = { indentLeftTwips: 0, indentFirstLineTwips: 0 }
  // The heading level of `Titre3` comes from its name, `heading 3`, as its id says nothing in
  // English. `Para` and `Char` each end up with bold and size 24, because a link shares formats in
  // both directions.
  expect(shown).toEqual([
    {
      styleId: 'Titre3',
      headingLevel: 3,
      display: { bold: true, sizeHalfPoints: 24, indentLeftTwips: 100, indentFirstLineTwips: 700 },
    },
    { styleId: 'Child', headingLevel: 3, display: { bold: false, sizeHalfPoints: 24, ...flush }, numPr: 'none' },
    { styleId: 'Body', display: { bold: false, sizeHalfPoints: 24, ...flush, align: 'justify' }, numPr: 'none' },
    { styleId: 'Grandchild', display: { bold: false, sizeHalfPoints: 24, ...flush, align: 'justify' }, numPr: 'none' },
    { styleId: 'Clause', numPr: { numId: '3', ilvl: 0 } },
    { styleId: 'Subclause', numPr: { numId: '3', ilvl: 1 } },
    { styleId: 'Quote', numPr: { numId: '3', ilvl: 1 } },
    { styleId: 'Ring', display: { italic: true, bold: true } },
    { styleId: 'Ring2', display: { italic: true, bold: true } },
    { styleId: 'normal', isDefault: true },
    { styleId: 'Para', display: { bold: true, sizeHalfPoints: 24 } },
    { styleId: 'Char', display: { bold: true, sizeHalfPoints: 24 }, linkedCharShell: true },
  ])
})

// The `nil` line at the top leaves no letter in `borders`, and a size of 8 eighths is 1 point.
test('styles draw lines around paragraphs and raise text', async () => {
  const { styles } = await stylesOf(
    style('Title', '<w:pPr><w:pBdr><w:top w:val="nil"/><w:bottom w:val="single" w:sz="8" w:color="4F81BD"/></w:pBdr></w:pPr>') +
      style('Raised', '<w:rPr><w:vertAlign w:val="superscript"/></w:rPr>', 'character'),
  )
  expect(Array.from(styles.values(), ({ display }) => display)).toEqual([
    { borders: 'b', borderLines: { b: { color: '4F81BD', szPt: 1 } } },
    { vertAlign: 'superscript' },
  ])
})

test('table styles merge region by region, document defaults follow the language', async () => {
  const region = (type: string, content: string): string => `<w:tblStylePr w:type="${type}">${content}</w:tblStylePr>`
  const fill = (color: string): string => `<w:tcPr><w:shd w:fill="${color}"/></w:tcPr>`
  // `Own` changes just the fill of the first row. The rest of that region and the band must come
  // from `Base`, so regions merge field by field and are not replaced whole.
  const { styles, docDefaults } = await stylesOf(
    `<w:docDefaults><w:rPrDefault><w:rPr><w:b w:val="on"/><w:lang w:val="en" w:eastAsia="ja-JP"/></w:rPr></w:rPrDefault></w:docDefaults>` +
      style(
        'Base',
        region(
          'firstRow',
          `<w:pPr><w:jc w:val="center"/><w:ind w:right="374"/></w:pPr><w:rPr><w:b/><w:i/></w:rPr><w:trPr><w:tblHeader/></w:trPr>${fill('FF0000')}`,
        ) + region('band1Horz', fill('EEEEEE')),
        'table',
      ) +
      style('Own', `<w:basedOn w:val="Base"/>${region('firstRow', fill('00FF00'))}<w:pPr><w:spacing w:line="259"/></w:pPr>`, 'table'),
  )
  // 259 / 240 is 1.079, rounded to 1.08.
  expect(styles.get('Own')!.tableDisplay).toEqual({
    firstRow: { bold: true, italic: true, paraJc: 'center', paraIndent: { rightTwips: 374 }, isHeader: true, fill: '00FF00' },
    band1Fill: 'EEEEEE',
    paraSpacing: { lineRule: 'auto', lineRawTwips: 259, lineSpacing: 1.08 },
  })
  // No font is named, so `ja-JP` chooses the East Asian one and no `asciiFont` is set.
  expect(docDefaults).toEqual({ bold: true, lang: 'en', eastAsiaFont: 'MS Mincho' })
})

// The last row has no `w:docDefaults` at all, and the language of the default paragraph style
// still has to arrive in the result.
test('the language of a document is that of the style of all text, where that names one', async () => {
  const english = '<w:docDefaults><w:rPrDefault><w:rPr><w:lang w:val="en-US"/></w:rPr></w:rPrDefault></w:docDefaults>'
  const normal = `<w:style w:type="paragraph" w:default="1" w:styleId="Normal"><w:name w:val="Normal"/><w:rPr><w:lang w:val="pt-PT"/></w:rPr></w:style>`
  for (const [styles, lang] of [
    [english, 'en-US'],
    [english + normal, 'pt-PT'],
    [normal, 'pt-PT'],
  ] as const) {
    expect((await stylesOf(styles)).docDefaults).toEqual({ lang })
  }
})

// `<w:style>` is never closed, so the part cannot be parsed. Loading must go on regardless.
test('a damaged styles part leaves a document without styles, with a warning', async () => {
  // Keeps the expected warning out of the test output and records it for the check below.
  const warn = vi.spyOn(console, 'warn').mockImplementation(() => {})
  expect(await stylesOf('<w:style>')).toEqual({ styles: new Map() })
  expect(warn.mock.calls[0]![0]).toBe('styles.xml unparseable, styles degraded to empty:')
  warn.mockRestore()
})
