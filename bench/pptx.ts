// Opening a presentation of 200 slides to its first one, and saving it with one changed text, beside unzipping and zipping it.

import { randomBytes } from 'node:crypto'
import { mkdtempSync, rmSync, writeFileSync } from 'node:fs'
import { tmpdir } from 'node:os'
import { join } from 'node:path'
import type { ReadonlyBytes } from '../common'
import { ZipArchive } from '../main/files/zip'
import { readBackOfficeFile, replaceFile, type KnownFile } from '../main/hosts/shared'
import { openPptx, savePptx, type OpenedDeck } from '../main/pptx'
import { runTxn } from '../main/pptx/edit'
import { contentOf, readBackPptx } from '../main/pptx/writer'
import { pptxBytes, shapeXml } from '../test/fakes/pptx'
import { measure, measureInTurns, row } from '../tools/measure'

const SLIDES = 200
const PICTURES = 10
const PICTURE_BYTES = 1_000_000

/**
 * One deck of bytes feeds both halves. The first half times reading it; the second edits the deck
 * once, times its save, then puts pictures into that same open archive and hands a reopened copy
 * to benchReadBack. The order matters: the pictures go in after savePptx has been timed, so they
 * do not weigh on that comparison with zip.
 */
export async function bench(): Promise<void> {
  const bytes = await longPresentation()
  const unzip = await measure(() => partsOf(bytes))
  // The elements are read inside the measured function, so whatever that access costs is counted
  // here for one slide, and below for 200.
  const open = await measure(async () => (await openPptx(bytes)).deck.slides[0]!.elements)
  const readAll = await measure(async () => (await openPptx(bytes)).deck.slides.map(({ elements }) => elements))
  row('unzip', unzip)
  row('openPptx to the first slide', open, unzip, 3)
  row('openPptx to the last slide', readAll, unzip)

  const parts = await partsOf(bytes)
  const zip = await measure(() => zipped(parts))
  const opened = await openPptx(bytes)
  // The title made by longPresentation has the id 2, and the first slide has the index 0.
  const change = { op: 'setText', target: { slide: 0, el: 'e_2' }, paragraphs: [{ runs: [{ text: 'Changed' }] }] }
  // The edit is made before the clock runs, so the save is measured without it.
  runTxn(opened, { ops: [change], now: new Date(0) })
  row('zip', zip)
  row('savePptx with one changed text', await measure(() => savePptx(opened)), zip, 1.5)
  // Most decks have some.
  for (let at = 0; at < PICTURES; at++) opened.archive.entries.set(`ppt/media/photograph${at}.jpg`, randomBytes(PICTURE_BYTES))
  // Ten pictures of 1,000,000 random bytes add about 10 MB that zipping can hardly shrink. Saving
  // and opening again gives a deck that was read from such a file.
  const illustrated = await openPptx(await savePptx(opened))
  // The reopened deck is a separate object, so it needs an edit of its own before its save is
  // timed.
  runTxn(illustrated, { ops: [change], now: new Date(0) })
  await benchReadBack(illustrated, await savePptx(opened))
}

/** Beside the whole save to a disk, which the user waits for. */
async function benchReadBack(opened: OpenedDeck, bytes: Uint8Array): Promise<void> {
  const folder = mkdtempSync(join(tmpdir(), 'pptx-bench-'))
  try {
    const path = join(folder, 'deck.pptx')
    // The path exists before the first save, so each measured save replaces a file.
    writeFileSync(path, bytes)
    const file: KnownFile = {}
    // The readBack given here does nothing, which keeps the check out of the time of the save; the
    // two can then be compared.
    const save = () =>
      replaceFile(path, file, { makeBytes: () => savePptx(opened), readBack: async () => undefined, whenChanged: async () => true })
    // Both are made before measuring, so check pays for reading back and not for making the bytes.
    const [made, content] = [await savePptx(opened), contentOf(opened)]
    // The two checks run over the same bytes at once, and the time ends with the slower one.
    const check = () => Promise.all([readBackOfficeFile(made, { source: path }), readBackPptx(made, content)])
    const [saved, readBack] = await measureInTurns(save, check)
    row('save to a disk', saved!)
    row('what was saved, read back', readBack!, saved, 0.25)
  } finally {
    rmSync(folder, { recursive: true })
  }
}

