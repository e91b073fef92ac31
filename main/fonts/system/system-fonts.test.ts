/*
 * Runs SystemFonts against real files: each test installs made-up fonts in a temporary folder,
 * asks for names, bytes, widths or heights, and compares the answers with what went into the
 * fonts. The folder is made before each test and removed after it, so nothing carries over. Within
 * a test, a second SystemFonts starts with an empty memory and shares only the disk with the
 * first, which is how later runs are played. Fonts have to be installed before the first question,
 * because an instance keeps the index it has made.
 */
import { mkdirSync, mkdtempSync, readFileSync, readdirSync, rmSync, statSync, symlinkSync, utimesSync, writeFileSync } from 'node:fs'
import { tmpdir } from 'node:os'
import { dirname, join } from 'node:path'
import { afterEach, beforeEach, expect, test } from 'vitest'
import { characterMap, fakeCollection, fakeFont, nameTable, type FakeFace } from '../../../test/fakes/font'
import { SystemFonts, isTruetype } from '.'

let folder: string

beforeEach(() => {
  folder = mkdtempSync(join(tmpdir(), 'fonts-'))
})

afterEach(() => rmSync(folder, { recursive: true }))

function install(path: string, bytes: Uint8Array): string {
  const file = join(folder, 'installed', path)
  mkdirSync(dirname(file), { recursive: true })
  writeFileSync(file, bytes)
  return file
}

/** A new program on the same machine. */
function systemFonts(): SystemFonts {
  // The second folder is never made: a missing one must not stop the scan of the other.
  return new SystemFonts({ folders: [join(folder, 'installed'), join(folder, 'missing')], cacheFolder: join(folder, 'cache') })
}

// The scan goes two levels down, so `truetype/one` is reached while `deep/er/still` is one level
// too deep. Notes is a whole font, but its extension keeps it out.
test('fonts are found in subfolders and through links, in whatever letters their names are written', () => {
  install('truetype/one/One.ttf', fakeFont({ family: 'One Two' }))
  install('deep/er/still/Deep.ttf', fakeFont({ family: 'Deep' }))
  install('notes.txt', fakeFont({ family: 'Notes' }))
  install('broken.otf', Buffer.from('OTTO'))
  writeFileSync(join(folder, 'elsewhere.OTC'), fakeFont({ family: 'Linked' }))
  symlinkSync(join(folder, 'elsewhere.OTC'), join(folder, 'installed', 'link.OTC'))
  // A link without a target has neither time nor size to read, and must cost only itself.
  symlinkSync('nowhere.ttf', join(folder, 'installed', 'dangling.ttf'))
  const fonts = systemFonts()
  const answers = ['One Two', 'one-two', 'ONE_TWO', 'Linked', 'Deep', 'Notes', '', ' -_'].map(name => fonts.isFamilyInstalled(name))
  expect(answers).toEqual([true, true, true, true, false, false, false, false])
})

test('a face is found by its PostScript name, else by its family and the style words in that name', () => {
  // The place in this array is the number that the table below expects: 0 to 3 are Foo, 4 to 8
  // Upright from Black to Semibold, 9 and 10 Halfway, 11 and 12 Franklin. The condensed font is
  // not added, so the numbers do not shift and its bytes match no row.
  const faces = ['Regular', 'Bold', 'Italic', 'Bold Oblique'].map(subfamily =>
    fakeFont({ family: 'Foo', subfamily, ps: `F${subfamily[0]}` }),
  )
  for (const [at, bytes] of faces.entries()) install(`${at}.ttf`, bytes)
  // Names its family too, has the same style words, and is listed earlier.
  install('!.ttf', fakeFont({ family: 'Foo Condensed', designFamily: 'Foo', subfamily: 'Bold', ps: 'Narrow' }))
  // A family without a bold or a slanted face.
  for (const [at, weight] of ['Black', 'Light', 'Medium', 'Regular', 'Semibold'].entries()) {
    const bytes = fakeFont({ family: 'Upright', subfamily: weight, ps: `U${weight}` })
    faces.push(bytes)
    install(`upright-${at}.ttf`, bytes)
  }
  // Pages make the upright one bold, and "Demi" is what some call it.
  for (const [family, subfamily, weight] of [
    ['Halfway', 'Regular', 400],
    ['Halfway', 'Bold Italic', 700],
    ['Franklin', 'Book', 400],
    ['Franklin', 'Demi', 600],
  ] as const) {
    const bytes = fakeFont({ family, subfamily, weight, ps: family + subfamily })
    faces.push(bytes)
    install(`${family}-${subfamily}.ttf`, bytes)
  }
  const fonts = systemFonts()
  // FI is a PostScript name and wins although the family is unknown. Foo-Bold is nobody's
  // PostScript name, so its word "Bold" chooses within the family, and with an empty family
  // nothing is left to choose from.
  for (const [psName, family, face] of [
    ['Halfway-Bold', 'Halfway', 9],
    ['Franklin-Bold', 'Franklin', 12],
    ['', 'Franklin', 11],
    ['Upright-Italic', 'Upright', 7],
    ['Upright-Bold', 'Upright', 8],
    ['', 'Upright', 7],
    ['FI', 'Unknown', 2],
    ['Foo-Bold', 'Foo', 1],
    ['Foo-BoldItalic', 'foo', 3],
    ['', 'Foo', 0],
    ['Foo-Bold', '', undefined],
    ['', 'Bar', undefined],
  ] as const) {
    expect(fonts.findSystemFont(psName, family), `${psName} of ${family}`).toEqual(face === undefined ? null : faces[face])
  }
})

