/*
 * Checks how `ShapedWidths` picks a face, estimates a width and lets a page's answer replace it.
 * Fake fonts with set advances go through the real shaping engine, so the expected widths follow
 * by arithmetic, and plain functions play the page. Fonts, widths and the queue of unmeasured
 * texts live in the instance, so the steps within a test depend on their order.
 */
import { expect, test, vi } from 'vitest'
import { fakeFont } from '../../../test/fakes/font'
import { ShapedWidths, type PossibleFace, type ShapedStyle } from '.'
import { loadShaper } from './shaper'

const shaper = await loadShaper()

const ALEF = '\u0627'
const BET = '\u05d1'

/** A face with an alef of this width, or without one. */
function face(family: string, alef?: number): PossibleFace & { reads: number } {
  const given = {
    family,
    reads: 0,
    open() {
      given.reads++
      return shaper(fakeFont({ family, widths: alef === undefined ? { a: 500 } : { [ALEF]: alef, '|': 100 } }), 400)
    },
  }
  return given
}

const style = (...faces: PossibleFace[]): ShapedStyle => ({ bold: false, italic: false, faces: () => faces })

test('texts are shaped with the first face that knows their script', async () => {
  const widths = new ShapedWidths()
  const known = face('Known', 300)
  const unknown = face('Unknown')
  expect(widths.shapedMeasure(ALEF, 10, style(known))).toBeUndefined()
  await widths.shapedMetricsReady()
  // Two alefs of 300 units at 10 px, with 1000 units to the em: 600 / 1000 * 10.
  expect(widths.shapedMeasure(ALEF + ALEF, 10, style(unknown, known))).toBeCloseTo(6)
  expect(widths.shapedFamily(ALEF, style(unknown, known))).toBe('Known')
  for (const text of ['Latin', BET]) expect(widths.shapedMeasure(text, 10, style(unknown))).toBeUndefined()
  // Once for Arabic and once for Hebrew: a face that lacks the script is remembered as such, and
  // "Latin" opens none.
  expect(unknown.reads).toBe(2)
})

test('what a page has measured counts from then on; what it could not measure is asked again', async () => {
  const widths = new ShapedWidths()
  await widths.shapedMetricsReady()
  const known = face('Known', 300)
  const measure = (text: string, bold = false) => widths.shapedMeasure(text, 12, { ...style(known), bold })
  const asked: string[][] = []
  const page = (answer: (text: string) => unknown) => (texts: readonly { key: string; text: string }[]) => {
    asked.push(texts.map(({ text }) => text))
    return Promise.resolve(Object.fromEntries(texts.map(({ key, text }) => [key, answer(text)])))
  }
  expect(await widths.refineComplexWidths(page(() => 1))).toBe(false)

  const barred = `a|b|${ALEF}`
  measure(ALEF)
  measure(barred)
  // A refusal or a late answer puts both texts back in the queue, in the same order.
  expect(await widths.refineComplexWidths(() => Promise.reject(new Error('the page is gone')))).toBe(false)
  expect(await widths.refineComplexWidths(() => new Promise(() => undefined), 20)).toBe(false)
  expect(await widths.refineComplexWidths(page(text => (text === ALEF ? 250 : null)))).toBe(true)
  // The page's 250 holds at 100 px, so 12 px give 30.
  expect(measure(ALEF)).toBe(30)
  // Bold has a key of its own, so this is an estimate again, 300 / 1000 * 12, and it queues the
  // bold alef behind the barred text.
  expect(measure(ALEF, true)).toBeCloseTo(3.6)
  expect(await widths.refineComplexWidths(page(() => Number.NaN))).toBe(false)
  expect(asked).toEqual([
    [ALEF, barred],
    [barred, ALEF],
  ])
})

test('without the shaping engine texts have no shaped width', async () => {
  const warning = vi.spyOn(console, 'warn').mockImplementation(() => undefined)
  const widths = new ShapedWidths(() => Promise.reject(new Error('no engine')))
  await widths.shapedMetricsReady()
  warning.mockRestore()
  expect(widths.shapedMeasure(ALEF, 10, style(face('Known', 300)))).toBeUndefined()
})
