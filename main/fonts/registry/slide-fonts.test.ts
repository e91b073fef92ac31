/*
 * Runs SlideFonts from end to end on small fonts that are written to a folder for each test, next
 * to the fonts that the program really ships. The faces mostly differ in the width of the letter
 * "a", so the width that comes back tells which file has answered. Texts are set at 1000 px, where
 * it equals the number given to the fake font. Measuring has a side effect that several tests
 * build on: the first look at a style also publishes the face that pages must be handed, so ids
 * are listed only after widths have been asked for.
 */
import { mkdirSync, mkdtempSync, readdirSync, rmSync, writeFileSync } from 'node:fs'
import { tmpdir } from 'node:os'
import { dirname, join } from 'node:path'
import { fileURLToPath } from 'node:url'
import { afterEach, beforeEach, expect, test } from 'vitest'
import { fakeCollection, fakeFont, type FakeFace } from '../../../test/fakes/font'
import type { TextToMeasure } from '../page-measuring'
import { SystemFonts } from '../system'
import type { TextStyle } from '../text-metrics'
import { SlideFonts } from '.'

/**
 * The real folder, so that Carlito and Liberation Sans are there even in tests that write no font
 * at all.
 */
const RESOURCES = fileURLToPath(new URL('../../../resources', import.meta.url))
const GAP = '|'
/** A table "fvar" with the one axis that matters here. */
const WEIGHT_AXIS = Buffer.concat([Buffer.from([0, 1, 0, 0, 0, 16, 0, 2, 0, 1, 0, 20, 0, 0, 0, 4]), Buffer.from('wght'), Buffer.alloc(16)])

/**
 * All instances made within one test share it, so fonts written by a second call of slideFonts are
 * also in the folders of the first.
 */
let folder: string

beforeEach(() => {
  folder = mkdtempSync(join(tmpdir(), 'fonts-'))
})

afterEach(() => rmSync(folder, { recursive: true }))

/** Writes fonts by their paths: "system/a.ttf", "userData/fonts/a.ttf", "office/a.ttf" or "cloud/4/CloudFonts/Foo/1.ttf". */
function slideFonts(
  files: Record<string, FakeFace | readonly FakeFace[] | Buffer> = {},
  platform: 'linux' | 'windows' = 'linux',
): SlideFonts {
  for (const [path, face] of Object.entries(files)) {
    const file = join(folder, path)
    mkdirSync(dirname(file), { recursive: true })
    // The cast is needed because Array.isArray does not rule out a readonly array for the type
    // checker.
    writeFileSync(file, Buffer.isBuffer(face) ? face : Array.isArray(face) ? fakeCollection(face) : fakeFont(face as FakeFace))
  }
  // Everything but the shipped fonts lies below the test's folder, so what is installed on the
  // machine does not change the answers. The store is "userData/fonts", since SlideFonts adds the
  // last part itself.
  return new SlideFonts({
    installed: new SystemFonts({ folders: [join(folder, 'system')] }),
    folders: { hidden: [join(folder, 'office')], cloudCaches: [join(folder, 'cloud')] },
    temporary: folder,
    resources: RESOURCES,
    userData: join(folder, 'userData'),
    platform,
  })
}

/** "Foo", "Foo|b", "Foo|i", "Foo|bi". */
function styleOf(request: string): TextStyle {
  // Without a "|" there are no flags, and the style is the regular one.
  const [fontFamily = '', flags = ''] = request.split(GAP)
  return { fontFamily, bold: flags.includes('b'), italic: flags.includes('i'), fontSizePx: 1000 }
}

/** The width of "a", by which the tests tell faces apart, the family to draw with, and whether it is a substitute. */
function found(fonts: SlideFonts, request: string): unknown[] {
  // Asked for anew each time, because a reset drops the old metrics object and makes another.
  const metrics = fonts.getFontMetrics()
  const style = styleOf(request)
  // The third item is left out for a family that was really found, so an expected pair also states
  // that it is no substitute.
  return [metrics.measure('a', style), metrics.displayFamily!(style), ...(metrics.substituted!(style) ? ['substitute'] : [])]
}

const face = (family: string, a: number, fields: FakeFace = {}): FakeFace => ({ family, widths: { a }, ...fields })
const bold = { subfamily: 'Bold', weight: 700 }
/** Of the shipped Liberation Sans, which stands in for families that are nowhere. */
const LAST_RESORT = [(1139 / 2048) * 1000, 'Liberation Sans', 'substitute']

