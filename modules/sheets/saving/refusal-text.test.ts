/*
 * Checks that refusalText has its own wording for each refusal code in every language, and that
 * the name passed in appears in the Portuguese sentence.
 */
import { expect, test } from 'vitest'
import { LANGS } from '../../../common'
import { REFUSAL_CODES } from '../../../main/xlsx/contract'
import { refusalText } from './refusal-text'

test('a refusal is told in the language of the user, and names what it is about', () => {
  for (const code of REFUSAL_CODES) {
    const texts = LANGS.map(lang => refusalText({ code, about: 'Tabela1' }, lang))
    const english = refusalText({ code, about: 'Tabela1' }, 'en')
    // Only English itself may match; a translation falling back to English would add a second
    // entry.
    expect(
      texts.filter(text => text === english),
      code,
    ).toEqual([english])
  }
  expect(refusalText({ code: 'table-header', about: 'Tabela1' }, 'pt')).toBe(
    'A linha de cabeçalho da tabela «Tabela1» não pode ser eliminada nem movida.',
  )
})
