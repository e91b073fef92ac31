// A PDF file after each of the small changes that people make, as the program saves it.

import { applySaveRequest, type PdfTools } from '../../main/pdf/edit'
import { PdfLoadError, type Pdfium } from '../../main/pdf/pdfium'
import type { PdfFormValue } from '../../main/pdf/edit/channels'
import type { FormField, ShownPdf } from '../../modules/pdf/engine/messages'
import { OpenPdf } from '../../modules/pdf/engine/open-pdf'
import { NO_CHANGES, saveRequestOf, type Changes } from '../../modules/pdf/marking/changes'
import type { Drawing } from '../../modules/pdf/marking/drawings'
import { markText } from '../../modules/pdf/marking/marks'

const LOOK: { author: string; color: [number, number, number] } = { author: 'Ana', color: [1, 0.87, 0.45] }
const WRITTEN = 'Dovetrail'
/**
 * Bounds the search for a word, a field and comments in long files. Turning and deleting still
 * work on the full list of pages.
 */
const MOST_PAGES = 40
const LEAST_WIDTH_PT = 100

export interface PdfChange {
  name: string
  changes: Partial<Changes>
  /** Words that the first page has besides its own. */
  written?: string
  /** Words that any page may lack. */
  taken?: string
  /** Words that nobody shall find in the file. */
  gone?: string
  deletedPage?: number
}

/**
 * Each change is meant for the untouched file, not for the result of the one before. The note and
 * the turned page are there for every file; the others only where the file has something to act
 * on.
 */
function changesOf(pdf: OpenPdf, { pages }: ShownPdf): PdfChange[] {
  const places = [...pages.keys()].slice(0, MOST_PAGES)
  const { height, width } = pages[0]!
  // Keeps the box near the edge on low pages: a height of 800 gives 20, a height of 40 gives 10.
  const top = Math.min(20, height / 4)
  const onFirst = { id: 'a', page: 0, toView: pdf.readText(0).toView, box: [5, top, 105, top + 20] as const }
  // The order stays as it is for the deletion below, since the turned page is set in a copy that
  // with() returns.
  const order = pages.map((_, page) => ({ page, turns: 0 as 0 | 1 }))
  const changes: PdfChange[] = [
    {
      name: 'a note',
      changes: { drawings: [{ ...onFirst, kind: 'note', color: LOOK.color, text: 'Checked', author: LOOK.author, createdMs: 0 }] },
    },
    { name: 'a turned page', changes: { pages: order.with(0, { page: 0, turns: 1 }) } },
  ]
  // Some pages hold a single picture and are no larger than a letter.
  if (width >= LEAST_WIDTH_PT) {
    const drawing = { ...onFirst, kind: 'text', color: [0, 0, 0], text: WRITTEN, sizePt: 10 } satisfies Drawing
    changes.push({ name: 'a text', changes: { drawings: [drawing] }, written: WRITTEN })
  }
  // A file with one page gets no deletion, because no page would be left.
  if (pages.length > 1) changes.push({ name: 'a deleted page', changes: { pages: order.slice(1) }, deletedPage: 0 })

  const [word] = places.flatMap(page => {
    // The first run of three or more letters: in "12 of the" that is "the", from 6 up to but not
    // including 9.
    const found = /\p{L}{3,}/u.exec(pdf.readText(page).text)
    return found ? { page, start: found.index, end: found.index + found[0].length } : []
  })
  if (word)
    changes.push({ name: 'a highlight', changes: { marks: [markText(pdf.readText(word.page), word, { kind: 'highlight', ...LOOK })] } })

  // Signatures and fields that are read-only cannot be filled in like the others, so the first
  // remaining field is taken.
  const [field] = places.flatMap(page => pdf.readFields(page)).filter(({ kind, isReadOnly }) => kind !== 'signature' && !isReadOnly)
  const value = field && valueOf(field)
  if (value) changes.push({ name: 'a field', changes: { fields: { [value.name]: value } }, taken: field.value })

  const notes = pdf.readNotes(0, places.length)
  const [note] = notes
  // Another comment with the same words would keep them in the file, so they can be expected to be
  // gone only if this one is alone.
  const isAlone = notes.filter(({ contents }) => contents === note?.contents).length === 1
  if (note) {
    const deletion = { [note.key]: { note, isDeleted: true, replies: [] } }
    changes.push({ name: 'a deleted comment', changes: { notes: deletion }, taken: note.contents, gone: isAlone ? note.contents : '' })
  }
  return changes
}

/**
 * A value that differs from the present one where the kind allows it: a text is cut to the field's
 * limit, so 4 gives "Dove", and a checkbox is flipped. Kinds not handled here give undefined, and
 * no change is made.
 */
function valueOf({ name, kind, options, isChecked, maxLength, value }: FormField): PdfFormValue | undefined {
  if (kind === 'text') return { kind, name, value: WRITTEN.slice(0, maxLength) }
  if (kind === 'checkbox') return { kind, name, checked: !isChecked, value: options[0]! }
  if (kind === 'radio') return { kind, name, value: options[0]! }
  // A choice whose options all equal its present value has nothing to change to.
  const other = options.find(option => option !== value)
  return kind === 'choice' && other !== undefined ? { kind, name, value: other } : undefined
}

export interface ChangedPdf {
  change: PdfChange
  /** Missing where it cannot be saved. */
  bytes?: Uint8Array
  refusal?: string
}

/** None of a file that is damaged or protected, as its user is told. `startTools` is asked for each save. */
export async function* changedPdfs(bytes: Uint8Array, startTools: () => Promise<PdfTools>): AsyncGenerator<ChangedPdf> {
  // These tools serve the reading of the file for the whole run; each save below gets its own.
  const pdf = openPdf((await startTools()).pdfium, bytes)
  if (!pdf) return
  try {
    const shown = pdf.describe()
    if (shown.isProtected) return
    for (const change of changesOf(pdf, shown)) {
      const request = saveRequestOf('', { ...NO_CHANGES, ...change.changes }, shown.pages)
      // The original bytes go in each time, so changes do not add up. The fixed time keeps the
      // clock out of the result.
      const saving = applySaveRequest(bytes, request, { nowMs: 0, author: LOOK.author }, await startTools())
      // A failed save is handed on as a refusal, and the changes after it are still tried.
      yield await saving.then(
        saved => ({ change, bytes: saved.bytes }),
        error => ({ change, refusal: String(error) }),
      )
    }
  } finally {
    // Also runs when the caller stops early or the file turns out to be protected.
    pdf.close()
  }
}

function openPdf(pdfium: Pdfium, bytes: Uint8Array): OpenPdf | undefined {
  try {
    return new OpenPdf(pdfium, bytes, undefined)
  } catch (error) {
    // Only a file that cannot be loaded is passed over; other errors must reach the caller.
    if (error instanceof PdfLoadError) return undefined
    throw error
  }
}
