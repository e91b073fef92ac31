/*
 * Tests how fields are found and filled on plain data, with no document open. The first two tests
 * cover the value or refusal that a wish leads to and the names by which a field is found; the
 * last runs letters through printedRuns and wordsBeside to see which words each field gets. All of
 * them build their fields with one helper, and override only what the case is about.
 */
import { expect, test } from 'vitest'
import type { Box, FormField, PageText } from '../engine/messages'
import { printedRuns, wordsBeside } from './beside-field'
import { fieldCalled, filled } from './fill-form'

const field = (name: string, kind: FormField['kind'], more: Partial<FormField> = {}): FormField => ({
  name,
  label: name,
  kind,
  box: [0, 0, 9, 9],
  value: '',
  isChecked: false,
  isReadOnly: false,
  hasLines: false,
  options: [],
  align: 'start',
  ...more,
})

test('a field gets what it takes, in the words that it offers, or the model hears what else would do', () => {
  // Two buttons of one group that offer only "1" and "2", so the words printed beside them have to
  // tell which is which.
  const [home, office] = ['1', '2'].map(option => field('Use', 'radio', { options: [option] }))
  // Each row holds the fields, the wish, the outcome and, for groups, the words beside each
  // option. A string as outcome is part of the expected refusal, an object is the value itself.
  // "office" matches the second printed word and so gives "2"; "tu, mo" is no option as a whole,
  // so it is split and keeps the order asked for.
  for (const [fields, value, expected, printed] of [
    [[field('Name', 'text')], 'Ana', { kind: 'text', name: 'Name', value: 'Ana' }],
    [[field('Code', 'text', { maxLength: 2 })], '123', 'takes 2 letters at most'],
    [[field('Sum', 'text', { isReadOnly: true })], '1', 'the form fills it itself'],
    [[field('Tenant', 'signature')], 'Ana', 'only the user signs'],
    [[field('Pets', 'checkbox', { options: ['On'] })], 'sim', { kind: 'checkbox', name: 'Pets', checked: true, value: 'On' }],
    [[field('Pets', 'checkbox', { options: ['On'] })], 'not ticked', { kind: 'checkbox', name: 'Pets', checked: false, value: 'On' }],
    [[field('Pets', 'checkbox', { options: ['On'] })], 'a dog', 'say "ticked" or "not ticked"'],
    [[home!, office!], 'office', { kind: 'radio', name: 'Use', value: '2' }, ['Home', 'Office']],
    [[home!, office!], 'shop', 'takes one of these: 1 (beside "Home"), 2 (beside "Office")', ['Home', 'Office']],
    [[field('Term', 'choice', { options: ['1 year', '5 years'] })], '5 YEARS', { kind: 'choice', name: 'Term', value: '5 years' }],
    [[field('Term', 'choice', { options: ['1 year'] })], '2 years', 'takes one of these: 1 year'],
    [[field('Term', 'choice', { options: ['1 year'], takesOthers: true })], '2', { kind: 'choice', name: 'Term', value: '2' }],
    [[field('Days', 'choice', { options: ['Mo', 'Tu'], chosen: [] })], 'tu, mo', { kind: 'choice', name: 'Days', values: ['Tu', 'Mo'] }],
  ] as [FormField[], string, object | string, string[]?][]) {
    const fill = (): object => filled(fields, value, {}, printed)
    if (typeof expected === 'string') expect(fill).toThrow(expected)
    else expect(fill()).toEqual(expected)
  }
})

test('fields are found as they are told, and two of one name are told apart', () => {
  const fields = [field('form.p1', 'text', { label: 'Name:' }), field('form.p2', 'text', { label: 'Name' }), field('form.city[0]', 'text')]
  const nameOf = (wanted: string): string => fieldCalled(fields, wanted)[0]!.name
  // These are found by full name, by the name without its "form." part, and by the name once the
  // words told beside it are cut off.
  expect(['form.p1', 'City[0]', 'form.city[0] (beside "City")'].map(nameOf)).toEqual(['form.p1', 'form.city[0]', 'form.city[0]'])
  // The colon does not count, so both labels match and only the full names can tell the fields
  // apart.
  expect(() => nameOf('name')).toThrow('Name them as "form.p1", "form.p2"')
  expect(() => nameOf('Street')).toThrow('There are: Name:, Name, form.city[0]')
  expect(fieldCalled(fields, 'Your town:', new Map([[fields[2]!, 'Your town']]))).toEqual([fields[2]])
})

test('a field is called by what is printed above it, before it or behind a box', () => {
  // Every letter is 5 wide and 10 high, so "Tenant" at 50 ends at 80.
  const written = (words: string, left: number, top: number): [string, Box][] =>
    Array.from(words, (letter, at) => [letter, [left + at * 5, top, left + at * 5 + 5, top + 10]])
  const letters = [
    ...written('Tenant', 50, 50),
    ...written('Born on . . . . . ', 50, 90),
    ...written('Married', 70, 120),
    ...written('Children', 150, 120),
    ...written('Total', 300, 150),
    ...written('7', 290, 168),
  ]
  const text: PageText = {
    text: letters.map(([letter]) => letter).join(''),
    boxes: new Float32Array(letters.flatMap(([, box]) => [...box])),
    toView: [1, 0, 0, 1, 0, 0],
  }
  // "Tenant" ends 2 above p1. "Total" stands above t2 as well, but leads to t1 on its own line, so
  // t2 falls back to the "7" before it. Each box takes the words behind it, and "Children" is not
  // free for c1 because c2 stands between.
  const fields = [
    field('p1', 'text', { box: [50, 62, 200, 78] }),
    field('p2', 'text', { box: [150, 88, 300, 102] }),
    field('c1', 'checkbox', { box: [55, 120, 65, 130] }),
    field('c2', 'checkbox', { box: [135, 120, 145, 130] }),
    field('t1', 'text', { box: [330, 148, 360, 162] }),
    field('t2', 'text', { box: [300, 166, 360, 180] }),
  ]
  const runs = printedRuns(text)
  expect(fields.map(one => wordsBeside(one, runs, fields))).toEqual(['Tenant', 'Born on', 'Married', 'Children', 'Total', '7'])
})
