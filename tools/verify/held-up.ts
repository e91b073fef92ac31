// While large documents are opened, changed, saved and exported, no request of their pages may hold the main process up: all other
// tabs, menus and saves wait for it.

import { randomBytes } from 'node:crypto'
import { existsSync, writeFileSync } from 'node:fs'
import { join } from 'node:path'
import type { Frame } from 'playwright-core'
import { docxBytes } from '../../test/fakes/docx'
import { watchHeldUp } from '../../test/fakes/held-up'
import { pdfBytes, pdfStream, text } from '../../test/fakes/pdf'
import { pptxBytes, shapeXml } from '../../test/fakes/pptx'
import { createFolder, removeFolder, startProgram, type StartedProgram } from '../../test/fakes/program'
import { untilThere } from '../../test/fakes/steered-browser'
import { buildXlsx } from '../../test/fakes/xlsx'

/**
 * A document to work on, and how to do so. `bytes` is a function, so the large contents are made
 * when they are written and need not all be kept.
 */
interface LargeDocument {
  name: string
  bytes: () => Promise<Uint8Array> | Uint8Array
  /** What shows that it is there. */
  shown: string
  /**
   * Called twice for each document, before saving and after it, so it must also work on a document
   * that has been changed already.
   */
  change: (program: StartedProgram, page: Frame) => Promise<void>
  isExported: boolean
}

/**
 * A request of exactly this length still passes.
 */
const MOST_MS = 50
/**
 * Random bytes hardly compress, so the files stay this large even within a zip.
 */
const PICTURE_BYTES = 30_000_000
const WORDS = 'The seller shall deliver to the buyer all documents that relate to said Property within thirty days after notice. '
/** Copies of unsaved work are written by then. */
const RECOVERY_MS = 35_000
/**
 * Waited after an export, before the document is opened again.
 */
const SHOWN_MS = 5_000

const DOCUMENTS: readonly LargeDocument[] = [
  {
    name: 'lease.docx',
    bytes: () => {
      // Four sentences in each of 3,000 paragraphs, 12,000 in all.
      const body = `<w:p><w:r><w:t>${WORDS.repeat(4)}</w:t></w:r></w:p>`.repeat(3_000)
      return docxBytes(body, { 'word/media/plan.jpg': randomBytes(PICTURE_BYTES) })
    },
    shown: '.docs-canvas .text',
    change: async (program, page) => {
      await page.locator('.docs-canvas').click()
      await program.type('Agreed')
    },
    isExported: true,
  },
  {
    name: 'notes.md',
    bytes: () => Buffer.from(`# Notes\n\n${`${WORDS}\n\n`.repeat(5_000)}`),
    shown: '.cm-content',
    change: program => program.type('Agreed'),
    isExported: true,
  },
  {
    name: 'pitch.pptx',
    bytes: () => {
      const place = '<a:xfrm><a:off x="952500" y="952500"/><a:ext cx="4762500" cy="952500"/></a:xfrm><a:prstGeom prst="rect"/>'
      // Twenty equal shapes on each of 100 slides make 2,000 texts.
      const slide = shapeXml({ id: 2, spPr: place, text: `<a:p><a:r><a:t>${WORDS}</a:t></a:r></a:p>` }).repeat(20)
      const film = 'ppt/media/film.mp4'
      const slides = Array.from({ length: 100 }, () => slide)
      return pptxBytes({ slides, parts: { [film]: randomBytes(PICTURE_BYTES) }, types: { [film]: 'video/mp4' } })
    },
    shown: '.slide-canvas [data-text] text',
    change: async program => {
      await program.press('Tab', 'Enter')
      await program.type('Agreed')
    },
    isExported: true,
  },
  {
    name: 'file.pdf',
    bytes: () => {
      // The picture has 10,000 by 3,000 pixels of one byte each, which is exactly PICTURE_BYTES.
      // Whoever changes one has to change the other.
      const entries = '/Subtype/Image/Width 10000/Height 3000/BitsPerComponent 8/ColorSpace/DeviceGray'
      // In latin1 each byte becomes one character and none is lost; read as UTF-8, random bytes
      // would be altered.
      const objects = [pdfStream(randomBytes(PICTURE_BYTES).toString('latin1'), entries)]
      return pdfBytes(
        Array.from({ length: 500 }, () => text(60, 700, WORDS, 10)),
        { objects },
      )
    },
    shown: '.pdf-sheet canvas[data-drawn]',
    change: async (program, page) => {
      // At the second change the list of pages may be open from the first. The button is clicked
      // only if page 2 is not to be seen yet.
      const isOpen = await page.getByRole('option', { name: 'Page 2', exact: true }).isVisible()
      if (!isOpen) await page.getByRole('button', { name: 'Pages', exact: true }).click()
      await page.getByRole('option', { name: 'Page 2', exact: true }).click()
      await program.press('r')
    },
    isExported: false,
  },
  {
    name: 'fees.xlsx',
    bytes: () => {
      // Row 3 holds 3 in A3 and the formula A3*2 in B3, with its result 6 stored beside it.
      const row = (at: number): string =>
        `<row r="${at}"><c r="A${at}"><v>${at}</v></c><c r="B${at}"><f>A${at}*2</f><v>${at * 2}</v></c></row>`
      // Rows count from 1 and the array from 0, hence the one added.
      return buildXlsx({ sheets: { Fees: Array.from({ length: 200_000 }, (_, at) => row(at + 1)).join('') } })
    },
    shown: '.grid .cm-content',
    change: async program => {
      await program.type('12')
      await program.press('Enter')
    },
    isExported: false,
  },
]

