// Decks as PDF, as pictures and on paper.

import { basename, extname, join } from 'node:path'
import { writeFileAtomic } from '../../../files'
import { savePdf } from '../../../hosts/shared'
import { drawPdfPages } from '../../../pdf/analysis'
import { tm } from '../../../shell'
import type { PrintOptions } from '../channels'
import { sessionOf, type SlidesContext, type SlidesView } from '../context'
import { tSlides } from '../texts'
import { slidePages } from './slide-pages'

const IMAGE_WIDTH_PX = 1920
const POINTS_PER_INCH = 72

export async function exportPdf(context: SlidesContext, view: SlidesView): Promise<string | null> {
  // The PDF goes in as a function, so savePdf settles when the slides are laid out. The same full
  // layout serves the pictures below.
  const path = await savePdf(context.shell, nameOf(view), () => makePdf(context, view, { layout: 'full' }))
  return path ?? null
}

export async function print(context: SlidesContext, view: SlidesView, options: PrintOptions): Promise<boolean> {
  const pdf = await makePdf(context, view, options)
  return context.shell.runtime.printing.toPaper(view.page.window, pdf, nameOf(view))
}

/** Pictures of an earlier export are replaced. */
export async function exportImages(context: SlidesContext, view: SlidesView): Promise<string[] | null> {
  const [folder] = await context.shell.openDialog({
    title: tSlides('dlgPickExportDir'),
    buttonLabel: tSlides('btnExport'),
    picksFolder: true,
  })
  if (folder === undefined) return null
  // Slides hidden from the show are left out here, so the numbers in the file names count
  // pictures, not places in the deck: with slide 2 of 3 hidden, slide 3 ends in -02.
  const { html, paper } = await slidePages(context, view, { layout: 'full' })
  const pdf = await context.shell.runtime.printing.toPdf(html, { paper })
  // A scale, not a width: paper 13.333 inches wide has 960 points, which gives 1920 / 960 = 2.
  // Wider paper gets a smaller factor and comes out equally wide in pixels.
  const pictures = await drawPdfPages(pdf, IMAGE_WIDTH_PX / (paper.width * POINTS_PER_INCH))
  // Padding keeps the names in slide order when a folder sorts them as text: 12 pictures end in
  // -01 to -12, and 100 begin with -001.
  const digits = pictures.length < 100 ? 2 : 3
  const paths = pictures.map((_, index) => join(folder, `${nameOf(view)}-${String(index + 1).padStart(digits, '0')}.png`))
  // One after another; a write that fails ends the export, and the pictures before it stay in the
  // folder.
  for (const [index, path] of paths.entries()) await writeFileAtomic(path, pictures[index]!)
  return paths
}

async function makePdf(context: SlidesContext, view: SlidesView, options: PrintOptions): Promise<Uint8Array> {
  const { html, paper } = await slidePages(context, view, options)
  return context.shell.runtime.printing.toPdf(html, { paper })
}

function nameOf(view: SlidesView): string {
  const { path } = sessionOf(view)
  // Only the last extension goes: pitch.v2.pptx becomes pitch.v2.
  return path === undefined ? tm('untitledDeck') : basename(path, extname(path))
}