test('a family is found by the names in its files, by the names of the files, by aliases and by substitutes', () => {
  // The installed Liberation Sans has a width of 141 and the shipped one about 556, so 141 also
  // shows that installed fonts go first.
  const installed = {
    'system/truetype/times.ttf': face('Times New Roman', 101),
    'system/truetype/timesbd.ttf': face('Times New Roman', 102, bold),
    'system/truetype/timesz.ttf': face('Times New Roman', 103, { subfamily: 'Bold Oblique' }),
    'system/cjk.ttc': [face('Noto Sans CJK JP', 111), face('Noto Sans CJK KR', 112)],
    'system/YuGothM.ttf': face('Nameless Gothic', 121),
    'system/Odd[wght].ttf': face('Something', 131),
    'system/LiberationSans-Regular.ttf': face('Liberation Sans', 141),
    'system/broken.ttf': fakeFont(face('Broken', 151)).subarray(0, 400),
  }
  const fonts = slideFonts(installed)
  for (const [request, ...answer] of [
    ['Times New Roman', 101, 'Times New Roman'],
    ['times-new roman|b', 102, 'Times New Roman'],
    ['Times New Roman|bi', 103, 'Times New Roman'],
    // What a page takes too: the slant counts before the weight.
    ['Times New Roman|i', 103, 'Times New Roman'],
    ['Noto Sans CJK KR', 112, 'Noto Sans CJK KR'],
    ['Yu Gothic', 121, 'Nameless Gothic'],
    ['Odd', 131, 'Something'],
    ['Arial', 141, 'Liberation Sans'],
    ['Unheard Of', 141, 'Liberation Sans', 'substitute'],
    ['Garamond', 101, 'Times New Roman', 'substitute'],
    // No Latin font stands in for one with Japanese letters.
    ['Kozuka', 121, 'Nameless Gothic', 'substitute'],
    ['Malgun Gothic', 141, 'Liberation Sans', 'substitute'],
    ['Broken', 141, 'Liberation Sans', 'substitute'],
  ] as const) {
    expect(found(fonts, request), request).toEqual(answer)
  }
  // An alias such as Liberation Sans for Arial counts as available, a mere substitute does not.
  expect(['Arial', 'Unheard Of', 'Malgun Gothic', ''].map(family => fonts.familyAvailable(family))).toEqual([true, false, false, false])
})

test('the shipped Carlito stands in for Calibri, with kerning and the height of its windows metrics', async () => {
  const fonts = slideFonts()
  const metrics = fonts.getFontMetrics()
  const style = styleOf('Calibri')
  expect([metrics.displayFamily!(style), metrics.substituted!(style), fonts.familyAvailable('Calibri')]).toEqual(['Carlito', false, true])
  expect(metrics.measure('a', style)).toBeCloseTo((981 / 2048) * 1000)
  // Known before the shaping engine is.
  expect(metrics.measure('AV', style)).toBeGreaterThan(1000)
  // The metrics object stays the same: once the engine is ready it forgets its entries and
  // resolves the faces again, now with kerning.
  await fonts.ready()
  // Kerning draws the pair together by 89 of 2048 units, about 43.5 px at this size.
  expect(metrics.measure('AV', { ...style, kerning: false }) - metrics.measure('AV', style)).toBeCloseTo((89 / 2048) * 1000)
  // At 2048 px one pixel is one unit of the font, so these are the font's own numbers: 1950 + 550
  // = 2500.
  expect(metrics.metrics({ ...style, fontSizePx: 2048 })).toEqual({ ascent: 1950, descent: 550, lineHeight: 2500 })
  expect(fonts.listPrivateFontFaces().map(({ id }) => id)).toEqual(['Carlito|00'])
})

