// A workbook of a million cells beside an empty one, in the real program: how soon its first cells are shown, how long a frame takes
// while it scrolls, and a key until its letter is seen. The page's memory after scrolling past the first half, and past everything.

import { chmodSync, writeFileSync } from 'node:fs'
import { join } from 'node:path'
import type { Frame, Page } from 'playwright-core'
import { createFolder, removeFolder, startProgram } from '../test/fakes/program'
import { buildXlsx } from '../test/fakes/xlsx'
import { measureKeys, row } from '../tools/measure'

const ROWS = 100_000
const FRAMES = 120
/** Parts of the whole height. */
const HALVES = [
  [0, 0.5],
  [0.5, 1],
] as const

interface Times {
  firstCells: number
  frame: number
  key: number
  memory: readonly number[]
}

export async function bench(): Promise<void> {
  const folder = createFolder()
  const empty = await useSheet(folder, 'Empty', '<row r="1"><c r="A1"><v>1</v></c></row>')
  const full = await useSheet(folder, 'Million', Array.from({ length: ROWS }, (_, at) => rowOf(at)).join(''))
  await removeFolder(folder)
  row('the first cells of a small workbook', empty.firstCells)
  row('the first cells of a million', full.firstCells)
  row('a frame while an empty sheet scrolls', empty.frame)
  row('a frame while a million cells scroll', full.frame, empty.frame, 2)
  row('a key in an empty sheet', empty.key)
  row('a key among a million cells', full.key, empty.key, 2)
  const [half, all] = full.memory
  console.log(`  ${'memory past half of its rows, and past all'.padEnd(44)}${half!.toFixed(0).padStart(4)} and ${all!.toFixed(0)} MB`)
}

function rowOf(at: number): string {
  const cells = Array.from({ length: 10 }, (_, column) => {
    const address = `${'ABCDEFGHIJ'[column]}${at + 1}`
    return column === 2
      ? `<c r="${address}" t="inlineStr"><is><t>party ${at % 97}</t></is></c>`
      : `<c r="${address}"><v>${at * 10 + column}</v></c>`
  })
  return `<row r="${at + 1}">${cells.join('')}</row>`
}

async function useSheet(folder: string, name: string, rows: string): Promise<Times> {
  const file = join(folder, `${name}.xlsx`)
  writeFileSync(file, await buildXlsx({ sheets: { [name]: rows } }))
  chmodSync(file, 0o666)
  const program = await startProgram({ userData: join(folder, name), arguments: [file] })
  const page = await program.page('sheets')
  await page.locator('.grid .cm-content[aria-label$=" A1"]:not([aria-label^="empty"])').waitFor()
  const firstCells = await page.evaluate(() => performance.now())
  const frame = await frameTime(page)
  const memory: number[] = []
  for (const [from, to] of HALVES) {
    await page.evaluate(scrollPast, { from, to })
    memory.push(await memoryOf(program.window, page))
  }
  await page.locator('.grid').click({ position: { x: 300, y: 300 } })
  const key = await measureKeys(program.window, page)
  await program.stop()
  return { firstCells, frame, key, memory }
}

/** What the page itself does for one frame: the rest is waiting for the screen. */
async function frameTime(page: Frame): Promise<number> {
  return page.evaluate(async frames => {
    const scroller = document.querySelector('.grid-scroller')!
    const { port1, port2 } = new MessageChannel()
    const times: number[] = []
    for (let at = 0; at < frames; at++) {
      scroller.scrollTop += 60
      const painted = new Promise(resolve => (port2.onmessage = resolve))
      const started = await new Promise<number>(resolve =>
        requestAnimationFrame(() => {
          resolve(performance.now())
          requestAnimationFrame(() => port1.postMessage(0))
        }),
      )
      await painted
      times.push(performance.now() - started)
    }
    return times.toSorted((a, b) => a - b)[frames >> 1]!
  }, FRAMES)
}

/** Runs in the page. */
async function scrollPast({ from, to }: { from: number; to: number }): Promise<void> {
  const scroller = document.querySelector('.grid-scroller')!
  for (let part = from; part <= to; part += 0.001) {
    scroller.scrollTop = scroller.scrollHeight * part
    await new Promise(resolve => setTimeout(resolve, 16))
  }
}

/** In megabytes, once what nobody uses is gone. */
async function memoryOf(window: Page, page: Frame): Promise<number> {
  const session = await window.context().newCDPSession(page)
  await session.send('HeapProfiler.collectGarbage')
  const { usedSize } = await session.send('Runtime.getHeapUsage')
  await session.detach()
  return usedSize / 2 ** 20
}