export async function verify(): Promise<string[]> {
  const folder = createFolder()
  // All files are written before the watch begins, so making them does not count.
  for (const { name, bytes } of DOCUMENTS) writeFileSync(join(folder, name), await bytes())
  // The watch covers the whole life of the program, from before its start until after it has
  // stopped.
  const endWatch = watchHeldUp()
  // The documents lie in the folder of the user data, so removing that one folder clears away
  // everything.
  const program = await startProgram({ userData: folder })
  try {
    for (const document of DOCUMENTS) await work(program, folder, document)
    // All documents still have an unsaved change here. The wait lets their recovery copies be
    // written while the watch runs.
    await program.window.waitForTimeout(RECOVERY_MS)
  } finally {
    // The program has to stop before its folder is removed, since it may still write there.
    await program.stop()
    await removeFolder(folder)
  }
  const told = endWatch().map(({ request, ms }) => ({ ms, line: `${request}: ${ms} ms` }))
  const problems = told.filter(({ ms }) => ms > MOST_MS).map(({ line }) => line)
  // Takes the first entry as the longest, and so relies on the order in which endWatch gives them.
  if (problems.length === 0) console.log(`  the longest: ${told[0]?.line}`)
  return problems
}

/** The last change stays unsaved. */
async function work(program: StartedProgram, folder: string, { name, shown, change, isExported }: LargeDocument): Promise<void> {
  const path = join(folder, name)
  const page = await program.open(path)
  await page.locator(shown).first().waitFor()
  // Without a change there would be nothing new to save.
  await change(program, page)
  await program.save()
  if (isExported) {
    const pdf = `${path}.pdf`
    await program.choose('File', 'Export as PDF…')
    await program.enterPath(pdf)
    // Undefined means "not yet" to untilThere, so a missing file is turned into that instead of
    // false.
    await untilThere(() => existsSync(pdf) || undefined, `${pdf} is not made`)
    // Some editors show it.
    await program.window.waitForTimeout(SHOWN_MS)
    // Goes back to the document, as the exported PDF may be in front by now. The change below
    // still uses the page from the first opening.
    await program.open(path)
  }
  await change(program, page)
}
