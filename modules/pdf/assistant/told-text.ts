// The document as a model reads it: the words of each page, then what is filled in there, and what people have marked and said.

import { getUiLang, ownEntry, searchedText, textLocale } from '../../../common'
import { textsOf } from '../../../page/strings'
import type { RunningAnswer } from '../../assistant'
import type { FormField, SavedNote } from '../engine/messages'
import type { Reply } from '../marking/answers'
import type { Changes } from '../marking/changes'
import { chosenIn, isSigned, isTicked, shownIn, valueIn } from '../marking/filled-field'
import { isRemark, threadsOf } from '../marking/threads'
import { readShown } from '../in-place/read-shown'
import type { ScannedPages } from '../reading/scanned-pages'
import { cleanText } from '../reading/selected-text'
import { PDF_STRINGS } from '../strings'
import type { PdfDesk } from '../desk/desk'
import { arrangedPages } from '../desk/page-operations'
import { printedRuns, wordsBeside, type PrintedRun } from './beside-field'
import { readSelected } from '../selection/text-selection'

const t = textsOf(PDF_STRINGS)

/**
 * In characters. What goes beyond is cut off, without a hint that there was more.
 */
const MOST_SELECTED = 8_000

/** Of a list; a refusal names all. */
const MOST_OFFERED = 20

/** Each takes seconds, and somebody waits for the answer. */
const MOST_SCANS = 20

/**
 * The number told is the place in the arranged order, not the page's own index: with the pages
 * arranged as 2, 0, 1 and page 0 shown, it is page 2 of 3.
 */
export async function toldPlace(desk: PdfDesk): Promise<string> {
  const { page, selection } = desk.view.snapshot
  const pages = arrangedPages(desk)
  const place = `Page ${pages.findIndex(shown => shown.page === page) + 1} of ${pages.length} is shown.`
  return selection ? `${place} Selected:\n${(await readSelected(desk, selection)).slice(0, MOST_SELECTED)}` : place
}

/**
 * Scans are read before any page is told. Then the pages follow one after another in their
 * arranged order, each with its words, its fields and its remarks; a heading without entries is
 * left out.
 */
export async function toldText(desk: PdfDesk, answer?: RunningAnswer): Promise<string> {
  const { marking, pdf, reader, scans } = desk
  const scanned = await scans.list(pdf.pages.length)
  await readScans(scans, scanned.slice(0, MOST_SCANS), answer)
  // Of 25 scans only the first 20 are read, so the list is asked for again, and the pages that it
  // still holds get the hint below. Without scans the second call is saved.
  const unread = scanned.length > 0 ? await scans.list(pdf.pages.length) : []
  const pages: string[] = []
  for (const [index, { page }] of arrangedPages(desk).entries()) {
    const shown = await readShown(desk, page, 3)
    const text = cleanText(shown)
    const fields = await reader.ask<'readFields'>({ do: 'readFields', page }, 3)
    const notes = await reader.ask<'readNotes'>({ do: 'readNotes', from: page, to: page + 1 }, 3)
    pages.push(
      [
        `[Page ${index + 1}]`,
        `${text}${unread.includes(page) ? '[A scan that was not read]' : ''}`,
        ...listed('Fields of the form on this page', toldFields(fields, marking.changes, printedRuns(shown))),
        ...listed('Marks and comments on this page', toldNotes(page, notes, marking.changes)),
      ].join('\n'),
    )
  }
  return pages.join('\n\n')
}

async function readScans(scans: ScannedPages, pages: readonly number[], answer?: RunningAnswer): Promise<void> {
  // One share for each page, as the pages are read side by side; the mean of the shares is the
  // progress told. With four pages at 1, 0.5, 0 and 0 it is 1.5 / 4 = 0.375.
  const shares = pages.map(() => 0)
  const read = async (page: number, at: number): Promise<void> => {
    const onProgress = (share: number): void => {
      shares[at] = share
      const done = shares.reduce((sum, one) => sum + one) / pages.length
      answer?.say(t('readingScans', { share: done.toLocaleString(textLocale(getUiLang()), { style: 'percent' }) }))
    }
    onProgress(0)
    await scans.read(page, { signal: answer?.stopped, onProgress })
    onProgress(1)
  }
  // All start at once, and one that fails rejects the whole, so that toldText fails with it.
  await Promise.all(pages.map(read))
}

function listed(what: string, entries: readonly string[]): string[] {
  return entries.length > 0 ? [`${what}:`, ...entries.map(entry => `- ${entry}`)] : []
}

