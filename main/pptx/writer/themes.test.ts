/*
 * Runs theme changes against small decks built in memory and looks at the parts in the archive
 * afterwards. One test puts a new palette and font into the theme part and saves the deck; the
 * others move plain colours in the slide's XML to a palette. A second pass with the same palette
 * has to find nothing more to do.
 */
import { expect, test } from 'vitest'
import { deckProblems } from '../../../test/fakes/deck-problems'
import { pptxBytes, shapeXml } from '../../../test/fakes/pptx'
import { openPptx, parseTheme } from '../reader'
import { savePptx } from './save-pptx'
import { applyThemeToArchive, remapDeckColors, type ThemeSpec } from './themes'

test('a theme takes new colours and fonts and keeps the rest', async () => {
  const opened = await openPptx(await pptxBytes({ slides: [''] }))
  const path = 'ppt/theme/theme1.xml'
  const before = parseTheme(opened.archive.readText(path)!)
  // One theme part changed. Colours are given with and without "#", and the names hold an
  // ampersand, which has to be escaped in the XML and read back as it was.
  expect(applyThemeToArchive(opened, { name: 'A & B', colors: { accent1: '#abcdef', dk1: '000102' }, majorFont: 'R & D' })).toBe(1)
  const xml = opened.archive.readText(path)!
  const after = { ...before, majorFont: 'R & D', colors: { ...before.colors, accent1: '#ABCDEF', dk1: '#000102' } }
  expect(parseTheme(xml)).toEqual(after)
  expect(xml).toContain('<a:clrScheme name="A &amp; B">')
  expect(await deckProblems(await savePptx(opened))).toEqual([])
})

test('plain colours move to the palette: greys by lightness, others by hue', async () => {
  const accents = { accent1: '0000FF', accent2: '00FF00' }
  const neutrals = { lt1: 'FFFFF0', lt2: 'EEEEE0', dk2: '222220', dk1: '111110' }
  // Red is used twice and comes first, so its hue gets accent1 and E00000 follows it to 0000E0.
  // Green already is accent2 at its lightness and stays. Magenta is a third hue and wraps round to
  // accent1. Without neutrals in the palette, 808080 lies just above half lightness and turns
  // white, 7F7F7F black.
  for (const [colors, before, after] of [
    [accents, ['FF0000', 'ff0000', 'E00000', '00AA00', 'AA00AA'], ['0000FF', '0000FF', '0000E0', '00AA00', '0000AA']],
    [accents, ['808080', '7F7F7F'], ['FFFFFF', '000000']],
    [neutrals, ['EEEEEE', '9A9A9A', '555555', '101010', 'FF0000'], ['FFFFF0', 'EEEEE0', '222220', '111110', 'FF0000']],
  ] satisfies [ThemeSpec['colors'], string[], string[]][]) {
    const shapes = before.map((val, index) => shapeXml({ id: index + 2, spPr: `<a:solidFill><a:srgbClr val="${val}"/></a:solidFill>` }))
    const opened = await openPptx(await pptxBytes({ slides: [shapes.join('')] }))
    remapDeckColors(opened, { name: 'x', colors })
    const xml = opened.archive.readText('ppt/slides/slide1.xml')!
    expect(Array.from(xml.matchAll(/srgbClr val="(\w+)"/g), ([, color]) => color)).toEqual(after)
    // Colours that the palette gave must be known again, or each pass would shift them further.
    expect(remapDeckColors(opened, { name: 'x', colors })).toBe(0)
  }
})

test('text that was marked keeps its marker', async () => {
  const marked = '<a:highlight><a:srgbClr val="FFFF00"/></a:highlight>'
  const opened = await openPptx(
    await pptxBytes({ slides: [shapeXml({ text: `<a:p><a:r><a:rPr>${marked}</a:rPr><a:t>x</a:t></a:r></a:p>` })] }),
  )
  // The only colour on the slide is that of the highlight, which is not even counted.
  expect(remapDeckColors(opened, { name: 'x', colors: { accent1: '0000FF' } })).toBe(0)
})
