// The line ends of a file. The editor knows one kind, and a file may have several: those of lines that nobody has joined stay.

import { MapMode, RangeSet, RangeSetBuilder, RangeValue, StateEffect, StateField, type EditorState } from '@codemirror/state'
import { groupedBy } from '../../../common'

interface LineEnds {
  /** New lines get it. */
  usual: string
  /** Before the line breaks that are others. */
  others: RangeSet<LineEnd>
}

class LineEnd extends RangeValue {
  constructor(readonly sign: string) {
    super()
    // The mark goes with its line break, and what is typed at the end of the line comes before it.
    this.mapMode = MapMode.TrackAfter
    this.startSide = this.endSide = 1
  }

  override eq(other: LineEnd): boolean {
    return this.sign === other.sign
  }
}

const newLineEnds = StateEffect.define<LineEnds>()

export const LINE_ENDS = StateField.define<LineEnds>({
  create: () => ({ usual: '\n', others: RangeSet.empty }),
  update(ends, { changes, docChanged, effects }) {
    const read = effects.find(effect => effect.is(newLineEnds))
    if (read) return read.value
    return docChanged && ends.others.size > 0 ? { ...ends, others: ends.others.map(changes) } : ends
  },
})

/** To be dispatched when the editor shows the text. */
export function lineEndsOf(text: string): StateEffect<LineEnds> {
  const signs = Array.from(text.matchAll(/\r\n?|\n/g))
  const counts = groupedBy(signs, ([sign]) => sign)
  const [usual = '\n'] = [...counts.keys()].toSorted((one, other) => counts.get(other)!.length - counts.get(one)!.length)
  const others = new RangeSetBuilder<LineEnd>()
  let from = 0
  let at = 0
  for (const { index, 0: sign } of counts.size > 1 ? signs : []) {
    at += index - from
    if (sign !== usual) others.add(at, at, new LineEnd(sign))
    from = index + sign.length
    at++
  }
  return newLineEnds.of({ usual, others: others.finish() })
}

/** The text as its file has it. */
export function writtenText(state: EditorState): string {
  const { doc } = state
  const { usual, others } = state.field(LINE_ENDS)
  const pieces: string[] = []
  let from = 0
  for (const end = others.iter(); end.value; end.next()) {
    pieces.push(doc.sliceString(from, end.from, usual), end.value.sign)
    from = end.from + 1
  }
  return pieces.join('') + doc.sliceString(from, doc.length, usual)
}
