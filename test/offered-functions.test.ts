import { expect, test } from 'vitest'
import { FORMS, FUNCTIONS } from '../main/xlsx/calculation'
import { functionsBeginningWith } from '../modules/sheets/formula/functions'

test('every function that is offered while a formula is typed can be calculated', () => {
  expect(functionsBeginningWith('').filter(name => !FUNCTIONS.has(name) && !FORMS.has(name))).toEqual([])
})
