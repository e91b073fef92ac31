// The page of the presentation editor in the real program: a letter on a slide of 100 shapes beside one on a slide with nothing else,
// a shape that is dragged there, and the first slide of 200 beside that of a deck of one.

import { chmodSync, writeFileSync } from 'node:fs'
import { join } from 'node:path'
import type { Frame } from 'playwright-core'
import { pptxBytes, shapeXml } from '../test/fakes/pptx'
import { createFolder, removeFolder, startProgram, type StartedProgram } from '../test/fakes/program'
import { median, row } from '../tools/measure'

const SLIDES = 200
const SHAPES = 100
const LETTERS = 40
const MOVES = 60
/**
 * A pixel at 96 to the inch, as 914,400 of these units make an inch: 914,400 / 96 = 9,525. The
 * boxes are placed in pixels and multiplied by this.
 */
const EMU = 9525

declare global {
  // It has to be var, since let and const do not become properties of globalThis. The array lives
  // in the page, where the watchers fill it; the benchmark reads it through evaluate.
  var paintTimes: number[]
}

/**
 * Three decks are opened one after the other, each in a program with its own user folder. The deck
 * with one box gives the base for letters and for the first slide; the base for dragging is the
 * idle time of the full slide itself.
 */
export async function bench(): Promise<void> {
  const folder = createFolder()
  const empty = await inDeck(folder, 'one', [box(2, 100, 100)], async ({ window }, page, firstSlide) => ({
    firstSlide,
    letter: await typeLetters(window, page),
  }))
  // Ten in a row, 120 pixels apart, and rows 66 apart. The boxes are 110 by 56, so they do not
  // overlap; the last one, at 99, lies at 1100, 614 and has the id 101.
  const shapes = Array.from({ length: SHAPES }, (_, at) => box(at + 2, 20 + (at % 10) * 120, 20 + Math.floor(at / 10) * 66))
  // Typing comes before dragging, and the two must not run at once: both keep their times in
  // paintTimes, and each watcher starts by replacing it.
  const full = await inDeck(folder, 'shapes', [shapes.join('')], async ({ window }, page) => ({
    letter: await typeLetters(window, page),
    ...(await drag(window, page)),
  }))
  const many = await inDeck(folder, 'many', Array<string>(SLIDES).fill(box(2, 100, 100)), async (_, __, firstSlide) => firstSlide)
  await removeFolder(folder)
  row('a letter on a slide with one text', empty.letter)
  row(`a letter on a slide of ${SHAPES} shapes`, full.letter, empty.letter, 2)
  row('a frame while nothing happens there', full.idle)
  row('a frame while a shape is dragged there', full.dragged, full.idle, 1)
  row('the first slide of one', empty.firstSlide)
  row(`the first slide of ${SLIDES}`, many, empty.firstSlide)
}

function box(id: number, x: number, y: number): string {
  const place = `<a:xfrm><a:off x="${x * EMU}" y="${y * EMU}"/><a:ext cx="${110 * EMU}" cy="${56 * EMU}"/></a:xfrm>`
  const spPr = `${place}<a:prstGeom prst="roundRect"/><a:solidFill><a:srgbClr val="D9E2EF"/></a:solidFill>`
  return shapeXml({ id, spPr, text: '<a:p><a:r><a:rPr sz="1000"/><a:t>Notice</a:t></a:r></a:p>' })
}

/**
 * The last argument is the time that inDeck took before the work began.
 */
type Work<Result> = (program: StartedProgram, page: Frame, firstSlideMs: number) => Promise<Result>

async function inDeck<Result>(folder: string, name: string, slides: string[], work: Work<Result>): Promise<Result> {
  const file = join(folder, `${name}.pptx`)
  writeFileSync(file, await pptxBytes({ slides }))
  // Writable for everybody, whatever the umask has taken away when the file was made.
  chmodSync(file, 0o666)
  const program = await startProgram({ userData: join(folder, name), arguments: [file] })
  const page = await program.page('slides')
  await page.locator('.slide-canvas [data-text] text').first().waitFor()
  // The page's clock starts with the page, so this leaves out the time that the program took
  // before it. The second of rest that follows is not part of it.
  const firstSlide = await page.evaluate(() => performance.now())
  await page.waitForTimeout(1_000)
  const result = await work(program, page, firstSlide)
  await program.stop()
  return result
}

/** From a key to the frame after the host's answer has changed the slide. */
async function typeLetters(window: StartedProgram['window'], page: Frame): Promise<number> {
  await page.locator('.slide-canvas [data-text] text').first().click()
  // The caret shows that the click has opened the text for typing; keys pressed sooner could go
  // elsewhere.
  await page.locator('.slide-caret').waitFor({ state: 'attached' })
  await page.evaluate(watchPaints)
  for (let count = 0; count < LETTERS; count++) {
    await window.keyboard.press('e')
    // The pause gives the host time to answer before the next key, as watchPaints follows one key
    // at a time.
    await page.waitForTimeout(80)
  }
  await window.keyboard.press('Escape')
  return median(await page.evaluate(() => globalThis.paintTimes))
}

/** Runs in the page. */
function watchPaints(): void {
  globalThis.paintTimes = []
  let pressedAt: number | undefined
  // The time stamp of an event and performance.now() share a clock. Capturing sees the key before
  // the handlers further down do. A key that comes while another still waits is not noted: with
  // keys at 100 and 180 and the frame at 210, one time of 110 is kept.
  addEventListener('keydown', ({ timeStamp }) => (pressedAt ??= timeStamp), true)
  new MutationObserver(() => {
    const from = pressedAt
    if (from === undefined) return
    // Cleared with the first change, so that further changes from the same key add no second time.
    pressedAt = undefined
    requestAnimationFrame(() => globalThis.paintTimes.push(performance.now() - from))
  }).observe(document.querySelector('.slide-canvas .painted-slide')!, { subtree: true, childList: true })
}

async function drag({ mouse }: StartedProgram['window'], page: Frame): Promise<{ idle: number; dragged: number }> {
  // The watcher runs on through both parts: first a second in which nothing is done, then the
  // moves.
  await page.evaluate(watchFrames)
  await page.waitForTimeout(1_000)
  const idle = median(await page.evaluate(() => globalThis.paintTimes))
  const { x, y } = (await page.locator('.slide-canvas [data-text] text').last().boundingBox())!
  // Up and left of the text's own box, so that the press does not land on the text.
  await mouse.move(x - 6, y - 6)
  await mouse.down()
  // Emptied after the press, so that idle frames and the press itself do not count. The watcher
  // goes on with the new array.
  await page.evaluate(() => (globalThis.paintTimes = []))
  // The first move stays where the press was; the last is 236 pixels further left and 118 further
  // up.
  for (let move = 0; move < MOVES; move++) await mouse.move(x - 6 - move * 4, y - 6 - move * 2)
  // Read before the button is released, so the drop is left out.
  const dragged = median(await page.evaluate(() => globalThis.paintTimes))
  await mouse.up()
  return { idle, dragged }
}

/** Runs in the page: how long each frame takes. */
function watchFrames(): void {
  globalThis.paintTimes = []
  let last = performance.now()
  // A named function would need a helper that only the benchmark has.
  const frames = {
    next(this: void, now: number): void {
      // The array is looked up anew in each frame, which is why drag may replace it meanwhile. The
      // first time runs from the call and not from a frame, so it can be shorter than the others.
      globalThis.paintTimes.push(now - last)
      last = now
      requestAnimationFrame(frames.next)
    },
  }
  requestAnimationFrame(frames.next)
}
