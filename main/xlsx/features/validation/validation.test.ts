/*
 * Checks `applyDvRules`, which takes a worksheet's XML and its list of rules and gives back the
 * XML with one `dataValidations` element rebuilt from that list. The first test compares whole
 * strings for single rules, the second looks at where the element goes, the third at rules that
 * come back unchanged, the last at refusals. All of them build their input with `sheet` and pass
 * only strings and plain objects, so no workbook is opened.
 */
import { expect, test } from 'vitest'
import { applyDvRules } from '.'

const sheet = (after: string): string => `<worksheet><sheetData/>${after}</worksheet>`
/**
 * Rows and columns count from zero, and the end is included: row 1, column 1 is the single cell
 * B2, which every expected `sqref` and message of `write` relies on.
 */
const ranges = [{ startRow: 1, startColumn: 1, endRow: 1, endColumn: 1 }]
const write = (rule: Record<string, unknown>): string => applyDvRules(sheet(''), [{ ranges, rule }])

test('a rule is written with its kind, its flags and its values', () => {
  // Each entry holds a rule, the attributes expected and the formulas expected. `between` writes
  // no operator, and a list drops its `equal`. `showDropDown: false` turns into "1", since the
  // attribute of the file format hides the arrow. 1900-03-01 is day 61 because Excel counts a 29
  // February 1900; noon adds 0.5, and 08:30 is 8.5 / 24. Text not taken as a date, such as
  // 15/01/2024, passes unchanged.
  for (const [rule, attributes, formulas] of [
    [{ type: 'whole', operator: 'between', formula1: 1, formula2: '10' }, 'type="whole"', ['1', '10']],
    [{ type: 'decimal', operator: 'lessThan', formula1: '=A1&B1' }, 'type="decimal" operator="lessThan"', ['A1&amp;B1']],
    [{ type: 'list', operator: 'equal', formula1: 'Yes,"No"', showDropDown: false }, 'type="list" showDropDown="1"', ['"Yes,""No"""']],
    [{ type: 'list', formula1: '=XLOOKUP(1,A:A,B:B)' }, 'type="list"', ['_xlfn.XLOOKUP(1,A:A,B:B)']],
    [{ type: 'checkbox' }, 'type="list"', ['"1,0"']],
    [{ type: 'checkbox', formula1: 'on', formula2: 0 }, 'type="list"', ['"on,0"']],
    [{ type: 'custom', formula1: 'IFS(A1,1)' }, 'type="custom"', ['_xlfn.IFS(A1,1)']],
    [{ type: 'date', formula1: '1900-03-01', formula2: '1900/3/1 12:00' }, 'type="date"', ['61', '61.5']],
    [{ type: 'date', formula1: '15/01/2024', formula2: '=TODAY()' }, 'type="date"', ['15/01/2024', 'TODAY()']],
    [{ type: 'time', formula1: '08:30' }, 'type="time"', ['0.3541666666666667']],
    [
      { type: 'any', promptTitle: 'A & B', prompt: 'two\nlines', showInputMessage: true },
      'showInputMessage="1" promptTitle="A &amp; B" prompt="two&#xA;lines"',
      [],
    ],
    [
      { type: 'none', errorStyle: 2, allowBlank: true, showErrorMessage: true },
      'allowBlank="1" showErrorMessage="1" errorStyle="warning"',
      [],
    ],
  ] as const) {
    // Formulas are numbered from 1. With none, the joined text is empty and the element has to
    // close itself.
    const texts = formulas.map((text, at) => `<formula${at + 1}>${text}</formula${at + 1}>`).join('')
    const start = `<dataValidations count="1"><dataValidation ${attributes} sqref="B2"`
    expect(write(rule)).toBe(sheet(`${start}${texts ? `>${texts}</dataValidation>` : '/>'}</dataValidations>`))
  }
})

test('the rules of a sheet replace those before, among its own children', () => {
  // The `pageMargins` inside the custom view shares its name with a worksheet child that belongs
  // after the rules. Taking it for that child would put the rules inside the view.
  const views = '<customSheetViews><customSheetView><pageMargins/></customSheetView></customSheetViews>'
  const area = { startRow: 0, startColumn: 0, endRow: 4, endColumn: 0 }
  const after = '<conditionalFormatting/><hyperlinks/>'
  const added = applyDvRules(sheet(views + after), [{ ranges: [area, ...ranges], rule: { type: 'any' } }])
  const written = '<dataValidations count="1"><dataValidation sqref="A1:A5 B2"/></dataValidations>'
  expect(added).toBe(sheet(`${views}<conditionalFormatting/>${written}<hyperlinks/>`))
  // An empty list removes the whole element, so the sheet is again what it was before the rules.
  expect(applyDvRules(added, [])).toBe(sheet(views + after))
})

