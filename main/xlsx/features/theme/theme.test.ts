/*
 * Runs `applyThemeState` on a minimal theme built from strings and compares the complete result.
 * The builders serve for the input and for the expected output, so a change outside the intended
 * places makes the comparison fail. The second test leaves out a part of the theme or spoils a
 * colour and expects an error.
 */
import { expect, test } from 'vitest'
import { applyThemeState } from '.'

const SLOTS = ['dk1', 'lt1', 'dk2', 'lt2', 'accent1', 'accent2', 'accent3', 'accent4', 'accent5', 'accent6', 'hlink', 'folHlink']
const color = (slot: string, value: string): string => `<a:${slot}><a:srgbClr val="${value}"/></a:${slot}>`
const font = (name: string, latin: string): string => `<a:${name}><a:latin typeface="${latin}"/><a:ea typeface="x"/></a:${name}>`
const theme = (colors: string, fonts: string): string =>
  `<a:theme><a:themeElements><a:clrScheme name="A">${colors}</a:clrScheme><a:fontScheme name="B">${fonts}</a:fontScheme></a:themeElements></a:theme>`

/**
 * Old slots hold system colours, so the test sees that the whole content of a slot is replaced and
 * not just a value.
 */
const OLD_COLORS = SLOTS.map(slot => `<a:${slot}><a:sysClr val="window"/></a:${slot}>`).join('')
const OLD_FONTS = font('majorFont', 'Old') + font('minorFont', 'Old')
/** "#00000A", "#00000B" and so on. */
const values = Array.from(SLOTS, (_, at) => `#0000${(at + 10).toString(16).padStart(2, '0')}`)
/**
 * The ampersand has to arrive escaped in the attribute.
 */
const fonts = { name: 'R & D', major: 'Georgia', minor: 'Arial' }

test('a palette fills the slots, where light and dark have changed places, and fonts the Latin faces', () => {
  // The first two values are swapped: #00000A, first in the palette, goes to lt1, and #00000B to
  // dk1. The same holds for the second pair, and from accent1 on the order is the same on both
  // sides.
  const written = ['0B', '0A', '0D', '0C', '0E', '0F', '10', '11', '12', '13', '14', '15'].map((value, at) =>
    color(SLOTS[at]!, `0000${value}`),
  )
  const changed = applyThemeState(theme(OLD_COLORS, OLD_FONTS), { colors: { name: 'New', values }, fonts })
  const expected = theme(written.join(''), font('majorFont', 'Georgia') + font('minorFont', 'Arial'))
  expect(changed).toBe(expected.replace('"A"', '"New"').replace('"B"', '"R &amp; D"'))
})

test('a theme or a palette with a gap is refused', () => {
  // Replacing index 3 must blame dk2, the slot that takes its colour from that place.
  for (const [xml, state, message] of [
    [theme('', OLD_FONTS), { colors: { name: 'x', values } }, 'The theme has no dk1 color scheme slot.'],
    [theme(OLD_COLORS, font('majorFont', 'x')), { fonts }, 'The theme has no font scheme to rewrite.'],
    [
      theme(OLD_COLORS, OLD_FONTS),
      { colors: { name: 'x', values: values.with(3, 'red') } },
      'Theme color dk2 is not a valid #RRGGBB value.',
    ],
  ] as const) {
    expect(() => applyThemeState(xml, state)).toThrow(message)
  }
})
