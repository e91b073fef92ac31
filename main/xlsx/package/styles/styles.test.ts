/*
 * Checks that changes to cell formats produce the right stylesheet text, and that the stylesheet
 * part and the short date pattern are found or made correctly. Most tests build a small stylesheet
 * from the constants below, pass changes to a `StylesheetEditor` and compare the indexes it
 * returns with what it serializes. The package test works on `PackageEditor` over an in-memory
 * source instead, and reads the outcome from its plan. Each test makes its own editors, so no
 * state passes from one test to another.
 */
import { expect, test } from 'vitest'
import type { WorkbookStyleEdit } from '../../contract'
import { readRoot } from '../../../office-graphics/markup'
import { PackageEditor } from '../../../office-graphics/package'
import { memorySource } from '../../../../test/fakes/memory-source'
import { shortDatePatternForSystemLocale } from '../../number-format'
import { addDefaultStylesheet, stylesheetPath } from './default-stylesheet'
import { StylesheetEditor } from './stylesheet'

/**
 * Has both a theme colour and a scheme, so that a test can see either one disappear when the
 * colour or the family changes.
 */
const FONT = '<font><sz val="11"/><color theme="1"/><name val="Calibri"/><scheme val="minor"/></font>'
/**
 * The first format is plain. The second carries a border, an alignment and a protection, so that a
 * change to one of them shows whether the others survive.
 */
const FORMATS = [
  '<xf numFmtId="0" fontId="0" fillId="0" borderId="0" xfId="0"/>',
  '<xf numFmtId="0" fontId="0" fillId="0" borderId="1" applyAlignment="1"><alignment wrapText="true" indent="2" shrinkToFit="1"/><protection locked="0"/></xf>',
]
/**
 * `numFmts` goes before the fonts and `rest` after the cell styles, which are their places in the
 * schema's order. The attribute `x:known` stands for one that the editor has no use for.
 */
const sheet = (rest = '', numFmts = ''): string =>
  `<styleSheet>${numFmts}<fonts count="1" x:known="1">${FONT}</fonts><fills count="1"><fill/></fills>` +
  `<borders count="2"><border/><border diagonalUp="1"><left style="thin"/><diagonal/></border></borders><cellStyleXfs><xf/></cellStyleXfs><cellXfs count="2">${FORMATS.join('')}</cellXfs>` +
  `<cellStyles/>${rest}</styleSheet>`

/** The format that a change makes, and the entries that it added to each section. */
function apply(delta: WorkbookStyleEdit, base = 0, xml = sheet()): { format: string; added: string } {
  const editor = new StylesheetEditor(xml)
  const index = editor.resolveStyle(base, delta)
  const written = editor.serialize()
  // The written text goes through a second editor, so it must also be readable again. The pattern
  // wants a space after `xf`, which skips the bare `<xf/>` of `cellStyleXfs`; otherwise every
  // index would be off by one.
  const formats = [...new StylesheetEditor(written).serialize().matchAll(/<xf [^>]+?(?:\/>|>.*?<\/xf>)/g)].map(([text]) => text)
  const added = [...written.matchAll(/<(?:font|fill|border|numFmt)(?: [^>]*?)?(?:\/>|>.*?<\/(?:font|fill|border)>)/g)].map(([text]) => text)
  // Entries whose text was in the input already are left out, so an empty text means that nothing
  // new was needed.
  return { format: formats[index]!, added: added.filter(text => !xml.includes(text)).join('') }
}

