import { afterEach, expect, test } from 'vitest'
import {
  activeBrand,
  createI18n,
  fileNameOf,
  nameFromWords,
  LANGS,
  macShortcutsToWin,
  moduleTitle,
  normalizeLang,
  linkTip,
  safeExternalUrl,
  withoutAttachments,
  setApiBaseUrlOverride,
  WEB_AND_MAIL,
  makeTables,
  type Lang,
  type StringTables,
  type Text,
} from '.'

afterEach(() => setApiBaseUrlOverride(null))

test('tags from outside find their language', () => {
  for (const [tag, lang] of [
    [' ', 'en'],
    ['zh_HK', 'zh-TW'],
    ['zh-Hant-TW', 'zh-TW'],
    ['ZH-MO', 'zh-TW'],
    ['zh-CN', 'zh'],
    ['pt-BR', 'pt'],
    ['in', 'id'],
    ['in_ID', 'id'],
    ['iw-IL', 'he'],
    ['en-GB', 'en'],
    ['xx', 'en'],
  ] as const)
    expect(normalizeLang(tag), tag).toBe(lang)
})

test('names of files are found in paths of every system', () => {
  expect(['C:\\Docs\\a.docx', '/b/c.pdf', 'd'].map(fileNameOf)).toEqual(['a.docx', 'c.pdf', 'd'])
})

test('a document is named after its first words, which stay whole', () => {
  for (const [words, name] of [
    [' Contrato de arrendamento, ', 'Contrato de arrendamento'],
    ['Contrato de arrendamento urbano', 'Contrato de arrendamento'],
    ['Contrato de arrendamento: anexo', 'Contrato de arrendamento:'],
    ['A Rechtsschutzversicherungsgesellschaft', 'A Rechtsschutzversicherung'],
    ['租赁合同'.repeat(10), '租赁合同'.repeat(10).slice(0, 26)],
  ] as const)
    expect(nameFromWords(words, 26)).toBe(name)
})

test('shortcut glyphs are written out where the keyboard has none', () => {
  for (const [text, written] of [
    ['⌘S', 'Ctrl+S'],
    ['⇧⌘Z', 'Ctrl+Shift+Z'],
    ['⌥⌘I', 'Ctrl+Alt+I'],
    ['⌃⌘F', 'Ctrl+F'],
    ['⌘⌫', 'Ctrl+Backspace'],
    ['⌘F12', 'Ctrl+F12'],
    ['⌘+', 'Ctrl+'],
    ['⏎', 'Enter'],
    ['⌘/Ctrl', 'Ctrl'],
    ['Find (⌘F) or ⌘,', 'Find (Ctrl+F) or Ctrl+,'],
    ['plain', 'plain'],
  ] as const)
    expect(macShortcutsToWin(text, 'linux'), text).toBe(written)
  expect(macShortcutsToWin('⌘S', 'mac')).toBe('⌘S')
})

test('texts name the brand, and a value of the caller wins over it', () => {
  const tables = Object.fromEntries(LANGS.map(lang => [lang, { hello: '{brand}: {count} of {total}' }])) as StringTables<'hello'>
  const text = createI18n(tables)
  expect(text('ja', 'hello', { count: 2 })).toBe('Tarvon Office (beta): 2 of {total}')
  expect(text('en', 'hello', { brand: 'X', count: 0, total: 1 })).toBe('X: 0 of 1')
  expect(moduleTitle(activeBrand(), 'docs', 'de')).toBe('Tarvon Office (beta) Docs')
})

test('what is counted is said in the form of its number, as each language has them', () => {
  const forms: Partial<Record<Lang, Text>> = {
    ru: { one: '{count} файл', few: '{count} файла', other: '{count} файлов' },
    ar: { one: 'ملف واحد', two: 'ملفان', few: '{count} ملفات', other: '{count} ملف' },
    ja: '{count} 個',
  }
  const tables = makeTables(lang => ({ files: forms[lang] ?? { one: '{count} file', other: '{count} files' } }))
  const text = createI18n(tables)
  for (const [lang, counts, texts] of [
    ['en', [0, 1, 2, 21], ['0 files', '1 file', '2 files', '21 files']],
    ['pt', [0, 1, 1_000_000], ['0 files', '1 file', '1000000 files']],
    ['fr', [0, 1, 2], ['0 file', '1 file', '2 files']],
    ['ru', [1, 3, 5, 11, 21], ['1 файл', '3 файла', '5 файлов', '11 файлов', '21 файл']],
    ['ar', [1, 2, 3, 11], ['ملف واحد', 'ملفان', '3 ملفات', '11 ملف']],
    ['ja', [1, 2], ['1 個', '2 個']],
  ] as const)
    expect(counts.map(count => text(lang, 'files', { count }))).toEqual(texts)
})

test('an address that the user set replaces both addresses of the service', () => {
  setApiBaseUrlOverride(' https://office.example:8443// ')
  expect(activeBrand()).toMatchObject({ apiBaseUrl: 'https://office.example:8443', webAppUrl: 'https://office.example:8443' })
  setApiBaseUrlOverride(' ')
  expect(activeBrand().apiBaseUrl).toBe('https://app.tarvon.example')
})

test('links leave the program as they are written, or not at all', () => {
  for (const [url, protocols, safe] of [
    ['HTTPS://Example.com/a b', undefined, true],
    ['mailto:a@example.com', undefined, false],
    ['mailto:a@example.com', WEB_AND_MAIL, true],
    ['file:///etc/passwd', WEB_AND_MAIL, false],
    ['page.html', undefined, false],
    [null, undefined, false],
  ] as const)
    expect(safeExternalUrl(url, protocols), String(url)).toBe(safe ? url : undefined)
})

test('a letter that a link begins takes no files along', () => {
  for (const [address, safe] of [
    ['mailto:a@b.example?attach=/etc/passwd&body=a+b%20c', 'mailto:a@b.example?body=a+b%20c'],
    ['mailto:a@b.example?subject=x&amp;%61ttachment=/etc/passwd', 'mailto:a@b.example?subject=x'],
    ['mailto:a@b.example?Attach=/etc/passwd', 'mailto:a@b.example'],
    ['mailto:a@b.example?subject=The%20attachment&cc=c@d.example', undefined],
  ] as const)
    expect(withoutAttachments(address)).toBe(safe ?? address)
})

test('a link shows first where it leads, whatever its document says', () => {
  for (const [address, remark, tip] of [
    ['https://x.example/', 'https://bank.example/', 'https://x.example/\nhttps://bank.example/'],
    ['https://x.example/', '', 'https://x.example/'],
    // Else it would read "https://bank.example/ten.live@".
    ['https://\u202e@evil.example/elpmaxe.knab', '', 'https://%E2%80%AE@evil.example/elpmaxe.knab'],
    ['#clause5', 'Clause 5', 'Clause 5'],
    ['#clause5', undefined, '#clause5'],
  ] as const)
    expect(linkTip(address, remark)).toBe(tip)
})