test('a face of a collection comes as a font of its own; a bad neighbour does not hide it', () => {
  // Three bytes cannot be UTF-16 text, which this record's platform and encoding call for.
  const bad = { family: 'Bad', tables: { name: nameTable([[3, 1, 1, Buffer.from('odd')]]) } }
  const good: FakeFace = { family: 'Good', widths: { a: 250, b: 750 } }
  install('all.ttc', fakeCollection([bad, good]))
  install('many.ttc', fakeCollection(Array.from({ length: 65 }, () => ({ family: 'Many' }))))
  const fonts = systemFonts()
  // Equal to the same face made alone: the answer is a complete font, not a slice of the
  // collection.
  expect(fonts.findSystemFont('', 'Good')).toEqual(fakeFont(good))
  expect(fonts.isFamilyInstalled('Many')).toBe(false)
  // Three bytes are too few for the signature; without the length check, reading it would throw.
  expect([Buffer.from('OTTO'), Buffer.from('true'), Buffer.from('OTT')].map(isTruetype)).toEqual([false, true, false])
})

test('names are read in every language and encoding, and one that is damaged costs only itself', () => {
  // Each record holds platform, encoding, name ID and text. ID 1 is the family and 16 the
  // typographic family; both count as families. The record of platform 2 is passed over.
  const name = nameTable([
    [1, 0, 1, 'Caf\u00e9'],
    [3, 1, 1, '\u7d30\u660e\u9ad4'],
    [3, 1, 1, Buffer.from('odd')],
    [2, 0, 1, 'Elsewhere'],
    [0, 3, 16, 'Design'],
  ])
  install('a.ttf', fakeFont({ tables: { name } }))
  const fonts = systemFonts()
  expect(['Caf\u00e9', '\u7d30\u660e\u9ad4', 'Design', 'Elsewhere'].map(family => fonts.isFamilyInstalled(family))).toEqual([
    true,
    true,
    true,
    false,
  ])
})

test('characters have the widths of the family\u2019s face; those that it lacks have none', () => {
  install('a.ttf', fakeFont({ family: 'Foo', widths: { a: 500, b: 250, '\u{1f600}': 1000 } }))
  install('b.ttf', fakeFont({ family: 'Foo', subfamily: 'Bold', widths: { a: 600 } }))
  install('symbols.ttf', fakeFont({ family: 'Symbols', tables: { cmap: characterMap([[3, 0, 'a']]) } }))
  const fonts = systemFonts()
  // Twips are a twentieth of a point: 500 of 1000 units at 12 pt are 0.5 × 12 × 20 = 120. The
  // emoji is two UTF-16 units but gets one width.
  expect(fonts.advanceWidths('foo', 'ab\u{1f600}?', 12)).toEqual([120, 60, 240, Number.NaN])
  expect(fonts.advanceWidths('Foo', 'a', 10, { bold: true })).toEqual([120])
  expect(fonts.advanceWidths('Foo', '', 10)).toEqual([])
  expect(fonts.advanceWidths('Symbols', 'a', 10)).toBeNull()
  expect(fonts.advanceWidths('Bar', 'a', 10)).toBeNull()
})

