/*
 * Saves lists of names into a small workbook and compares the whole XML, or the message of the
 * refusal. The list stands for the names that users see, so one that is missing from it is
 * deleted, while hidden, built-in and preserved ones have to survive.
 */
import { expect, test } from 'vitest'
import { applyDefinedNamesState } from '.'

/**
 * Module1 has a place in the file but not in the page's count. The page's sheet 1 is therefore B,
 * written as localSheetId 2.
 */
const SHEETS = '<sheet name="A" r:id="rId1"/><sheet name="Module1" r:id=""/><sheet name="B" r:id="rId2"/>'
const book = (names: string): string => `<workbook><sheets>${SHEETS}</sheets><externalReferences/>${names}<calcPr/></workbook>`
const list = (...names: string[]): string => `<definedNames>${names.join('')}</definedNames>`
const HIDDEN = '<definedName name="secret" hidden="1">1</definedName>'
const BUILT_IN = '<definedName name="_xlnm.Print_Area" localSheetId="0">A1</definedName>'
/**
 * Belongs to Module1, which the page does not know, so it is kept like a hidden name.
 */
const OF_MODULE = '<definedName name="Rate" localSheetId="1">1</definedName>'
const OWN = '<definedName name="Rate" comment="Since May">1</definedName>'

/**
 * Names get the formula "=1" unless they bring their own.
 */
const save = (xml: string, names: { name: string; formula?: string; sheetIndex?: number }[], preserveNames: string[] = []): string =>
  applyDefinedNamesState(xml, { names: names.map(name => ({ formula: '=1', ...name })), preserveNames })

test('names are written anew beside those that the page does not show', () => {
  // Old and new names are matched without case, so RATE takes over the element of Rate with its
  // comment. "Paid?" would be refused as a new name but passes because the file has it. The same
  // name may stand once for the workbook and once for a sheet. FILTER gets its prefix as a
  // function, not inside a text.
  for (const [before, names, preserved, after] of [
    ['', [], [], ''],
    [list(OWN), [], [], ''],
    [list(OWN, HIDDEN, BUILT_IN, OF_MODULE), [], [], list(HIDDEN, BUILT_IN, OF_MODULE)],
    [list(OWN, HIDDEN), [], ['rate'], list(OWN, HIDDEN)],
    // A comment of the user's stays.
    [list(OWN), [{ name: 'RATE', formula: '=2' }], [], list('<definedName name="RATE" comment="Since May">2</definedName>')],
    [list('<definedName name="Paid?">1</definedName>'), [{ name: 'Paid?' }], [], list('<definedName name="Paid?">1</definedName>')],
    [
      '',
      [
        { name: 'Tax.Rate', formula: '=FILTER(A1:A9,B1:B9>0)' },
        { name: 'Tax.Rate', sheetIndex: 1, formula: '"FILTER("' },
      ],
      [],
      list(
        '<definedName name="Tax.Rate">_xlfn._xlws.FILTER(A1:A9,B1:B9&gt;0)</definedName>',
        '<definedName name="Tax.Rate" localSheetId="2">"FILTER("</definedName>',
      ),
    ],
  ] as const) {
    expect(save(book(before), [...names], [...preserved])).toBe(book(after))
  }
})

test('names that readers would not accept, or take for one, are refused', () => {
  for (const name of ['A1', 'xfd1048576', 'R1C1', 'rc', 'c', 'TRUE', '2x', 'a b', '']) {
    expect(() => save(book(''), [{ name }]), name).toThrow(`"${name}" is not a valid defined name.`)
  }
  // A lone "A" is fine, as only R and C mean something by themselves, and R1C1x is no longer a
  // cell.
  for (const name of ['A', 'RC_total', 'R1C1x', '\\x', 'Ação']) expect(save(book(''), [{ name }])).toContain(`name="${name}"`)
  // A clash with a preserved name quotes the new spelling, "Sales", but one with a hidden name
  // quotes the file's, "secret".
  for (const [before, names, preserved, message] of [
    ['', [{ name: 'Sales' }, { name: 'sales' }], [], 'The name "sales" is defined twice.'],
    ['', [{ name: 'Sales' }], ['SALES'], 'The name "Sales" also exists in a form the editor cannot model'],
    [list(HIDDEN), [{ name: 'Secret' }], [], 'The name "secret" also exists in a form the editor cannot model'],
    ['', [{ name: '_xlnm.Print_Area' }], [], 'Names starting with "_xlnm" are reserved'],
  ] as const) {
    expect(() => save(book(before), [...names], [...preserved])).toThrow(message)
  }
})
