// Whatever a model has done to a PDF, its text says what was asked and nothing else, in the saved file too; one undo takes the answer back.

import { afterAll, expect, test, vi } from 'vitest'
import { assistedPdf } from '../../../test/fakes/assisted-pdf'
import { pdfBytes, text } from '../../../test/fakes/pdf'
import { linesOfPdf, testPdfium } from '../../../test/fakes/pdfium'
import { numbersFrom } from '../../../test/fakes/random-numbers'

afterAll(() => void vi.unstubAllGlobals())

const pdfium = await testPdfium()
const WORDS = 'tenant,rent,deposit,works,notice,keys,garden,lease'.split(',')
const LINES = 4

/** By its lines, which are paragraphs; with what was said about them, and what is filled in. */
interface Page {
  /**
   * Also tells the pages apart: it stays the same while lines change and pages move, which a page
   * number does not.
   */
  field: string
  lines: readonly string[]
  comments: readonly string[]
  filled: string
}

/** Given as the document is before all calls of a turn. */
interface Call {
  /**
   * The input is what the model sends; after does the same to the plain pages that the test
   * expects.
   */
  name: string
  input: object
  after: (pages: readonly Page[]) => readonly Page[]
}

test.for(Array.from({ length: 6 }, (_, seed) => seed + 1))(
  'a document says what a model was asked for, and nothing else: %i',
  async seed => {
    const random = numbersFrom(seed)
    const word = (): string => `${WORDS[random(WORDS.length)]!} ${random(900)}`
    let pages: readonly Page[] = Array.from({ length: 4 }, (_, page) => ({
      field: `Field${page}`,
      lines: Array.from({ length: LINES }, (_line, line) => `Line ${line} of ${page} tells of ${word()}.`),
      comments: [],
      filled: '',
    }))
    const drawn = pages.map(({ lines }, at) => ({
      content: lines.map((line, row) => text(60, 700 - row * 60, line)).join(''),
      entries: `/Annots[${6 + at} 0 R]`,
    }))
    const objects = pages.map(({ field }) => `<</Type/Annot/Subtype/Widget/FT/Tx/T(${field})/F 4/Rect[60 100 300 120]>>`)
    const form = `/AcroForm<</Fields[${pages.map((_, at) => `${6 + at} 0 R`).join(' ')}]/DA(/F1 10 Tf)>>`
    const { call, marking, ...pdf } = await assistedPdf(pdfBytes(drawn, { objects, catalog: form }))
    // Cuts out the author and the date before each comment, as the date depends on the day of the
    // run.
    const readText = async (): Promise<string> => (await pdf.readText()).replaceAll(/Assistant, [\d-]+: /g, '')
    const log: string[] = []
    let done = 0

    const anyCall = (): Call | [] => {
      const at = random(pages.length)
      const page = pages[at]!
      const row = random(LINES)
      const line = page.lines[row]!
      const place = { page: at + 1 }
      // Finds the page by its field and not by its index, because an earlier call of the same turn
      // may have moved it. If that call deleted it, nothing matches and the pages stay as they
      // are.
      const change = (read: (now: Page) => Partial<Page>) => (all: readonly Page[]) =>
        all.map(one => (one.field === page.field ? { ...one, ...read(one) } : one))
      const isOther = ({ field }: Page): boolean => field !== page.field
      const act = ['words', 'mark', 'fill', 'delete', 'move'][random(5)]!
      if (act === 'words') {
        const next = `${line.slice(0, 20)} ${word()}.`
        return {
          name: 'change_words',
          input: { ...place, old: line, new: next },
          after: change(({ lines }) => ({ lines: lines.with(row, next) })),
        }
      }
      if (act === 'mark') {
        const [words, comment] = [line.slice(0, 11), word()]
        const said = `highlight on "${words}": ${comment}`
        return {
          name: 'mark_words',
          input: { ...place, words, comment },
          after: change(({ comments }) => ({ comments: [...comments, said] })),
        }
      }
      if (act === 'fill') {
        const filled = word()
        return { name: 'fill_form', input: { fields: [{ field: page.field, value: filled }] }, after: change(() => ({ filled })) }
      }
      if (act === 'delete') {
        // An empty list means no call; flat() drops it from the turn.
        if (pages.length < 3) return []
        return { name: 'arrange_pages', input: { do: act, pages: String(at + 1) }, after: all => all.filter(isOther) }
      }
      const to = random(pages.length) + 1
      // The target counts in the pages without the moved one: moving A of A B C D to 3 gives B C A
      // D.
      const after = (all: readonly Page[]): readonly Page[] => all.filter(isOther).toSpliced(to - 1, 0, ...all.filter(one => !isOther(one)))
      return { name: 'arrange_pages', input: { do: act, pages: String(at + 1), to }, after }
    }

    for (let step = 0; step < 12; step++) {
      const [before, old] = [marking.changes, pages]
      // One to three calls, all made from the same pages, so a later one may no longer fit after
      // an earlier one.
      const calls = Array.from({ length: 1 + random(3) }, anyCall).flat()
      const results = await call(...calls.map(({ name, input }) => [name, input] as const))
      log.push(...calls.map(({ name, input }, at) => `${name} ${JSON.stringify(input)}: ${results[at]!.output}`))
      pdf.endAnswer()
      // A call may be refused, but then it must have changed nothing: only the others enter the
      // expected pages.
      const taken = calls.filter((_, at) => !results[at]!.isError)
      pages = taken.reduce((now, { after }) => after(now), pages)
      expect(await readText(), log.join('\n')).toBe(toldOf(pages))
      done += taken.length
      // If the turn changed nothing, undo would take back an earlier one.
      if (marking.changes === before) continue
      marking.undo()
      expect(marking.changes, log.join('\n')).toBe(before)
      expect(await readText(), log.join('\n')).toBe(toldOf(old))
      // About one turn in three stays undone, so that later calls also build on a document after
      // an undo.
      if (random(3) === 0) pages = old
      else marking.redo()
    }
    // Without this, a run in which nearly every call is refused would pass as well.
    expect(done).toBeGreaterThan(8)
    // Compared without spaces, and read from the saved bytes by another reader than the one above.
    const lines = pages.flatMap(page => page.lines.map(line => line.replaceAll(' ', '')))
    expect(linesOfPdf(pdfium, await pdf.save())).toEqual(lines)
    pdf.close()
  },
)

/**
 * Writes out the whole text expected for the pages, numbered anew by their present order, so
 * anything extra or lost makes the comparison fail.
 */
function toldOf(pages: readonly Page[]): string {
  return pages
    .map(({ lines, comments, field, filled }, at) => {
      const said = comments.length > 0 ? `\nMarks and comments on this page:\n${comments.map(one => `- ${one}`).join('\n')}` : ''
      return `[Page ${at + 1}]\n${lines.join('\n')}\nFields of the form on this page:\n- ${field}: ${filled || 'empty'}${said}`
    })
    .join('\n\n')
}