// Each row holds the change, the index of the base format, the expected format and the added
// entries. Base 9 lies beyond the two formats and is expected to act like format 0. The last row
// sets a rotation of 0 where there was none, and must come out as the first format unchanged.
test('a change makes the format that keeps everything it does not name', () => {
  for (const [delta, base, format, added] of [
    [
      { bold: true, fontFamily: 'A & B', fontColor: null },
      0,
      '<xf numFmtId="0" fontId="1" fillId="0" borderId="0" xfId="0" applyFont="1"/>',
      '<font><b/><name val="A &amp; B"/><sz val="11"/></font>',
    ],
    [{ underlineStyle: 'double' }, 0, /fontId="1"/, `<font><u val="double"/>${FONT.slice(6)}`],
    [
      { fillColor: '#1f4e79', numberFormat: '"R$"0' },
      0,
      '<xf numFmtId="164" fontId="0" fillId="1" borderId="0" xfId="0" applyNumberFormat="1" applyFill="1"/>',
      '<numFmt numFmtId="164" formatCode="&quot;R$&quot;0"/><fill><patternFill patternType="solid"><fgColor rgb="FF1F4E79"/><bgColor indexed="64"/></patternFill></fill>',
    ],
    [
      { borderTop: { style: 'thick', color: '#ff0000' }, indent: 0, textRotation: 255 },
      1,
      '<xf numFmtId="0" fontId="0" fillId="0" borderId="2" applyBorder="1" applyAlignment="1" applyProtection="1"><alignment wrapText="1" textRotation="255" shrinkToFit="1"/><protection locked="0"/></xf>',
      '<border diagonalUp="1"><left style="thin"/><top style="thick"><color rgb="FFFF0000"/></top><diagonal/></border>',
    ],
    [
      { borderLeft: null, protectionLocked: true, wrapText: false },
      1,
      /borderId="2".*<alignment indent="2" shrinkToFit="1"\/><\/xf>$/,
      '<border diagonalUp="1"><left/><diagonal/></border>',
    ],
    [
      { numberFormat: 'm/d/yyyy', fillColor: null },
      9,
      '<xf numFmtId="14" fontId="0" fillId="0" borderId="0" xfId="0" applyNumberFormat="1"/>',
      '',
    ],
    [{ textRotation: 0 }, 0, FORMATS[0]!, ''],
  ] as [WorkbookStyleEdit, number, string | RegExp, string][]) {
    const made = apply(delta, base)
    if (typeof format === 'string') expect(made, JSON.stringify(delta)).toEqual({ format, added })
    else expect(made).toEqual({ format: expect.stringMatching(format), added })
  }
})

test('formats are shared, and the text of the stylesheet changes only where a section grew', () => {
  // The stored code spells its point as a character reference. It has to count as `0.0`, which is
  // why 170 is expected for that code further down.
  const xml = sheet('<tableStyles/><extLst/>', '<numFmts count="1"><numFmt numFmtId="170" formatCode="0&#46;0"/></numFmts>')
  const editor = new StylesheetEditor(xml)
  expect([editor.changed, editor.serialize()]).toEqual([false, xml])
  const bold = editor.resolveStyle(0, { bold: true, borderTop: { style: 'thin' } })
  // The order of the fields in a change must not matter: the same content gives the same index.
  expect(editor.resolveStyle(0, { borderTop: { style: 'thin' }, bold: true })).toBe(bold)
  expect(editor.resolveStyle(0, { bold: true, borderTop: { style: 'thick' } })).not.toBe(bold)
  const red = editor.resolveStyle(0, { fillColor: '#ff0000' })
  // Undefined keeps the red fill and null removes it, so the two results have to differ.
  expect(editor.resolveStyle(red, { fillColor: undefined, bold: true })).not.toBe(editor.resolveStyle(red, { fillColor: null, bold: true }))
  // `0.0` finds the stored 170. `0.000` is new and takes 171, the next id, and asking again
  // returns 171 instead of 172.
  expect([editor.internNumberFormat('0.0'), editor.internNumberFormat('0.000'), editor.internNumberFormat('0.000')]).toEqual([
    170, 171, 171,
  ])
  expect([editor.internDxf('<dxf/>'), editor.internDxf('<dxf/>')]).toEqual([0, 0])
  const written = editor.serialize()
  // The count follows the new font, and `x:known` is no longer on the tag of a section that was
  // rewritten.
  expect(written).toContain('<fonts count="2"><font>')
  // A section that did not exist is put at its place in the schema's order, between `cellStyles`
  // and `tableStyles`.
  expect(written).toContain('<cellStyles/><dxfs count="1"><dxf/></dxfs><tableStyles/><extLst/>')
  expect(written).toContain('<fills count="2"><fill/>')
})

test('a date that reads alike for everybody stays so for readers whose own dates look the same', () => {
  // The second argument is the reader's short date. Built-in format 14 follows the reader's
  // region, so a stored code that only looks the same must keep its own id, 170. Without a stored
  // one, as in the second case, 14 is the answer.
  const fixed = new StylesheetEditor(
    sheet('', '<numFmts count="1"><numFmt numFmtId="170" formatCode="dd/mm/yyyy"/></numFmts>'),
    'dd/mm/yyyy',
  )
  expect(fixed.internNumberFormat('dd/mm/yyyy')).toBe(170)
  expect(new StylesheetEditor(sheet(), 'dd/mm/yyyy').internNumberFormat('dd/mm/yyyy')).toBe(14)
})