test('fonts that pages do not find by name are handed to them, in the style that they really have', () => {
  const storeFace = face('Added', 201)
  const fonts = slideFonts({
    'userData/fonts/Added-regular.ttf': storeFace,
    'userData/fonts/Added-bold.ttf': face('Added', 202, bold),
    'office/plain.ttf': face('Plain', 211),
    'office/Heavy.ttf': face('Heavy', 221, { weight: 700 }),
    'userData/fonts/Slanted.ttf': face('Slanted', 241),
    'userData/fonts/Slanted-Italic.ttf': face('Slanted', 242, { subfamily: 'Italic', slant: -12 }),
    'userData/fonts/Corporate.ttf': face('Corporate', 281),
    'userData/fonts/Corporate-Light.ttf': face('Corporate', 282, { subfamily: 'Light', designFamily: 'Corporate Light' }),
    'userData/fonts/One.ttc': [face('One', 251), face('Two', 252)],
    'userData/fonts/Many.ttf': face('Many', 261, { tables: { fvar: WEIGHT_AXIS, HVAR: Buffer.alloc(20) } }),
    'cloud/4/CloudFonts/Cloudy/123.ttf': face('Cloudy', 231),
    'cloud/4/CloudFonts/Cloudy/456.ttf': face('Cloudy', 232, bold),
    'cloud/4/CloudFonts/Cloudy/567.ttf': face('Cloudy', 234, { ...bold, subfamily: 'Bold Oblique', slant: -12 }),
    'cloud/4/CloudFonts/Cloudy/789.ttf': face('Cloudy Semibold', 233),
  })
  // The digits of an id stand for bold and italic as the face has them, not as they were asked
  // for. "Slanted|bi" gets the italic file, which is not bold, and is published as 01, so that the
  // page thickens it itself.
  const faces = [
    ['Added', 201, 'Added|00'],
    ['Added|b', 202, 'Added|10'],
    ['Plain|b', 211, 'Plain|00'],
    ['Heavy|b', 221, 'Heavy|10'],
    ['Slanted|bi', 242, 'Slanted|01'],
    ['Corporate', 281, 'Corporate|00'],
    ['Corporate Light', 282, 'Corporate Light|00'],
    ['Two', 252, 'Two|00'],
    // Serves for all weights, but not for the slant.
    ['Many|bi', 261, 'Many|10'],
    ['Cloudy|b', 232, 'Cloudy|10'],
    ['Cloudy|bi', 234, 'Cloudy|11'],
    ['Cloudy Semibold', 233, 'Cloudy Semibold|00'],
  ] as const
  expect(faces.map(([request]) => found(fonts, request)[0])).toEqual(faces.map(([, width]) => width))
  // Ids come in the order of first publication, which is the order of the requests above.
  expect(fonts.listPrivateFontFaces().map(({ id }) => id)).toEqual(faces.map(([, , id]) => id))
  expect(fonts.getPrivateFontData('Added|00')).toEqual(fakeFont(storeFace))
  expect(fonts.getPrivateFontData('Other|00')).toBeUndefined()
  // The bytes are read from the file at each call, so a published id yields nothing once its file
  // is gone.
  rmSync(join(folder, 'userData'), { recursive: true })
  expect(fonts.getPrivateFontData('Added|00')).toBeUndefined()
})

test('fonts embedded in a presentation serve it, behind installed ones of the same name', async () => {
  const embedded = (typeface: string, style: 'regular' | 'bold', a: number) => ({ typeface, style, sfnt: fakeFont(face(typeface, a)) })
  const fonts = slideFonts({ 'system/here.ttf': face('Here', 301) })
  const faces = [embedded('Here', 'regular', 302), embedded('Only Bold', 'bold', 303), embedded(' ', 'regular', 304)]
  // Registered before anything is measured, so the registry is first made with these faces and
  // needs no reset.
  expect(await fonts.registerEmbeddedFonts(faces)).toBe(true)
  // The same family and style a second time is not new, even with other bytes; the 303 below shows
  // that the first face stays.
  expect(await fonts.registerEmbeddedFonts([embedded('Only Bold', 'bold', 305)])).toBe(false)
  expect(['Here', 'Only Bold|bi', 'Only Bold'].map(request => found(fonts, request)[0])).toEqual([301, 303, LAST_RESORT[0]])

  // Another program has changed the file that a later run finds.
  const kept = join(folder, 'dovetrail-embedded-fonts')
  for (const name of readdirSync(kept)) writeFileSync(join(kept, name), 'planted')
  const later = slideFonts()
  await later.registerEmbeddedFonts(faces)
  // A new instance knows only the folder and the faces given to it, so 303 must come from the
  // given bytes and not from the changed file.
  expect(found(later, 'Only Bold|b')[0]).toBe(303)
})

