import { expect, test } from 'vitest'
import { createI18n, type Lang } from '../../../common'
import { wrongPlaceholders } from '../../../test/fakes/placeholders'
import { SHELL_STRINGS, type ShellKey } from '.'

test('a translation has the placeholders of the English text and no other', () => {
  // One file is written as a word there.
  expect(wrongPlaceholders(SHELL_STRINGS)).toEqual(['ar fileCountOne', 'he fileCountOne'])
})

test('the shell shows its own words in every language, and the service in those of the brand', () => {
  const t = createI18n(SHELL_STRINGS)
  for (const [lang, key, text] of [
    ['en', 'newSheet', 'Spreadsheet'],
    ['pt', 'newSheet', 'Folha de cálculo'],
    ['ru', 'newSheet', 'Таблица'],
    ['fr', 'newSheet', 'Sheets'],
    ['fr', 'ktSignIn', 'Sign in to Tarvon'],
    ['fr', 'ktDeviceCancel', 'Cancel'],
    ['fr', 'onbBack', 'Retour'],
    ['pt', 'ktFolderMoveTo', 'Mover para a pasta'],
    ['en', 'onbTitle1', 'Welcome to Tarvon Office (beta)'],
  ] as const satisfies (readonly [Lang, ShellKey, string])[])
    expect(t(lang, key)).toBe(text)
  expect(t('ru', 'selectFile', { name: '{n}.docx' })).toBe('Выбрать {n}.docx')
})
