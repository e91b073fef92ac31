/*
 * Checks numbering edits twice: on bare markup, and through a whole package. The first test runs
 * `applyNumberingEdits` on small numbering parts and compares the result as exact text, so a lost
 * or moved neighbour fails it too. The second gives the same edits to `readStyling` and to
 * `saveDocx`, parses what was saved, and expects both ways to yield the same styles, lists and
 * theme.
 */
import { expect, test } from 'vitest'
import { docxBytes } from '../../../test/fakes/docx'
import { parseDocx } from '../read/parse-docx'
import type { LevelEdit } from './list-levels'
import { applyNumberingEdits } from './numbering'
import { saveDocx } from './save/save-docx'
import { readStyling } from './styling'

/**
 * The numbering, the outline level and the theme font are here because the merge below names none
 * of them, so they must outlast it. `w:outlineLvl` counts from 0, so its 1 is read as heading
 * level 2.
 */
const STYLES =
  '<w:styles><w:style w:type="paragraph" w:styleId="Clause"><w:name w:val="Clause"/><w:pPr><w:numPr><w:ilvl w:val="1"/><w:numId w:val="1"/></w:numPr>' +
  '<w:outlineLvl w:val="1"/></w:pPr><w:rPr><w:rFonts w:asciiTheme="minorHAnsi"/></w:rPr></w:style></w:styles>'
const level = (ilvl: number, content: string): string => `<w:lvl w:ilvl="${ilvl}">${content}</w:lvl>`
const list = (numId: number, abstractId: number, override = ''): string =>
  `<w:num w:numId="${numId}"><w:abstractNumId w:val="${abstractId}"/>${override}</w:num>`
const definition = (id: number, content: string): string => `<w:abstractNum w:abstractNumId="${id}">${content}</w:abstractNum>`
const part = (content: string): string => `<w:numbering>${content}</w:numbering>`

test('a changed level is changed where the list has it', () => {
  // `replace` with a string changes the first match alone. Here `"1"` with its quotes is found in
  // `w:start` only, since the level text holds `"%1"`.
  const old = '<w:start w:val="1"/><w:numFmt w:val="decimal"/><w:pStyle w:val="Clause"/><w:lvlText w:val="%1"/>'
  const bullet = '<w:numFmt w:val="bullet"/><w:lvlText w:val="x"/><w:rPr><w:rFonts w:ascii="Symbol"/><w:b/></w:rPr>'
  // In the second row a hanging indent of -10 becomes a first line indent of 10, and the old
  // `w:start` gives way to `w:left`, so that two names for one side do not stand together. In the
  // fourth the list overrides the level, so both the start override and the level inside it go
  // from 1 to 4, while the shared definition keeps 1. In the last, list 1 leads to definition 0,
  // which only links to style L, so the edit lands in definition 7.
  const rows: [before: string, edit: Partial<LevelEdit>, after: string][] = [
    [
      definition(0, level(0, '') + level(1, old)) + list(1, 0),
      { numFmt: 'lowerLetter', lvlText: '(%2)', start: 3 },
      definition(0, level(0, '') + level(1, old.replace('"1"', '"3"').replace('decimal', 'lowerLetter').replace('%1', '(%2)'))) +
        list(1, 0),
    ],
    [
      definition(0, level(1, '<w:pPr><w:tabs/><w:ind w:start="5" w:hanging="5"/></w:pPr>')) + list(1, 0),
      { indentLeft: 720, hanging: -10 },
      definition(0, level(1, '<w:pPr><w:ind w:left="720" w:firstLine="10"/></w:pPr>')) + list(1, 0),
    ],
    // Digits in a font of pictures would not be digits.
    [
      definition(0, level(1, bullet)) + list(1, 0),
      { numFmt: 'decimal' },
      definition(0, level(1, bullet.replace('bullet', 'decimal').replace('<w:rFonts w:ascii="Symbol"/>', ''))) + list(1, 0),
    ],
    // The list's own level, and its own start.
    [
      definition(0, level(1, old)) + list(1, 0, `<w:lvlOverride w:ilvl="1"><w:startOverride w:val="1"/>${level(1, old)}</w:lvlOverride>`),
      { start: 4 },
      definition(0, level(1, old)) +
        list(1, 0, `<w:lvlOverride w:ilvl="1"><w:startOverride w:val="4"/>${level(1, old.replace('"1"', '"4"'))}</w:lvlOverride>`),
    ],
    // Levels that come from another definition, by way of a style.
    [
      definition(0, '<w:numStyleLink w:val="L"/>') + definition(7, `<w:styleLink w:val="L"/>${level(1, old)}`) + list(1, 0),
      { lvlText: '%2.' },
      definition(0, '<w:numStyleLink w:val="L"/>') +
        definition(7, `<w:styleLink w:val="L"/>${level(1, old.replace('%1', '%2.'))}`) +
        list(1, 0),
    ],
  ]
  for (const [before, edit, after] of rows) {
    expect(applyNumberingEdits(part(before), { levels: [{ numId: '1', ilvl: 1, ...edit }] })).toBe(part(after))
  }
})

test('what an editor shows of changed styles, lists and fonts is what the saved file has', async () => {
  const document = await parseDocx(
    await docxBytes('<w:p/>', { 'word/styles.xml': STYLES, 'word/numbering.xml': part(definition(0, level(1, '')) + list(1, 0)) }),
  )
  // `New` sets nothing of its own, so whatever it shows must come through `basedOn`. The bullet
  // list is new and has no definition in the file yet.
  const edits = {
    styleUpserts: [
      {
        styleId: 'Clause',
        name: 'Clause',
        type: 'paragraph',
        kestroMerge: {
          rPr: { bold: true, italic: false, color: 'FF0000', caps: 'small' as const },
          pPr: { keepNext: true, widowControl: false, contextualSpacing: true, align: 'justify' },
        },
      },
      { styleId: 'New', name: 'New', type: 'paragraph', basedOn: 'Clause' },
    ],
    numbering: { levels: [{ numId: '1', ilvl: 1, numFmt: 'upperRoman' }], newDefs: [{ numId: '2', kind: 'bullet' as const }] },
    themeFonts: { major: 'Georgia', minor: 'Verdana' },
  }
  const styling = await readStyling(document, edits)
  // The save is given the file's single paragraph as it was, so what differs afterwards comes from
  // the edits alone.
  const saved = await parseDocx(await saveDocx(document, [{ kind: 'original', docxIndex: 0 }], edits))
  const { styles, docDefaults, headingStyleIds, numbering, themeFonts, themeColors } = saved
  expect(styling).toEqual({ styles, docDefaults, headingStyleIds, numbering, themeFonts, themeColors })
  // It keeps its list and its outline level, and so does what is based on it.
  for (const id of ['Clause', 'New']) {
    // Verdana appears in neither style: `minorHAnsi` points to the minor theme font, which the
    // edits replace. It is found only if the theme is edited and parsed before the styles are
    // read.
    expect(styles.get(id)).toMatchObject({
      numPr: { numId: '1', ilvl: 1 },
      headingLevel: 2,
      display: { bold: true, italic: false, color: 'FF0000', caps: 'small', align: 'justify', fontAscii: 'Verdana' },
    })
    expect(styles.get(id)!.display).toMatchObject({ keepNext: true, widowControl: false, contextualSpacing: true })
  }
  expect(numbering.get('1')!.levels.get(1)!.numFmt).toBe('upperRoman')
})
