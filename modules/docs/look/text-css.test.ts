import { expect, test } from 'vitest'
import { textDeclarations, type TextFormat } from './text-css'

const css = (format: TextFormat) => textDeclarations(format, () => undefined)

test('text that is struck out twice, raised, emphasised or narrower looks so', () => {
  expect(css({ rawRPr: '<w:rPr><w:dstrike/><w:position w:val="-6"/></w:rPr>' })).toMatchObject({
    'text-decoration': 'line-through double',
    'vertical-align': '-3pt',
  })
  expect(css({ rawRPr: '<w:rPr><w:dstrike w:val="0"/></w:rPr>' })['text-decoration']).toBeUndefined()
  expect(css({ em: 'dot', charScalePct: 90 })).toMatchObject({ 'text-emphasis': 'dot', 'letter-spacing': 'calc(0pt + -0.048em)' })
})
