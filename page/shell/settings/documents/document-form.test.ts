/*
 * Follows values through the form in both directions: typed text is settled within its bounds,
 * checked for issues and turned into whole half-points and twips, and stored or inherited numbers
 * become text again. The cases start from a form with nothing stored, so they name just the fields
 * that differ. Expected numbers have a decimal point, except where a test switches the language.
 */
import { expect, test } from 'vitest'
import { getUiLang, setUiLang } from '../../../../common'
import type { DocumentDefaults } from '../../../../common/service-input'
import { formFromStored, inheritedText, settleForm, storedFromForm, type DocumentForm, type FormIssues } from './document-form'

const EMPTY = formFromStored(null)
const settled = (typed: Partial<DocumentForm>) => settleForm({ ...EMPTY, ...typed })

test('what is typed comes within its bounds and is stored in the units of documents', () => {
  // Typed, what settling changes in it, and what is stored. 12.25 points are 24.5 half-points and
  // round up to 25, while the text stays. A line of 0.01 is raised to 0.06, which is 14.4 twips,
  // stored as 14.
  for (const [typed, shown, stored] of [
    [{ size: ' 12,5 ' }, { size: '12.5' }, { sizeHalfPoints: 25 }],
    [{ size: '12.25' }, {}, { sizeHalfPoints: 25 }],
    [{ size: '0' }, { size: '1' }, { sizeHalfPoints: 2 }],
    [{ line: '0.01' }, { line: '0.06' }, { lineTwips: 14, lineRule: 'auto' }],
    [{ line: '0.5', lineRule: 'exact' }, { line: '0.7' }, { lineTwips: 14, lineRule: 'exact' }],
    [{ line: ' ', lineRule: 'exact' }, { line: '', lineRule: 'auto' }, null],
    [{ left: '60' }, { left: '55.88' }, null],
    [{ indent: '1', first: '-1' }, {}, { leftIndentTwips: 567, firstLineIndentTwips: -567 }],
    [{ font: ' Georgia ', align: 'left' }, {}, { font: 'Georgia', align: 'left' }],
  ] as const satisfies readonly (readonly [Partial<DocumentForm>, Partial<DocumentForm>, DocumentDefaults | null])[]) {
    const { form } = settled(typed)
    expect(form).toEqual({ ...EMPTY, ...typed, ...shown })
    expect(storedFromForm(form)).toEqual(stored)
  }
})

test('numbers have the decimal sign of the user’s language', () => {
  const before = getUiLang()
  setUiLang('pt')
  expect([inheritedText('top', 'auto'), settled({ size: '12.5' }).form.size]).toEqual(['2,54', '12,5'])
  setUiLang(before)
})

test('fields that do not go together are named', () => {
  const vertical: FormIssues = { top: 'marginsVertical', bottom: 'marginsVertical' }
  const horizontal: FormIssues = { left: 'marginsHorizontal', right: 'marginsHorizontal' }
  // Bounds are tried from both sides: an indent of 1 cm carries a first line of -1, one of 0.99
  // does not.
  for (const [typed, issues] of [
    [{ first: '-1' }, { first: 'hanging' }],
    [{ first: '-1', indent: '0.99' }, { first: 'hanging' }],
    [{ first: '-1', indent: '1' }, {}],
    [{ bottom: '24.62' }, {}],
    [{ bottom: '24.63' }, vertical],
    [{ right: '15.92' }, {}],
    [{ right: '15.93' }, horizontal],
    [
      { size: 'ten', right: '1x' },
      { size: 'number', right: 'number' },
    ],
    [{ font: 'x'.repeat(32) }, { font: 'fontLong' }],
    [{ font: 'My "font"' }, { font: 'fontChars' }],
  ] as const)
    expect(settled(typed).issues).toEqual(issues)
})

test('a height of lines that only a document could set is shown, and follows nothing', () => {
  // The same field has two units: 240 twips are 12 points here, but would be 1 line under 'auto'.
  const form = formFromStored({ lineTwips: 240, lineRule: 'exact' })
  expect([form.line, inheritedText('line', form.lineRule), inheritedText('line', 'auto')]).toEqual(['12', '', '1.15'])
  expect(['size', 'after', 'top'].map(field => inheritedText(field as 'size', 'auto'))).toEqual(['12', '6', '2.54'])
})
