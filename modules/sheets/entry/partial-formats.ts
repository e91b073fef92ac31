// Formats of parts of a text, while it is edited.

import { RangeSet, StateEffect, StateField, type EditorState, type Range } from '@codemirror/state'
import { Decoration, EditorView, ViewPlugin, type DecorationSet } from '@codemirror/view'
import type { RichRun } from '../../../main/xlsx/contract'
import { readPalette, readableOn } from '../grid/palette'

export type PartFormat = Partial<Omit<RichRun, 'text'>>

interface Part {
  from: number
  to: number
  format: PartFormat
}

const setParts = StateEffect.define<readonly Part[]>()

/**
 * These decorations are the only place where the formats are kept while editing; partsOf reads
 * them back from here. A setParts effect replaces the whole set, and the last one in a transaction
 * wins. Otherwise the ranges move along with the changes to the text.
 */
export const partialFormats = StateField.define<DecorationSet>({
  create: () => Decoration.none,
  update(parts, { changes, effects }) {
    const set = effects.findLast(effect => effect.is(setParts))
    return set ? decorationsOf(set.value) : parts.map(changes)
  },
  provide: field => EditorView.decorations.from(field),
})

export function showRuns(view: EditorView, runs: readonly RichRun[]): void {
  let from = 0
  // The lengths add up to offsets: runs "ab" and "cde" become 0 to 2 and 2 to 5. The text is not
  // set here, so the view must already hold the runs joined together.
  const parts = runs.map(({ text, ...format }) => ({ from, to: (from += text.length), format }))
  view.dispatch({ effects: setParts.of(parts) })
}

/** Undefined for a text of one format. */
export function runsOf(state: EditorState): RichRun[] | undefined {
  const parts = partsOf(state)
  if (parts.length === 0) return undefined
  const text = state.doc.toString()
  return parts.map(({ from, to, format }) => ({
    bold: false,
    italic: false,
    underline: false,
    strikethrough: false,
    ...format,
    text: text.slice(from, to),
  }))
}

/** False when nothing is selected. */
export function formatSelected(view: EditorView, format: PartFormat, base: PartFormat): boolean {
  const { from, to, empty } = view.state.selection.main
  if (empty) return false
  const length = view.state.doc.length
  const parts = partsOf(view.state)
  // Each part is cut into what lies before, inside and after the selection, and only the middle
  // takes the new format. One part from 0 to 10 with 3 to 6 selected gives 0 to 3, 3 to 6 and 6 to
  // 10. A text without parts counts as one part with the base format.
  const cut = (parts.length > 0 ? parts : [{ from: 0, to: length, format: base }]).flatMap(part => [
    { ...part, to: Math.min(part.to, from) },
    { from: Math.max(part.from, from), to: Math.min(part.to, to), format: { ...part.format, ...format } },
    { ...part, from: Math.max(part.from, to) },
  ])
  // A part that misses the selection leaves pieces that are empty or run backwards, such as 3 to
  // 2, and these have to go before they become decorations.
  view.dispatch({ effects: setParts.of(cut.filter(part => part.from < part.to)) })
  return true
}

/** What all selected characters have. */
export function selectedFormat(state: EditorState): PartFormat | undefined {
  const { from, to, empty } = state.selection.main
  if (empty) return undefined
  // Both comparisons are strict, so a part that only touches an end of the selection does not
  // count.
  const formats = partsOf(state).filter(part => part.from < to && part.to > from)
  return formats[0]?.format
}

/** The whole text in pieces, in order; empty while nobody has given a part a format of its own. */
function partsOf(state: EditorState): Part[] {
  const marked: Part[] = []
  state.field(partialFormats).between(0, state.doc.length, (from, to, { spec }) => {
    marked.push({ from, to, format: (spec as { format: PartFormat }).format })
  })
  if (marked.length === 0) return []
  const parts: Part[] = []
  let next = 0
  // What was typed between two parts is like the text before it.
  for (const part of marked) {
    // With parts at 0 to 2 and 4 to 6, the gap from 2 to 4 takes the format of the first. Text
    // before the first part has nothing ahead of it and takes that part's own format.
    if (part.from > next) parts.push({ from: next, to: part.from, format: parts.at(-1)?.format ?? part.format })
    parts.push(part)
    next = part.to
  }
  // There is a last part here, since an empty list has returned above.
  if (next < state.doc.length) parts.push({ from: next, to: state.doc.length, format: parts.at(-1)!.format })
  return parts
}

function decorationsOf(parts: readonly Part[]): DecorationSet {
  return RangeSet.of(
    parts.map(({ from, to, format }): Range<Decoration> => {
      const { color = '', family = '', size = '', vertAlign = '' } = format
      const marks = (['bold', 'italic', 'underline', 'strikethrough'] as const).filter(name => format[name])
      const attributes = {
        'data-marks': marks.join(' '),
        'data-color': color,
        'data-family': family,
        'data-size': String(size),
        'data-raised': vertAlign,
      }
      // The format goes into the spec for partsOf to read back, and the attributes into the page
      // for partialColours to find.
      return Decoration.mark({ format, attributes }).range(from, to)
    }),
    true,
  )
}

/** The page allows no styles in the text of elements, so colours and fonts are set one by one. Sizes show only in the cell. */
export const partialColours = ViewPlugin.define(view => {
  const paint = (): void => {
    const parts = view.contentDOM.querySelectorAll<HTMLElement>('[data-marks]')
    if (parts.length === 0) return
    const { isDark, surface } = readPalette(view.dom)
    for (const element of parts) {
      const color = element.dataset.color!
      // On a dark surface a colour is adapted to stay readable. An empty string removes the inline
      // style, so that the element inherits again.
      element.style.color = isDark && color ? readableOn(surface, color) : color
      element.style.fontFamily = element.dataset.family!
      const { size, raised } = element.dataset
      element.style.fontSize = size && !raised ? `calc(${size}pt * var(--entry-zoom))` : ''
    }
  }
  // The painting waits for the write phase of the measuring, when the editor has brought its
  // elements up to date. It is asked for at each update, since newly drawn elements come without
  // these styles.
  return { update: () => view.requestMeasure({ read: () => undefined, write: paint }) }
})
