// Whatever a model has done to a presentation, it says what was asked and nothing else; one undo takes the answer back.

import { isDeepStrictEqual } from 'node:util'
import { afterAll, beforeAll, expect, test } from 'vitest'
import { assistedDeck } from '../../../test/fakes/assisted-deck'
import { pptxBytes, shapeXml } from '../../../test/fakes/pptx'
import { numbersFrom } from '../../../test/fakes/random-numbers'
import { openSlidesDesk, type SlidesDesk, type SlidesTab } from '../../../test/fakes/slides-desk'
import type { DeckEditor } from '../deck/deck-editor'
import { hasText, ownNodes, plainText } from '../deck/nodes'

/**
 * One desk serves all six runs; each run opens its own file and tab on it.
 */
let desk: SlidesDesk
beforeAll(async () => {
  desk = await openSlidesDesk()
})
afterAll(() => desk.dispose())

/**
 * "Fees" has to be among them, since it is the word that the replace step looks for.
 */
const WORDS = ['Fees', 'Lease', 'Claim', 'Terms', 'Court', 'Heirs', 'Costs']
const SLIDES = 5

/**
 * What can be read from one slide, and also what the test expects of it after a call.
 */
interface Slide {
  /** Missing for a copy, until the model reads the deck again. */
  id?: string
  title: string
  notes: string
  /**
   * One text for each row, because the tables here have a single column.
   */
  rows: readonly string[]
}