test('a rule that is as it was read keeps what the page does not know: values with commas, and lists that are too long to be new', () => {
  const list = `<formula1>"1,2,3"</formula1>`
  const known = 'errorStyle="warning" allowBlank="1" showDropDown="1" prompt="A &amp; B"'
  // The first element has a `uid` and a list of two values, 1 and "2,3", which the plain fallback
  // can only give as three. Neither is in the rule below, so they survive only if the element is
  // copied as it stands.
  const kept = [
    `<dataValidation type="list" ${known} xr:uid="{1}" sqref="C1 A1:A2"><mc:AlternateContent><mc:Choice Requires="x12ac"><x12ac:list>1,"2,3"</x12ac:list></mc:Choice><mc:Fallback>${list}</mc:Fallback></mc:AlternateContent></dataValidation>`,
    `<dataValidation type="list" sqref="B1"><formula1>"${'x'.repeat(300)}"</formula1></dataValidation>`,
  ]
  const area = (startRow: number, startColumn: number, endRow = startRow) => ({ startRow, startColumn, endRow, endColumn: startColumn })
  const plain = {
    type: 'list',
    errorStyle: 1,
    allowBlank: false,
    suppressDropdown: false,
    showInputMessage: false,
    showErrorMessage: false,
  }
  // These values match the first element: style 2 is `warning`, and `suppressDropdown` stands for
  // `showDropDown="1"`.
  const read = {
    ...plain,
    errorStyle: 2,
    allowBlank: true,
    suppressDropdown: true,
    prompt: 'A & B',
    formulas: ['"1,2,3"'],
    formula1: '1,2,3',
  }
  // At 300 characters this list passes only because it equals what the sheet already holds; a new
  // one is refused above 255.
  const long = { ...plain, formulas: [`"${'x'.repeat(300)}"`], formula1: 'x'.repeat(300) }
  const old = sheet(`<dataValidations count="2">${kept.join('')}</dataValidations>`)
  const rules = [
    { ranges: [area(0, 2), area(0, 0, 1)], rule: read },
    { ranges: [area(0, 1)], rule: long },
    { ranges, rule: { type: 'whole', formula1: 1 } },
  ]
  const added = '<dataValidation type="whole" sqref="B2"><formula1>1</formula1></dataValidation>'
  expect(applyDvRules(old, rules)).toBe(sheet(`<dataValidations count="3">${kept.join('')}${added}</dataValidations>`))
  // With another formula the rule no longer matches, so it is written anew: a plain `formula1`
  // follows the ranges directly, without the alternate content.
  const changed = applyDvRules(old, [{ ...rules[0]!, rule: { ...read, formulas: ['"1,2"'], formula1: '1,2' } }])
  expect(changed).toContain('sqref="C1 A1:A2"><formula1>"1,2"</formula1></dataValidation></dataValidations>')
})

test('what would damage the file is refused, with the cells that it is about', () => {
  // The lengths lie one past their limits, 256 for 255 and 33 for 32. A string only has to occur
  // in the message, while the pattern also ties down its end.
  for (const [rule, message] of [
    [{ type: 'list', formula1: 'x'.repeat(256) }, 'The list of B2 is longer than 255 characters and cannot be saved to xlsx'],
    [{ type: 'any', promptTitle: 'x'.repeat(33) }, 'A message for B2 is longer than 32 characters'],
    [{ type: 'listMultiple' }, /B2.* cannot be saved to xlsx — delete the rule before saving\.$/],
    [{}, 'Unsupported data-validation type "".'],
    [{ type: 'whole', operator: 'near' }, 'Unsupported data-validation operator "near".'],
    [{ type: 'any', errorStyle: 3 }, 'Unsupported data-validation error style "3".'],
  ] as const) {
    expect(() => write(rule)).toThrow(message)
  }
  // The refusal comes even with no rules to write, because the extended rules sit in `extLst`,
  // apart from the element that is replaced.
  const extended = sheet('<extLst><ext><x14:dataValidations><x14:dataValidation/></x14:dataValidations></ext></extLst>')
  expect(() => applyDvRules(extended, [])).toThrow('This sheet has extended (x14) data validation')
})
