import { expect, test } from 'vitest'
import { decodeSymbolChar, decodeSymbolText, isSymbolFont, toSymbolPua } from '.'

test('text in symbol fonts', () => {
  for (const [font, text, shown] of [
    ['Symbol', 'a b\u00A0\uF061', 'α β\u00A0α'],
    ['Symbol', 'AIKUWZaikuwz', 'ΑΙΚΥΩΖαικυωζ'],
    ['Symbol', '\u00A3\u00B1\u00BC\u00C9\u00DA\u00F2', '≤±…⊃∨∫'],
    ['Symbol', 'a1', undefined],
    [' WINGDINGS ', '\uF0FC\u00FEJKx', '✓☑☺😐⌧'],
    ['Wingdings', '\uF0E0 \u00DF', '→ ←'],
    ['Wingdings', '\uF0C3', undefined],
    ['Wingdings 2', '\u0095\uF0A0\u00A6', '•■□'],
    ['Webdings', 'angr', '✔●■✖'],
    ['Webdings', 'b', undefined],
    ['Webdings', ' \n', ' \n'],
    ['Wingdings3', '', undefined],
    ['Arial', 'a', undefined],
    [undefined, 'a', undefined],
  ] as const)
    expect(decodeSymbolText(font, text), `${font} ${text}`).toBe(shown)
})

test('single codes and the private form', () => {
  expect(decodeSymbolChar('Wingdings', 0xf0fc)).toBe('✓')
  expect(decodeSymbolChar('Symbol', 0x72)).toBe('ρ')
  expect(decodeSymbolChar('Arial', 0x72)).toBeUndefined()
  expect(isSymbolFont('wingdings 3')).toBe(true)
  expect(toSymbolPua('§ x\u0100')).toBe('\uF0A7 \uF078\u0100')
})
