// Cross-references and fields among the words that a model changes. References follow their clause by themselves, also when the same call
// has moved that on, so what they are to say is looked at when all the rest is done.

import type { Node } from 'prosemirror-model'
import type { Transaction } from 'prosemirror-state'
import { movedPlace } from '../editing/moved-places'
import { referenceTargets, referenceTo } from '../editing/references/targets'
import { writtenText } from '../editing/words-in-place'
import type { LiveText } from '../model/live-text'
import type { PieceFields } from '../records/runs'
import type { WordChange } from '../records/word-changes'

/** A reference that is to say something else. */
export interface ChangedReference {
  doc: Node
  at: number
  text: string
}

/** What people fill in, as against what counts by itself. */
const FILLED_IN = /\b(?:MERGEFIELD|FILLIN|MACROBUTTON|FORMTEXT|DOCVARIABLE)\b/

/** Changes within references are taken out, and those within a field to be filled in become one of its whole text. Letters count from `start`. */
export function apartFromPieces(
  node: Node,
  { text, isWhole, placeOf }: LiveText,
  start: number,
  changes: readonly WordChange[],
): { changes: WordChange[]; references: { offset: number; text: string }[] } {
  const others: WordChange[] = []
  const inPieces = new Map<number, { to: number; changes: WordChange[] }>()
  for (const change of changes) {
    let [from, to] = [start + change.from, start + change.to]
    while (!isWhole(from, from)) from--
    while (!isWhole(to, to)) to++
    const isOne = to > from && placeOf(from) === placeOf(to - 1)
    const fields = isOne ? (node.nodeAt(placeOf(from))?.attrs.fields as PieceFields | undefined) : undefined
    const isFilledIn = !isWhole(start + change.from, start + change.to) && FILLED_IN.test(String(fields?.fieldXml ?? ''))
    if (!fields?.refField && !isFilledIn) others.push(change)
    else inPieces.set(from, { to, changes: [...(inPieces.get(from)?.changes ?? []), change] })
  }
  const references: { offset: number; text: string }[] = []
  for (const [from, { to, changes: own }] of inPieces) {
    let now = text.slice(from, to)
    for (const change of own.toReversed())
      now = now.slice(0, start + change.from - from) + change.text + now.slice(start + change.to - from)
    if (node.nodeAt(placeOf(from))!.attrs.fields.refField) references.push({ offset: placeOf(from), text: now })
    else others.push({ from: from - start, to: to - start, text: now })
  }
  return { changes: others.toSorted((one, other) => one.from - other.from), references }
}

/** Nothing for one that says so by now. It refers to the clause with that number, or else becomes plain text. */
export function rewrittenReference(
  editor: Parameters<typeof referenceTargets>[0],
  { doc, at, text }: ChangedReference,
): Transaction | undefined {
  const { tr } = editor.view.state
  const place = movedPlace(doc, tr.doc, at, 1)
  const piece = place === undefined ? undefined : tr.doc.nodeAt(place)
  const fields = piece?.attrs.fields as PieceFields | undefined
  if (!piece || !fields?.refField || bare(String(fields.text)) === bare(text)) return undefined
  const [target, ...others] = referenceTargets(editor).filter(({ kind, number }) => kind === 'clause' && bare(number) === bare(text))
  const marks = piece.marks.filter(({ type }) => type.name !== 'link')
  const now =
    target && others.length === 0
      ? piece.type.create({ fields: referenceTo(target, tr) }, undefined, marks)
      : writtenText(piece.type.schema, text, marks)
  return tr.replaceWith(place!, place! + piece.nodeSize, now)
}

function bare(number: string): string {
  return number.trim().replace(/\.$/, '')
}
