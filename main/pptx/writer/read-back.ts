// Whether a file that was made of a presentation holds it: its slides in their order, and the words of those that were written anew.

import { UnsoundFileError, errorText } from '../../../common'
import { relsPathFor } from '../../office-graphics/package'
import { PRESENTATION_PATH, PackageArchive, type OpenedDeck, type SlideElement, type TextBody } from '../model'
import { parseSlideFromArchive, wasRead } from '../reader'
import { getSlideNotes, notesPathForSlide } from './notes'
import { slideIsDirty } from './save-pptx'

export interface DeckContent {
  slides: readonly SlideContent[]
  /** Files of others may name slides that they do not have. */
  missing: readonly string[]
}

interface SlideContent {
  path: string
  /** Missing for a slide that is copied as it was opened. */
  words?: string
  notes?: { path: string; text: string }
}

/** So many slides are read without a break. */
const SLIDES_AT_ONCE = 8

/** What pages show of the presentation, taken when a save begins, since edits go on meanwhile. */
export function contentOf({ deck, archive }: OpenedDeck): DeckContent {
  return {
    missing: archive.readPresentation().slidePaths.filter(path => !archive.has(path)),
    slides: deck.slides.map(slide => {
      const { path } = slide
      const notesPath = notesPathForSlide(archive, path)
      const isWritten = wasRead(slide) && (slideIsDirty(slide) || archive.isChanged(path))
      const hasNewNotes = notesPath !== undefined && archive.isChanged(notesPath)
      return {
        path,
        ...(isWritten && { words: wordsOf(slide.elements) }),
        ...(hasNewNotes && { notes: { path: notesPath, text: getSlideNotes(archive, path) } }),
      }
    }),
  }
}

/** Throws `UnsoundFileError` where something is missing or says something else. */
export async function readBackPptx(bytes: Uint8Array, { slides, missing }: DeckContent): Promise<void> {
  const written = slides.filter(({ words, notes }) => words !== undefined || notes)
  for (let at = 0; at === 0 || at < written.length; at += SLIDES_AT_ONCE) {
    const some = written.slice(at, at + SLIDES_AT_ONCE)
    const parts = some.flatMap(({ path, notes }) => (notes ? [path, notes.path] : path))
    // Links from slide to slide are told by the order of all.
    const archive = await openParts(bytes, [PRESENTATION_PATH, ...parts])
    if (at === 0) readBackOrder(archive, { slides, missing })
    for (const slide of some) readBackSlide(archive, slide)
  }
}

function readBackOrder(archive: PackageArchive, { slides, missing }: DeckContent): void {
  const paths = archive.readPresentation().slidePaths.filter(path => !missing.includes(path))
  if (paths.join('\n') !== slides.map(({ path }) => path).join('\n')) throw new UnsoundFileError('incomplete', 'it has other slides')
}

function readBackSlide(archive: PackageArchive, { path, words, notes }: SlideContent): void {
  const slide = words === undefined ? undefined : parseSlideFromArchive(archive, path)
  if (slide === null || (slide && wordsOf(slide.elements) !== words)) throw new UnsoundFileError('incomplete', `${path} has other words`)
  if (notes && getSlideNotes(archive, path) !== notes.text) throw new UnsoundFileError('incomplete', `${path} has other notes`)
}

async function openParts(bytes: Uint8Array, paths: readonly string[]): Promise<PackageArchive> {
  const wanted = new Set(paths.flatMap(path => [path, relsPathFor(path)]))
  try {
    return await PackageArchive.open(bytes, path => wanted.has(path))
  } catch (cause) {
    throw new UnsoundFileError('unreadable', errorText(cause), { cause })
  }
}

/** All texts that a slide shows of its own. */
export function wordsOf(elements: readonly SlideElement[]): string {
  return elements.flatMap(textsIn).map(plainText).join('\n')
}

function textsIn(element: SlideElement): TextBody[] {
  if (element.type === 'group') return element.children.flatMap(textsIn)
  if (element.type === 'table') return element.rows.flat().flatMap(({ text }) => text ?? [])
  return (element.type === 'text' || element.type === 'shape') && element.text ? [element.text] : []
}

function plainText({ paragraphs }: TextBody): string {
  return paragraphs.map(({ runs }) => runs.map(({ text }) => text).join('')).join('\n')
}
