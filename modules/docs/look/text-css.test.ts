import { expect, test } from 'vitest'
import { languageOf, textDeclarations, type TextFormat } from './text-css'

const css = (format: TextFormat) => textDeclarations(format, () => undefined)

test('text that is struck out twice, raised, emphasised or narrower looks so', () => {
  expect(css({ rawRPr: '<w:rPr><w:dstrike/><w:position w:val="-6"/></w:rPr>' })).toMatchObject({
    'text-decoration': 'line-through double',
    'vertical-align': '-3pt',
  })
  expect(css({ rawRPr: '<w:rPr><w:dstrike w:val="0"/></w:rPr>' })['text-decoration']).toBeUndefined()
  expect(css({ rawRPr: '<w:rPr><w:bdr w:val="single" w:sz="4"/></w:rPr>' }).outline).toBe('0.5pt solid')
  expect(css({ em: 'dot', charScalePct: 90 })).toMatchObject({ 'text-emphasis': 'dot', 'letter-spacing': 'calc(0pt + -0.048em)' })
})

test('underlines of other kinds, and colours whose tone is known', () => {
  for (const [format, decoration, color] of [
    [{ underline: true, underlineStyle: 'double', strike: true }, 'underline line-through double'],
    [{ underline: false, underlineStyle: 'wavy' }, undefined],
    [{ color: '4474A0', tone: { color: '4474A0', shown: '2E74B5' } }, undefined, '#2E74B5'],
    [{ color: 'FF0000', tone: { color: '4474A0', shown: '2E74B5' } }, undefined, '#FF0000'],
  ] satisfies [TextFormat, string | undefined, string?][]) {
    expect([css(format)['text-decoration'], css(format).color], JSON.stringify(format)).toEqual([decoration, color])
  }
})

test('text in another language than the document tells which', () => {
  for (const [lang, language] of [
    ['<w:lang w:val="pt-PT"/>', 'pt-PT'],
    ['<w:lang w:eastAsia="ja-JP" w:val="es-ES_tradnl"/>', 'es-ES'],
    ['<w:lang w:eastAsia="ja-JP"/>', null],
    ['', null],
  ] as const) {
    expect(languageOf({ rawRPr: `<w:rPr>${lang}</w:rPr>` }), lang).toBe(language)
  }
})
