import { expect, test } from 'vitest'
import { hexRgb, lumRgb, rgbHex, saturationModulate, shadeRgb, tintRgb, type Rgb } from '.'

test('colours are modified as documents show them', () => {
  const lum =
    (modulate: number, offset = 0) =>
    (rgb: Rgb) =>
      lumRgb(rgb, modulate, offset)
  for (const [base, modify, result] of [
    ['4472C4', lum(0.75), '2F5597'],
    ['4472C4', lum(0.6, 0.4), '8FAADC'],
    ['FFFFFF', lum(0.85), 'D9D9D9'],
    ['70AD47', lum(1, 2), 'FFFFFF'],
    ['ed7d31', rgb => shadeRgb(rgb, 0.75), 'B25E25'],
    ['ED7D31', rgb => tintRgb(rgb, 0.6), 'F4B183'],
    ['804040', rgb => saturationModulate(rgb, 0), '606060'],
    ['804040', rgb => saturationModulate(rgb, 3), 'C00000'],
    ['123456', () => [-5, 127.5, 300], '0080FF'],
  ] as [string, (rgb: Rgb) => Rgb, string][])
    expect(rgbHex(modify(hexRgb(base)!)), base).toBe(result)
  expect(['12345', '#12345', '1234567', '', undefined].map(hexRgb)).toEqual(Array(5).fill(undefined))
})