/** Buttons and boxes that share a name are one question. */
export function toldFields(
  fields: readonly FormField[],
  changes: Pick<Changes, 'fields' | 'drawings' | 'notes'>,
  printed: readonly PrintedRun[] = [],
): string[] {
  /** Where the name says nothing else. */
  const beside = (field: FormField, name: string): string => {
    const words = wordsBeside(field, printed, fields)
    return words && searchedText(words) !== searchedText(name) ? ` (beside "${words}")` : ''
  }

  // Keeps the first field of each name, so that a group is told once, at the place where it first
  // appears.
  const questions = fields.filter(({ name }, at) => fields.findIndex(field => field.name === name) === at)
  return questions.map(field => {
    const same = fields.filter(({ name }) => name === field.name)
    const entry = ownEntry(changes.fields, field.name)
    const told = (): string => {
      if (field.kind === 'signature') return isSigned(changes, field) ? 'signed' : 'not signed'
      // A box alone is ticked or not. Boxes that share a name go on to the next case, where the
      // option of the ticked one is told.
      if (field.kind === 'checkbox' && same.length === 1) return isTicked(field, entry) ? 'ticked' : 'not ticked'
      if (field.kind === 'checkbox' || field.kind === 'radio') {
        const offered = same.flatMap(one => one.options.map(option => option + beside(one, option))).join(', ')
        const ticked = same.find(one => isTicked(one, entry))
        return `${ticked ? ticked.options.join() : 'nothing'} (of ${offered})`
      }
      if (field.kind === 'text') {
        const most = field.maxLength === undefined ? '' : ` (${field.maxLength} letters at most)`
        return (shownIn(field, entry) || 'empty') + most
      }
      // A field with `chosen` may hold several values. None of them join to an empty string, which
      // is told as empty, like a missing value.
      const value = (field.chosen ? chosenIn(field, entry).join(', ') : valueIn(field, entry)) || 'empty'
      // Twenty options are still listed; with twenty-one only the value is told.
      return field.options.length > MOST_OFFERED ? value : `${value} (of ${field.options.join(', ')})`
    }
    // In a group the words beside go with each option. For a single field they go with the label,
    // and only where that says no more than the name.
    const isGroup = same.length > 1 && (field.kind === 'checkbox' || field.kind === 'radio')
    return `${field.label}${field.label === field.name && !isGroup ? beside(field, field.label) : ''}: ${told()}`
  })
}

/**
 * Saved threads come first, with the unsaved changes of their notes laid over them, then new
 * marks, then drawings. `saved` must hold the notes of this page alone, since only marks and
 * drawings are filtered by page here.
 */
export function toldNotes(page: number, saved: readonly SavedNote[], { notes, marks, drawings }: Changes): string[] {
  return [
    ...threadsOf(saved).flatMap(thread => {
      const { note, excerpt, mark = note, replies } = thread
      // Without an entry for the note the defaults leave it as saved: not deleted, with its own
      // contents and no added replies.
      const { isDeleted = false, contents = note.contents, replies: added = [] } = notes[note.key] ?? {}
      if (isDeleted || !isRemark(thread, added)) return []
      const answers = [...replies.map(reply => ({ author: reply.author, text: reply.contents })), ...added]
      return toldNote({ author: note.author, createdMs: note.writtenMs, kind: mark.kind, excerpt, text: contents }, answers)
    }),
    ...marks.filter(mark => mark.page === page).map(mark => toldNote({ ...mark, text: mark.note }, mark.replies)),
    ...drawings.flatMap(drawing => {
      if (drawing.page !== page) return []
      if (drawing.kind === 'text') return `Written on the page: ${drawing.text}`
      return drawing.kind === 'note' ? toldNote({ ...drawing, excerpt: '' }, drawing.replies) : []
    }),
  ]
}

interface ToldNote {
  author: string
  createdMs: number | undefined
  kind: string
  excerpt: string
  text: string
}

/**
 * Empty parts are dropped before they are joined, so that no stray colons remain: a highlight
 * without a comment ends after its excerpt, and a note without an excerpt goes from its author
 * straight to its words. The date is the day in UTC.
 */
function toldNote({ author, createdMs, kind, excerpt, text }: ToldNote, replies: readonly Pick<Reply, 'author' | 'text'>[] = []): string {
  const who = [author || 'Somebody', ...(createdMs === undefined ? [] : [new Date(createdMs).toISOString().slice(0, 10)])].join(', ')
  const about = excerpt && `${kind} on "${excerpt}"`
  const said = [text, ...replies.map(reply => `${reply.author || 'Somebody'} answers: ${reply.text}`)].filter(Boolean).join(' — ')
  return [who, about, said].filter(Boolean).join(': ')
}
