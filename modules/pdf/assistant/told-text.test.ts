/*
 * Checks the lines that toldFields and toldNotes give for a form and for the remarks of a page.
 * Both tests build saved objects with a small helper, lay unsaved changes over them and compare
 * the complete list, so that order and wording count too.
 */
import { expect, test } from 'vitest'
import type { FormField, SavedNote } from '../engine/messages'
import { NO_CHANGES, type Changes } from '../marking/changes'
import { toldFields, toldNotes } from './told-text'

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

test('the assistant knows what a form holds, with what is filled in and not saved yet', () => {
  const fields = [
    field('Tenant', 'text', { value: 'Ana', maxLength: 30 }),
    field('Rent', 'text', { value: '900' }),
    field('Use', 'radio', { options: ['home'], isChecked: true }),
    field('Use', 'radio', { options: ['office'] }),
    field('Pets', 'checkbox', { options: ['Yes'], isChecked: true }),
    field('Term', 'choice', { options: ['1 year', '5 years'], value: '1 year' }),
    field('Landlord', 'signature'),
  ]
  // Tenant and Term have no entry here and fall back to what is saved. Rent is told by its shown
  // text, 950 €, and not by the bare value 950.
  const filled: Changes['fields'] = {
    Rent: { kind: 'text', name: 'Rent', value: '950', shown: '950 €' },
    Use: { kind: 'radio', name: 'Use', value: 'office' },
    Pets: { kind: 'checkbox', name: 'Pets', checked: false, value: 'Yes' },
  }
  // The two fields named Use give one line, and their entry moves the choice from home, which is
  // ticked as saved, to office.
  expect(toldFields(fields, { fields: filled, drawings: [], notes: {} })).toEqual([
    'Tenant: Ana (30 letters at most)',
    'Rent: 950 €',
    'Use: office (of home, office)',
    'Pets: not ticked',
    'Term: 1 year (of 1 year, 5 years)',
    'Landlord: not signed',
  ])
})

test('and who has marked and said what on a page', () => {
  const note = (key: string, more: Partial<SavedNote>): SavedNote => ({
    key,
    page: 1,
    kind: 'note',
    box: [0, 0, 9, 9],
    pieces: [],
    toView: [1, 0, 0, -1, 0, 800],
    rect: [0, 0, 9, 9],
    objNum: 1,
    author: 'Rui',
    contents: '',
    excerpt: '',
    ...more,
  })
  const saved = [
    note('a', { kind: 'highlight', excerpt: 'the deposit', contents: 'Too high?', writtenMs: Date.UTC(2026, 2, 2) }),
    note('b', { replyTo: 'a', author: 'Ana', contents: 'Market rate' }),
    note('c', { contents: 'Old' }),
  ]
  // The saved reply of Ana is told before the added one of Eva, and c gives no line, because it is
  // deleted.
  const notes: Changes['notes'] = {
    a: { note: saved[0]!, replies: [{ id: 'r', author: 'Eva', text: 'Agreed', createdMs: 0 }] },
    c: { note: saved[2]!, replies: [], isDeleted: true },
  }
  expect(toldNotes(1, saved, { ...NO_CHANGES, notes })).toEqual([
    'Rui, 2026-03-02: highlight on "the deposit": Too high? — Ana answers: Market rate — Eva answers: Agreed',
  ])
})
