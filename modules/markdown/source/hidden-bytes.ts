// A picture may stand in the text itself, as thousands of letters that nobody reads or writes: a sign stands for them, which is passed,
// selected and deleted as a whole.

import { StateField, type Range, type Text } from '@codemirror/state'
import { Decoration, EditorView, WidgetType, type DecorationSet } from '@codemirror/view'

/**
 * The first group stays in sight and only what follows it is hidden. Fewer than 64 letters are
 * left as text.
 */
const BYTES = /(data:image\/[\w.+-]+;base64,)[\w+/=]{64,}/gi

class Sign extends WidgetType {
  toDOM(): HTMLElement {
    const sign = document.createElement('span')
    sign.className = 'hidden-bytes'
    sign.textContent = '…'
    return sign
  }

  /**
   * One sign looks like any other, so the editor may keep the element that it has already drawn.
   */
  override eq(): boolean {
    return true
  }
}

const HIDDEN = Decoration.replace({ widget: new Sign() })

export const hiddenBytes = StateField.define<DecorationSet>({
  create: ({ doc }) => Decoration.set(bytesIn(doc, 0, doc.length)),
  update(hidden, { changes, docChanged, newDoc }) {
    if (!docChanged) return hidden
    let moved = hidden.map(changes)
    // Whole lines are read again, as a change in front of the bytes can make or break a match.
    // What they had is dropped first, so two changes in one line leave no range twice.
    changes.iterChangedRanges((_from, _to, start, end) => {
      const [from, to] = [newDoc.lineAt(start).from, newDoc.lineAt(end).to]
      moved = moved.update({ filterFrom: from, filterTo: to, filter: () => false, add: bytesIn(newDoc, from, to) })
    })
    return moved
  },
  provide: own => [EditorView.decorations.from(own), EditorView.atomicRanges.of(({ state }) => state.field(own))],
})

function bytesIn(doc: Text, from: number, to: number): Range<Decoration>[] {
  const found: Range<Decoration>[] = []
  for (let line = doc.lineAt(from); ; line = doc.line(line.number + 1)) {
    // Matches come in the order of the text, which sets of ranges need.
    for (const { 0: all, 1: start, index } of line.text.matchAll(BYTES))
      found.push(HIDDEN.range(line.from + index + start!.length, line.from + index + all.length))
    if (line.to >= to) return found
  }
}
