// Many templates ask for one thing in several places, such as the client's name in title, text and header: content controls that are bound
// to the same data. What is written in one of them is written in all.

import { isHistoryTransaction } from 'prosemirror-history'
import type { Node } from 'prosemirror-model'
import type { EditorState, Transaction } from 'prosemirror-state'
import type { InlineControl } from '../../../../main/docx'
import { firstTag, hasTag, readAttr } from '../../../../main/office-graphics/markup'
import { controlAt, type ControlHere } from './controls'

/** Each writes its answer in its own way. */
const NOT_TEXT = ['w:date', 'w14:checkbox', 'w:picture']

/** Adds to an edit what follows from it, so that it is tracked and undone with it. */
export function writeBound(tr: Transaction, { doc, selection }: EditorState): void {
  if (!tr.docChanged || isHistoryTransaction(tr)) return
  const old = controlAt(doc, selection.from)
  const data = old && dataOf(old.control)
  const here = data === undefined ? undefined : controlAt(tr.doc, tr.mapping.map(old!.from, -1))
  if (!here || here.control.xml !== old!.control.xml || here.text === '' || here.text === old!.text) return
  const { storedMarks } = tr
  for (const { from, to, text } of boundTo(tr.doc, data!).toReversed()) {
    if (from === here.from || text === here.text) continue
    const { marks } = tr.doc.nodeAt(from)!
    tr.replaceWith(from, to, tr.doc.type.schema.text(here.text, marks))
  }
  if (storedMarks) tr.setStoredMarks(storedMarks)
  // The history takes letters that come in several places for steps of their own. The answer is one.
  tr.setMeta('composition', data)
}

/** What names the data that the control shows; nothing for those without. */
export function dataOf({ xml }: InlineControl): string | undefined {
  const binding = firstTag(xml, 'w:dataBinding') ?? firstTag(xml, 'w15:dataBinding')
  if (binding === undefined || NOT_TEXT.some(name => hasTag(xml, name))) return undefined
  return `${readAttr(binding, 'w:storeItemID')?.toLowerCase()} ${readAttr(binding, 'w:xpath')}`
}

function boundTo(doc: Node, data: string): ControlHere[] {
  const found: ControlHere[] = []
  doc.descendants((node, at) => {
    if (!node.isText || at < (found.at(-1)?.to ?? 0) || !node.marks.some(({ type }) => type.name === 'control')) return
    const here = controlAt(doc, at)
    if (here && dataOf(here.control) === data) found.push(here)
  })
  return found
}