test('what no sum of letters tells is as wide as the page draws it, in the font that it was told', async () => {
  const fonts = slideFonts({ 'system/foo.ttf': face('Foo', 101) })
  await fonts.ready()
  // Nothing on this machine has a tick, and only the last font knows Hebrew.
  const style = styleOf('Foo|b')
  const texts = [
    ['a ✓', 'Foo'],
    ['שכר', 'Liberation Sans'],
  ] as const
  const metrics = fonts.getFontMetrics()
  const widths = () => texts.map(([text]) => metrics.measure(text, style))
  // This also puts both texts on the list of what the page is asked to measure.
  const estimates = widths()
  expect(texts.map(([text]) => metrics.displayFamily!(style, text))).toEqual(texts.map(([, family]) => family))
  // Plays the page: it checks what is asked and answers 12 and 13, which become 120 and 130 at
  // 1000 px.
  const inPage = async (asked: readonly TextToMeasure[]) => {
    expect(asked.map(({ text, family, bold: isBold }) => [text, family, isBold])).toEqual(texts.map(asNamed => [...asNamed, true]))
    return Object.fromEntries(asked.map(({ key }, index) => [key, 12 + index]))
  }
  // The items are evaluated from left to right, so the widths are read after the refinement. The
  // last one makes sure that 120 was not the estimate already.
  expect([await fonts.refineComplexWidths(inPage), widths(), estimates.includes(120)]).toEqual([true, [120, 130], false])
})

test('added fonts are seen after a reset', () => {
  const fonts = slideFonts()
  expect(found(fonts, 'New')).toEqual(LAST_RESORT)
  // Called only to write the files into the same folder; the instance that it returns is not used.
  slideFonts({ 'userData/fonts/New.ttf': face('New', 401), 'system/Installed.ttf': face('Installed', 402) })
  expect(found(fonts, 'New')).toEqual(LAST_RESORT)
  fonts.resetFontMetrics()
  expect(['New', 'Installed'].map(family => found(fonts, family))).toEqual([
    [401, 'New'],
    [402, 'Installed'],
  ])
})

test('marks over letters take no room, also in fonts where all characters are alike', () => {
  const fonts = slideFonts({ 'system/mono.ttf': { family: 'Mono', widths: { e: 600, '\u0301': 600 } } })
  // Two letters of 600 each; with the accent's own width it would be 1800.
  expect(fonts.getFontMetrics().measure('e\u0301e', styleOf('Mono'))).toBe(1200)
})

test('damaged fonts cost nothing but themselves', async () => {
  const whole = fakeFont({ family: 'Whole', widths: { a: 501 } })
  // Cut after every 16 bytes, beginning with an empty file.
  const cut = Array.from({ length: whole.length / 16 }, (_, at) => whole.subarray(0, 16 * at))
  const changed = Array.from({ length: 60 }, (_, at) => {
    // A copy for each, or the changes would pile up in the whole font too.
    const bytes = Buffer.from(whole)
    // The directory, and what the tables begin with.
    bytes.writeUInt32BE(0xffffffff, 4 + 4 * at)
    return bytes
  })
  const sameTable = Buffer.from(whole)
  // Sets the length in ten records of the directory, which begins at byte 12, to almost that of
  // the whole file.
  for (let record = 12; record < 172; record += 16) sameTable.writeUInt32BE(whole.length - 1, record + 12)
  // A collection that claims 4294967295 faces; reading it must still come to an end.
  const endless = Buffer.concat([Buffer.from('ttcf'), Buffer.alloc(4), Buffer.alloc(4, 0xff), whole])
  const faces = [...cut, ...changed, sameTable, endless].map((sfnt, at) => ({ typeface: `Font ${at}`, style: 'regular' as const, sfnt }))
  const fonts = slideFonts({ 'system/whole.ttf': whole, 'system/endless.ttc': endless, 'system/changed.ttf': changed[3]! })
  await fonts.registerEmbeddedFonts(faces)
  for (const { typeface } of faces) {
    const [width] = found(fonts, typeface) as [number]
    // NaN fails this too. A font that is of no use may be answered by a substitute.
    expect(width, typeface).toBeGreaterThanOrEqual(0)
    // The result does not matter, only that nothing is thrown.
    fonts.getPrivateFontData(`${typeface}|00`)
  }
  expect(found(fonts, 'Whole')).toEqual([501, 'Whole'])
})