test('a stylesheet that lacks what formats stand on gets it with its first new format', () => {
  const spaced = '<styleSheet xml:space="preserve"/>'
  const unused =
    '<styleSheet><numFmts count="1"><numFmt numFmtId="164" formatCode="0.0"/></numFmts><fonts/><cellXfs count="0"/></styleSheet>'
  // Four ways to lack the base: a root that closes itself, one with only white space, sections
  // that are there but empty, and a single missing section.
  for (const xml of [spaced, '<styleSheet> </styleSheet>', unused, sheet().replace(/<borders.*<\/borders>/, '')]) {
    const editor = new StylesheetEditor(xml)
    const format = editor.resolveStyle(0, { bold: true, borderTop: { style: 'thin' } })
    const { children = [] } = readRoot(editor.serialize()) ?? {}
    const written = editor.serialize()
    // These two occur in only some of the inputs, so they are left out to let one expected list
    // serve all four.
    const sections = children.map(({ name }) => name).filter(name => !['numFmts', 'cellStyles'].includes(name))
    expect(sections, xml).toEqual(['fonts', 'fills', 'borders', 'cellStyleXfs', 'cellXfs'])
    // The empty base border has to come first, since formats that name border 0 rely on it; the
    // new one is then number 1.
    expect(written, xml).toMatch(/<borders count="2"><border\/><border><top style="thin"\/><\/border><\/borders>/)
    // The returned index must point at a format that was written, so there have to be more formats
    // than its value.
    expect(written.match(/<cellXfs.*<\/cellXfs>/)?.[0].match(/<xf /g)?.length, xml).toBeGreaterThan(format)
  }
})

test('a package without a stylesheet gets one, under an id that no new sheet will take', async () => {
  const rels = (entries: string) => `<Relationships>${entries}</Relationships>`
  const source = (entries: string) => memorySource({ 'xl/_rels/workbook.xml.rels': rels(entries), '[Content_Types].xml': '<Types/>' })
  // The highest stored id is 3 and `rId4` is reserved for a sheet, so the stylesheet is expected
  // to take `rId5`.
  const editor = new PackageEditor(source('<Relationship Id="rId3" Type="t" Target="x"/>'), 'workbook')
  await addDefaultStylesheet(editor, ['rId4'])
  const plan = editor.toPlan()
  expect(plan.addedEntries).toEqual(['xl/styles.xml'])
  expect(plan.replaced.get('xl/_rels/workbook.xml.rels')).toMatch(/Id="rId5" Type="[^"]*\/styles" Target="styles.xml"/)
  expect(plan.replaced.get('[Content_Types].xml')).toContain('PartName="/xl/styles.xml"')
  // The default stylesheet holds one format, number 0, so the first new one is 1.
  expect(new StylesheetEditor(String(plan.added.get('xl/styles.xml'))).resolveStyle(0, { bold: true })).toBe(1)

  // A target with a leading slash counts from the root of the package, not from the folder of the
  // workbook, and the path is returned without that slash.
  const elsewhere = new PackageEditor(source('<Relationship Id="rId1" Type="x/styles" Target="/xl/looks.xml"/>'), 'workbook')
  expect(await stylesheetPath(elsewhere)).toBe('xl/looks.xml')
})

test('the short date follows the region of the system, or a language that is written otherwise', () => {
  // The third item is a language. `en-PT` shows that the region decides, not the language before
  // it. A bare `en` and an unreadable locale both give the American pattern. A language other than
  // the locale's own brings its own pattern, while `fr` with `fr-CH` keeps the Swiss dots.
  for (const [locale, pattern, language] of [
    ['en-US', 'm/d/yyyy'],
    ['en-PT', 'dd/mm/yyyy'],
    ['pt-BR', 'dd/mm/yyyy'],
    ['de-DE', 'd.m.yyyy'],
    ['sv-SE', 'yyyy-mm-dd'],
    ['en', 'm/d/yyyy'],
    ['not a locale', 'm/d/yyyy'],
    ['en-US', 'dd/mm/yyyy', 'pt'],
    ['en-US', 'd.m.yyyy', 'de'],
    ['fr-CH', 'dd.mm.yyyy', 'fr'],
  ] as [string, string, string?][]) {
    expect(shortDatePatternForSystemLocale(locale, language), `${locale} ${language}`).toBe(pattern)
  }
})
