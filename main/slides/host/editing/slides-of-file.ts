// The slides of another presentation, such as last year's pitch.

import { readFile } from 'node:fs/promises'
import { openPptx } from '../../../pptx'
import type { OpenedDeck } from '../../../pptx/model'
import { copySlide, slideDurableId } from '../../../pptx/writer'
import { tm } from '../../../shell'
import type { EditOp, EditResult } from '../channels'
import { sessionOf, type SlidesContext, type SlidesView } from '../context'
import { refuseDamaged, refusesCompound } from '../sessions/refusals'
import { editDeck } from './edit-deck'

const EXTENSIONS = ['pptx', 'pptm', 'ppsx']

/** All slides of a file that the user picks, behind that slide and in the look of this deck. They never pass through the page. */
export async function insertSlidesOfFile(context: SlidesContext, view: SlidesView, behind: string): Promise<EditResult> {
  const [path] = await context.shell.openDialog({ filters: [{ name: tm('filterPpt'), extensions: EXTENSIONS }] })
  const source = path === undefined ? undefined : await readSource(context, view, path)
  if (!source || source.deck.slides.length === 0) return { applied: false }
  const session = sessionOf(view)
  const at = session.opened.deck.slides.findIndex(slide => slideDurableId(slide) === behind)
  const ops = source.deck.slides.map((_, index): EditOp => ({ op: 'pasteSlide', afterIndex: at + index, bundle: copySlide(source, index) }))
  return editDeck(session, { ops }, context.fonts.getFontMetrics())
}

async function readSource(context: SlidesContext, view: SlidesView, path: string): Promise<OpenedDeck | undefined> {
  try {
    const bytes = await readFile(path)
    return (await refusesCompound(context, view, bytes)) ? undefined : await openPptx(bytes)
  } catch (error) {
    await refuseDamaged(context, view, path, error)
    return undefined
  }
}