/**
 * The paths come from the archive itself, so each has a part, which is what the assertion relies
 * on. Promise.all keeps the order of the entries.
 */
async function partsOf(bytes: Uint8Array): Promise<[path: string, part: ReadonlyBytes][]> {
  const zip = ZipArchive.open(bytes)
  return Promise.all(zip.entries().map(async ({ path }): Promise<[string, ReadonlyBytes]> => [path, (await zip.bytes(path))!]))
}

/**
 * A new archive for each run, so no run profits from what an earlier one has packed.
 */
function zipped(parts: readonly [path: string, part: ReadonlyBytes][]): Promise<Uint8Array> {
  const zip = new ZipArchive()
  for (const [path, part] of parts) zip.set(path, part)
  return zip.write()
}

/** A title, two columns of points with some emphasis, and a table on every fourth slide. */
async function longPresentation(): Promise<Uint8Array> {
  const slides = Array.from({ length: SLIDES }, (_, slide) => {
    // The id serves twice, as that of the shape and as the index of its placeholder. The levels of
    // the eight points go 0, 1, 2, 0, 1, 2, 0, 1.
    const column = (id: number): string =>
      shapeXml({
        id,
        placeholder: `idx="${id}"`,
        text: Array.from({ length: 8 }, (_point, point) => paragraph(`Point ${point} of slide ${slide}`, point % 3)).join(''),
      })
    const title = shapeXml({ id: 2, placeholder: 'type="title"', text: paragraph(`Slide ${slide}`, 0) })
    // Slides 0, 4, 8 and so on to 196 get a table, which makes 50 of the 200.
    return title + column(3) + column(4) + (slide % 4 === 0 ? table(slide) : '')
  })
  return pptxBytes({ slides })
}

function paragraph(text: string, level: number): string {
  // What is passed as look must itself close the opening tag, since the template does not:
  // 'b="1">' ends it after an attribute, while accent starts with the bracket and goes on with a
  // child element.
  const run = (look: string, words: string): string => `<a:r><a:rPr lang="en-GB" dirty="0" ${look}</a:rPr><a:t>${words}</a:t></a:r>`
  const accent = '><a:solidFill><a:schemeClr val="accent1"><a:lumMod val="75000"/></a:schemeClr></a:solidFill>'
  return `<a:p><a:pPr lvl="${level}"/>${run('>', `${text} says that `)}${run('b="1">', 'the buyer')}${run(accent, ' shall pay')}</a:p>`
}

/**
 * Six rows of five cells make 30 paragraphs of three runs each. The number of grid columns has to
 * stay equal to that of the cells in a row.
 */
function table(slide: number): string {
  const cell = `<a:tc><a:txBody><a:bodyPr/><a:lstStyle/>${paragraph(`Cell of ${slide}`, 0)}</a:txBody><a:tcPr/></a:tc>`
  const grid = `<a:tblPr firstRow="1" bandRow="1"/><a:tblGrid>${'<a:gridCol w="900000"/>'.repeat(5)}</a:tblGrid>`
  const rows = `<a:tr h="300000">${cell.repeat(5)}</a:tr>`.repeat(6)
  return (
    '<p:graphicFrame><p:nvGraphicFramePr><p:cNvPr id="9" name="Table"/><p:cNvGraphicFramePr/><p:nvPr/></p:nvGraphicFramePr><p:xfrm/>' +
    `<a:graphic><a:graphicData uri="http://schemas.openxmlformats.org/drawingml/2006/table"><a:tbl>${grid}${rows}</a:tbl></a:graphicData></a:graphic></p:graphicFrame>`
  )
}