test('a text is covered by one face with outlines, a regular one if possible', () => {
  const regular = fakeFont({ family: 'B', widths: { x: 500, y: 500 } })
  install('a.ttf', fakeFont({ family: 'A', subfamily: 'Bold', widths: { x: 500, y: 500 } }))
  install('b.ttf', regular)
  // This face has both x and z, so only its COLR table can be why "xz" finds nothing.
  install('c.ttf', fakeFont({ family: 'C', widths: { x: 500, z: 500 }, tables: { COLR: Buffer.alloc(14) } }))
  const fonts = systemFonts()
  expect(fonts.findFontCovering('x\r\ny')).toEqual(regular)
  // Line breaks are dropped before the search, so a text of nothing else has no characters to
  // cover and gives null.
  expect(['\n', 'xz', 'xq'].map(text => fonts.findFontCovering(text))).toEqual([null, null, null])
})

test('vertical metrics tell what the face has', async () => {
  const heights = { hhea: [900, -300, 50], typo: [700, -200, 90], win: [1000, 400], useTypo: true } as const
  // The copies turn the readonly tuples into plain arrays.
  install(
    'full.ttf',
    fakeFont({ family: 'Full', heights: { ...heights, hhea: [...heights.hhea], typo: [...heights.typo], win: [...heights.win] } }),
  )
  install('bare.ttf', fakeFont({ family: 'Bare', tables: { 'OS/2': undefined } }))
  install('none.ttf', fakeFont({ family: 'None', tables: { hhea: undefined } }))
  // The fonts are looked for in a thread.
  const fonts = systemFonts()
  const full = { unitsPerEm: 1000, hheaAscender: 900, hheaDescender: -300, hheaLineGap: 50 }
  expect(await fonts.familyVerticalMetrics('Full')).toEqual({
    ...full,
    typoAscender: 700,
    typoDescender: -200,
    typoLineGap: 90,
    winAscent: 1000,
    winDescent: 400,
    useTypoMetrics: true,
  })
  expect(await fonts.familyVerticalMetrics('Bare')).toMatchObject({
    hheaAscender: 800,
    typoAscender: null,
    winAscent: null,
    useTypoMetrics: false,
  })
  // Null here comes from an installed face without hhea, and is cached as an answer; on the next
  // line it means that there is no such family.
  expect(await fonts.familyVerticalMetrics('None')).toBeNull()
  expect(await fonts.familyVerticalMetrics('Nowhere')).toBeNull()
})

test('later runs open only font files that have changed', async () => {
  const file = install('a.ttf', fakeFont({ family: 'Foo', heights: { hhea: [800, -200, 0] } }))
  utimesSync(file, 1, 1)
  const ascender = async () => {
    const fonts = systemFonts()
    // Scanning first brings the list of names up to date even when the cached heights would answer
    // alone. The last check needs that, since the list must forget the removed file too.
    fonts.getFontIndex()
    return (await fonts.familyVerticalMetrics('Foo'))?.hheaAscender
  }
  expect(await ascender()).toBe(800)

  // Nobody can tell but by opening it.
  writeFileSync(file, Buffer.alloc(statSync(file).size))
  // Same size and same time make the same stamp, so the zeros go unnoticed and both caches still
  // answer.
  utimesSync(file, 1, 1)
  expect(await ascender()).toBe(800)
  expect(systemFonts().isFamilyInstalled('Foo')).toBe(true)

  install('a.ttf', fakeFont({ family: 'Foo', heights: { hhea: [850, -200, 0] } }))
  expect(await ascender()).toBe(850)

  rmSync(file)
  expect(await ascender()).toBeUndefined()
  // Looks through every cache file: the list is rewritten because it has fewer files, and the
  // heights because the family is gone.
  expect(
    readdirSync(join(folder, 'cache'))
      .map(name => readFileSync(join(folder, 'cache', name), 'utf8'))
      .join(),
  ).not.toContain('a.ttf')
})

test('a cache that is damaged is made anew', async () => {
  install('a.ttf', fakeFont({ family: 'Foo' }))
  const cache = join(folder, 'cache')
  mkdirSync(cache)
  // In turn: broken JSON, an array instead of a record, an entry under Foo's own key whose path is
  // no string, and a list of another version. Each round overwrites what the round before
  // repaired.
  for (const text of ['{"foo":', '[1]', '{"foo":{"path":1}}', '{"version":1,"files":7}']) {
    for (const name of ['installed-fonts.json', 'font-vertical-metrics.json']) writeFileSync(join(cache, name), text)
    const fonts = systemFonts()
    expect(fonts.isFamilyInstalled('Foo'), text).toBe(true)
    expect((await fonts.familyVerticalMetrics('Foo'))?.hheaAscender, text).toBe(800)
  }
})
