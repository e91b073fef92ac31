import { afterEach, expect, test } from 'vitest'
import { LANGS, getUiLang, setUiLang } from '../../../common'
import { tm } from './tm'
import { tMain } from './shell-texts'

const before = getUiLang()
afterEach(() => setUiLang(before))

test('the next text is in the language of that moment, the brand s names first', () => {
  for (const [lang, key, text] of [
    ['en', 'menuFile', 'File'],
    ['fr', 'menuFile', 'Fichier'],
    ['pt', 'menuNewSheet', 'Folha de cálculo'],
    ['de', 'menuNewSheet', 'Spreadsheet'],
  ] as const) {
    setUiLang(lang)
    expect(tm(key)).toBe(text)
  }
})

test('a translation keeps the places where a name or an extension goes', () => {
  for (const lang of LANGS) {
    expect(tMain(lang, 'errUnsupportedExt', { ext: 'rtf' }), lang).toContain('.rtf')
    for (const key of ['errNotTrashed', 'pageHung', 'pageCrashed'] as const) {
      expect(tMain(lang, key, { name: 'a.docx', names: 'a.docx' }), `${lang} ${key}`).toContain('a.docx')
    }
  }
})
