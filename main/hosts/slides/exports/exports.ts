// Decks as PDF, as pictures and on paper.

import { basename, extname, join } from 'node:path'
import { writeFileAtomic } from '../../../files'
import { longTask, printPdf, savePdf, tellMade, type LongTask } from '../../shared'
import { drawPdfPages } from '../../../pdf/drawn-pages'
import { tellWriteFailure, tm } from '../../../shell'
import type { PrintOptions, SlideBundle } from '../channels'
import { sessionOf, type SlidesContext, type SlidesView } from '../context'
import type { SlidePages } from '../../../slides/deck'
import { tSlides } from '../../../slides/texts'

/**
 * The width of each exported picture; its height follows from the proportions of the paper.
 */
const IMAGE_WIDTH_PX = 1920
const POINTS_PER_INCH = 72

export async function exportPdf(context: SlidesContext, view: SlidesView): Promise<string | null> {
  const path = await savePdf(context.shell, view.page, nameOf(view), task => makePdf(context, view, { layout: 'full' }, task))
  return path ?? null
}

export async function print(context: SlidesContext, view: SlidesView, options: PrintOptions): Promise<boolean> {
  return printPdf(context.shell, view.page, nameOf(view), task => makePdf(context, view, options, task))
}

/** Writes a picture of every slide, by its number. Pictures of an earlier export are replaced. */
export async function exportImages(context: SlidesContext, view: SlidesView): Promise<string[] | null> {
  // The folder is asked for first, so that a cancelled dialog costs no drawing.
  const [folder] = await context.shell.fileDialogs.open({
    startPath: await context.shell.fileDialogs.folderFor(view.page),
    title: tSlides('dlgPickExportDir'),
    buttonLabel: tSlides('btnExport'),
    picksFolder: true,
  })
  if (folder === undefined) return null
  const pictures = await longTask(view.page, async task => {
    // Slides left out of the show are included, which keeps the number in a file name equal to the
    // place of the slide in the deck.
    const pages = await sessionOf(view).thread.slidePages({ layout: 'full', hasHidden: true }, task)
    return drawPictures(context, pages, task)
  })
  // The long task may end without pictures; then no file is written.
  if (!pictures) return null
  // Equal lengths keep the files in order when sorted by name: 99 slides run from 01 to 99, 100
  // slides from 001 to 100. padStart never shortens, so slide 1000 keeps its four digits.
  const digits = pictures.length < 100 ? 2 : 3
  const paths = pictures.map((_, index) => join(folder, `${nameOf(view)}-${String(index + 1).padStart(digits, '0')}.png`))
  // One file after another, in slide order, with each failure passed to tellWriteFailure.
  for (const [index, path] of paths.entries()) await writeFileAtomic(path, pictures[index]!).catch(tellWriteFailure)
  tellMade(view.page, paths)
  return paths
}

/** A slide from the clipboard in its own look, whatever deck it comes from. Nothing for what is none. */
export async function drawCopiedSlide(context: SlidesContext, view: SlidesView, bundle: SlideBundle): Promise<Uint8Array | null> {
  // The thread may answer with no pages, which ends as null here.
  const pages = await sessionOf(view).thread.call('copiedSlidePages', bundle)
  const [picture] = pages ? await drawPictures(context, pages) : []
  return picture ?? null
}

/**
 * Goes from HTML by way of a PDF to one picture a page. Without a task, as for a copied slide,
 * there is neither progress nor a signal to cancel.
 */
async function drawPictures({ shell }: SlidesContext, { html, paper }: SlidePages, task?: LongTask): Promise<Uint8Array[]> {
  task?.tell(0, 0)
  const pdf = await shell.runtime.printing.toPdf(html, { paper, signal: task?.signal })
  // The scale is pixels for each point. Paper 10 inches wide has 720 points, so the scale is about
  // 2.67; at 13.333 inches it is about 2.
  return drawPdfPages(pdf, IMAGE_WIDTH_PX / (paper.width * POINTS_PER_INCH), task)
}

async function makePdf(context: SlidesContext, view: SlidesView, options: PrintOptions, task: LongTask): Promise<Uint8Array> {
  const { html, paper } = await sessionOf(view).thread.slidePages(options, task)
  // The printer does not tell how far it is.
  task.tell(0, 0)
  return context.shell.runtime.printing.toPdf(html, { title: nameOf(view), paper, signal: task.signal })
}

/**
 * Used for document titles and as the stem of picture names: pitch.pptx gives pitch. A deck
 * without a file gets the text for untitled ones.
 */
function nameOf(view: SlidesView): string {
  const { path } = sessionOf(view)
  return path === undefined ? tm('untitledDeck') : basename(path, extname(path))
}
