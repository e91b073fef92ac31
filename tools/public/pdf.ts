// A PDF file, changed in one place as a user would, and read by programs of others before and after.

import { spawnSync } from 'node:child_process'
import { applySaveRequest, lostLetters, type PdfTools } from '../../main/pdf/edit'
import type { PdfFormValue } from '../../main/pdf/edit/channels'
import { installedEditFonts, startPdfTools } from '../../main/pdf/installed-pdf-tools'
import { PdfLoadError } from '../../main/pdf/pdfium'
import type { FormField, ShownPdf } from '../../modules/pdf/engine/messages'
import { OpenPdf } from '../../modules/pdf/engine/open-pdf'
import { NO_CHANGES, saveRequestOf, type Changes } from '../../modules/pdf/marking/changes'
import type { Drawing } from '../../modules/pdf/marking/drawings'
import { markText } from '../../modules/pdf/marking/marks'
import { FONT_PLACES } from '../../test/fakes/font-places'
import type { PublicCheck } from './public-check'

const LOOK: { author: string; color: [number, number, number] } = { author: 'Ana', color: [1, 0.87, 0.45] }
const WRITTEN = 'Dovetrail'
const MOST_PAGES = 40
const LEAST_WIDTH_PT = 100

interface PdfChange {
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

function changesOf(pdf: OpenPdf, { pages }: ShownPdf): PdfChange[] {
  const places = [...pages.keys()].slice(0, MOST_PAGES)
  const { height, width } = pages[0]!
  const top = Math.min(20, height / 4)
  const onFirst = { id: 'a', page: 0, toView: pdf.readText(0).toView, box: [5, top, 105, top + 20] as const }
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
  if (pages.length > 1) changes.push({ name: 'a deleted page', changes: { pages: order.slice(1) }, deletedPage: 0 })

  const [word] = places.flatMap(page => {
    const found = /\p{L}{3,}/u.exec(pdf.readText(page).text)
    return found ? { page, start: found.index, end: found.index + found[0].length } : []
  })
  if (word)
    changes.push({ name: 'a highlight', changes: { marks: [markText(pdf.readText(word.page), word, { kind: 'highlight', ...LOOK })] } })

  const [field] = places.flatMap(page => pdf.readFields(page)).filter(({ kind, isReadOnly }) => kind !== 'signature' && !isReadOnly)
  const value = field && valueOf(field)
  if (value) changes.push({ name: 'a field', changes: { fields: { [value.name]: value } }, taken: field.value })

  const notes = pdf.readNotes(0, places.length)
  const note = notes.find(({ kind }) => kind !== 'other')
  const isAlone = notes.filter(({ contents }) => contents === note?.contents).length === 1
  if (note) {
    const deletion = { [note.key]: { note, isDeleted: true, replies: [] } }
    changes.push({ name: 'a deleted comment', changes: { notes: deletion }, taken: note.contents, gone: isAlone ? note.contents : '' })
  }
  return changes
}

function valueOf({ name, kind, options, isChecked, maxLength, value }: FormField): PdfFormValue | undefined {
  if (kind === 'text') return { kind, name, value: WRITTEN.slice(0, maxLength) }
  if (kind === 'checkbox') return { kind, name, checked: !isChecked, value: options[0]! }
  if (kind === 'radio') return { kind, name, value: options[0]! }
  const other = options.find(option => option !== value)
  return kind === 'choice' && other !== undefined ? { kind, name, value: other } : undefined
}

export const check: PublicCheck = {
  folders: ['public/pdf', 'pdf'],
  explained: {
    'public/pdf/qpdf__direct-pages.pdf': 'its pages are no objects of their own, which the format wants',
    'public/pdf/qpdf__deep-pages.pdf': 'its page cannot be opened, so nothing is seen of it',
    'public/pdf/qpdf__form-xobjects-some-resources2-out.pdf':
      'its drawings name fonts that they do not have, and only poppler looks for them elsewhere',
    'pdf/annotations-free-text.pdf': 'poppler stumbles over a text of 8,000 letters that its writer has put there for itself',
    'public/pdf/pdf.js__poppler-937-0-fuzzed.pdf': 'damaged on purpose: its page can be marked, but not written on',
    'pdf/broken/page-tree-references.pdf': 'damaged on purpose: one page that is named twice',
    'pdf/broken/decompression-bomb.pdf': 'the other programs unpack all of it, which takes minutes',
    ...Object.fromEntries(
      ['bug1770750', 'bug1802506', 'issue15092', 'issue19389'].map(name => [
        `public/pdf/pdf.js__${name}.pdf`,
        'its field shows other letters than it holds, and these go with the old value',
      ]),
    ),
  },
  async problems({ bytes }) {
    const tools = await startTools()
    let pdf: OpenPdf
    try {
      pdf = new OpenPdf(tools.pdfium, bytes, undefined)
    } catch (error) {
      // The user is asked for a password, or told that the file is damaged.
      return error instanceof PdfLoadError ? [] : [`cannot be opened: ${String(error)}`]
    }
    const shown = pdf.describe()
    if (shown.isProtected) return []
    const before = { texts: textsOf(bytes), health: structureOf(bytes) }
    const problems: string[] = []
    for (const change of changesOf(pdf, shown)) {
      try {
        const request = saveRequestOf('', { ...NO_CHANGES, ...change.changes }, shown.pages)
        const saved = await applySaveRequest(bytes, request, { nowMs: 0, author: LOOK.author }, await startTools())
        problems.push(...problemsOf(before, saved.bytes, change))
      } catch (error) {
        problems.push(`cannot be saved: ${change.name}, ${String(error)}`)
      }
    }
    return problems
  },
}

/** As each save has them. */
function startTools(): Promise<PdfTools> {
  return startPdfTools(installedEditFonts(FONT_PLACES))
}

interface Before {
  /** Of each page; none when poppler cannot read the file. */
  texts: readonly string[]
  health: number
}

function problemsOf(before: Before, saved: Uint8Array, change: PdfChange): string[] {
  const { name, written = '', taken = '', gone, deletedPage } = change
  const texts = textsOf(saved)
  const wanted = before.texts.filter((_, page) => page !== deletedPage)
  const isShort = before.texts.length > 0 && wanted.length !== texts.length
  const [lost] = isShort ? [] : wanted.flatMap((text, page) => lostLetters(page === 0 ? text + written : text, texts[page]! + taken) || [])
  return [
    ...(isShort ? [`pages are missing: ${name}, ${texts.length} instead of ${wanted.length}`] : []),
    ...(lost ? [`words are missing: ${name}, ${JSON.stringify(lost.slice(0, 50))}`] : []),
    ...(gone && stringsOf(saved).includes(JSON.stringify(gone).slice(1, -1)) ? ['deleted words are still in the file'] : []),
    ...(structureOf(saved) > before.health ? [`qpdf finds the structure damaged: ${name}`] : []),
  ]
}

function textsOf(pdf: Uint8Array): string[] {
  const { stdout } = spawnSync('pdftotext', ['-raw', '-enc', 'UTF-8', '-', '-'], { input: pdf, maxBuffer: 2 ** 30, timeout: 60_000 })
  return stdout.toString().split('\f').slice(0, -1)
}

/** 0 for a sound file, 1 for one with warnings, 2 for a damaged one. */
function structureOf(pdf: Uint8Array): number {
  const { status } = spawnSync('qpdf', ['--check', '-'], { input: pdf, maxBuffer: 2 ** 30, timeout: 60_000 })
  return [0, 3, 2].indexOf(status ?? 2)
}

function stringsOf(pdf: Uint8Array): string {
  return spawnSync('qpdf', ['--json', '--json-key=qpdf', '-'], { input: pdf, maxBuffer: 2 ** 30, timeout: 60_000 }).stdout.toString()
}