// The seed stands in the name of the test, so a failing run can be told from the others.
test.for(Array.from({ length: 6 }, (_, seed) => seed + 1))('slides say what a model was asked for, and nothing else: %i', async seed => {
  const random = numbersFrom(seed)
  const word = (): string => `${WORDS[random(WORDS.length)]!} ${random(90)}`
  const titles = Array.from({ length: SLIDES }, word)
  // The title is later addressed as e_2. The table that is added next becomes e_3.
  const shapes = titles.map(text => shapeXml({ id: 2, placeholder: 'type="title"', text: `<a:p><a:r><a:t>${text}</a:t></a:r></a:p>` }))
  const tab = await desk.openTab(desk.file(`deck ${seed}.pptx`, await pptxBytes({ slides: shapes })))
  const { editor, document, call } = await assistedDeck(tab)
  const paragraphs = (text: string): object[] => [{ runs: [{ text }] }]
  const offset = { x: 0, y: 2e6, cx: 4e6, cy: 1e6 }
  // These setup edits go straight to the editor, which counts slides from 0. The operations of the
  // model further down count from 1.
  for (let slide = 0; slide < SLIDES; slide++) {
    await editor.edit([{ op: 'addTable', target: { slide }, rows: 3, cols: 1, offset }])
    const cells = [0, 1, 2].map(row => ({
      op: 'setTableCell',
      target: { slide, el: 'e_3' },
      row,
      col: 0,
      paragraphs: paragraphs(`row ${row}`),
    }))
    await editor.edit(cells)
  }
  // The starting state is read back from the deck, so its ids are real and can be compared later.
  let slides = await shownIn(tab, editor)
  expect(slides.map(({ title }) => title)).toEqual(titles)
  void document.readText()
  let told = slides
  const log: string[] = []
  let done = 0
  // The list in `told` may lag behind `slides` for several steps: a number keeps the meaning it
  // had when the model last read the deck.
  for (let step = 0; step < 12; step++) {
    if (random(2)) {
      void document.readText()
      told = slides
    }
    const before = slides
    let wanted = [...slides]
    const ops: object[] = []
    // One or two changes go into a single call, so the second has to hold on top of the first.
    for (let count = 1 + random(2); count > 0; count--) {
      const number = 1 + random(told.length)
      const meant = told[number - 1]!
      // The number counts in `told`, while the change is made in `wanted`, so the id links them.
      // If `told` is A, B, C and `wanted` is by now B, A, C, number 1 means A and `at` is 1. A
      // copy made in this call has no id and is never found.
      const at = wanted.findIndex(({ id }) => id === meant.id)
      // It is gone already, and the model knows that.
      if (at < 0) continue
      const target = { slide: random(2) ? number : meant.id }
      // Arrays and slides are replaced, not altered, because `before` and `told` may still hold
      // the same objects.
      const change = (next: Partial<Slide>): void => void (wanted = wanted.with(at, { ...wanted[at]!, ...next }))
      // An act whose condition fails, such as a deletion with three slides left, adds no
      // operation.
      const act = ['title', 'notes', 'delete', 'copy', 'move', 'row', 'rows', 'replace'][random(8)]!
      if (act === 'title') {
        const title = word()
        ops.push({ op: 'setText', target: { ...target, el: 'e_2' }, paragraphs: paragraphs(title) })
        change({ title })
      } else if (act === 'notes') {
        const notes = word()
        ops.push({ op: 'setNotes', target, text: notes })
        change({ notes })
      } else if (act === 'delete' && wanted.length > 3) {
        ops.push({ op: 'deleteSlide', target })
        wanted = wanted.toSpliced(at, 1)
      } else if (act === 'copy') {
        ops.push({ op: 'duplicateSlide', target })
        // The deck names the copy itself, so its id cannot be foretold.
        wanted = wanted.toSpliced(at + 1, 0, { ...wanted[at]!, id: undefined })
      } else if (act === 'move') {
        const to = 1 + random(wanted.length)
        ops.push({ op: 'moveSlide', target, to })
        // `to` is the place after the move. With A to E, `at` 1 and `to` 4, taking B out leaves A,
        // C, D, E, and putting it in at index 3 gives A, C, D, B, E.
        wanted = wanted.toSpliced(at, 1).toSpliced(to - 1, 0, wanted[at]!)
      } else if (act === 'row') {
        const [row, text] = [random(wanted[at]!.rows.length), word()]
        const table = { ...target, el: 'e_3' }
        // The new row comes below the one named, so its text goes to `row + 1`.
        ops.push({ op: 'tableStructure', target: table, kind: 'insert-row', index: row })
        ops.push({ op: 'setTableCell', target: table, row: row + 1, col: 0, paragraphs: paragraphs(text) })
        change({ rows: wanted[at]!.rows.toSpliced(row + 1, 0, text) })
      } else if (act === 'rows' && wanted[at]!.rows.length > 2) {
        const { rows } = wanted[at]!
        // In the order 1, 0 the first two rows go, even one by one. In the order 0, 1 the second
        // deletion would by then hit the old third row. The call must either be refused or still
        // take the first two.
        const gone = random(2) ? [0, 1] : [1, 0]
        for (const index of gone) ops.push({ op: 'tableStructure', target: { ...target, el: 'e_3' }, kind: 'delete-row', index })
        change({ rows: rows.slice(2) })
      } else if (act === 'replace') {
        ops.push({ op: 'findReplace', find: 'Fees', replace: 'Rent', matchCase: true })
        const replaced = (text: string): string => text.replaceAll('Fees', 'Rent')
        // The operation names no slide, so titles and tables change everywhere. Notes are expected
        // to keep their "Fees".
        wanted = wanted.map(one => ({ ...one, title: replaced(one.title), rows: one.rows.map(replaced) }))
      }
    }
    if (ops.length === 0) continue
    const { output, isError = false } = await call('edit_slides', { ops })
    log.push(`${JSON.stringify(ops)}: ${output}`)
    void document.endAnswer?.()
    slides = await shownIn(tab, editor)
    // A refused call must leave no trace, not even of its first operation.
    if (isError) {
      expect(slides, log.join('\n')).toEqual(before)
      continue
    }
    done++
    // Ids are left out, since those of copies are unknown in `wanted`.
    const words = (all: readonly Slide[]): unknown[] => all.map(({ title, notes, rows }) => [title, notes, rows])
    expect(words(slides), log.join('\n')).toEqual(words(wanted))
    // All may have stood there already.
    if (isDeepStrictEqual(slides, before) || random(3) > 0) continue
    // Steps that changed nothing were skipped above, as undo would then reach back to an earlier
    // one. Redo restores `slides`, from which the next step goes on.
    await editor.undo()
    expect(await shownIn(tab, editor), `undone: ${log.join('\n')}`).toEqual(before)
    await editor.redo()
    expect(await shownIn(tab, editor), `redone: ${log.join('\n')}`).toEqual(slides)
  }
  // Without this, a run in which every call was refused would pass.
  expect(done).toBeGreaterThan(2)
  editor.close()
})

async function shownIn(tab: SlidesTab, editor: DeckEditor): Promise<Slide[]> {
  const slides = await editor.readAll()
  // Notes come back in the order of the ids asked for, and are matched by position below.
  const notes = await tab.ask(
    'readNotes',
    slides.map(({ id }) => id),
  )
  return slides.map(({ id, slide }, at) => {
    const nodes = ownNodes(slide)
    const rows = nodes.flatMap(node => (node.type === 'table' ? node.cells.map(plainText) : []))
    return { id, title: nodes.filter(hasText).map(plainText).join(' '), notes: notes[at]!, rows }
  })
}
