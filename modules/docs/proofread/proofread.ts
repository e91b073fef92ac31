// Proofreading by the assistant. Work goes on meanwhile; each finding becomes a tracked change that the user decides on.

import type { Node } from 'prosemirror-model'
import type { DocsApi } from '../../../bridge'
import { wholeAnswer } from '../../assistant'
import type { DocsEditor } from '../editing/editor'
import { liveText } from '../model/live-text'
import { givenPart, partsOf, placeOf, proofreadingInstructions, readCorrections, type Correction } from './corrections'
import { placeOfReading, readFrom } from './reading-place'

export interface Proofreading {
  api: Pick<DocsApi, 'streamAnswer' | 'cancelAnswer' | 'answerTakePieces'>
  editor: Pick<DocsEditor, 'view' | 'suggest'>
  /** Signs the changes. */
  author: string
  onProgress: (done: number, total: number) => void
  /** Corrections were made, so many at once. What was found stays, however the reading ends. */
  onFound: (count: number) => void
  signal: AbortSignal
}

interface Paragraph {
  node: Node
  at: number
}

export async function proofread({ api, editor, author, onProgress, onFound, signal }: Proofreading): Promise<void> {
  const { view } = editor
  const mark = `#${crypto.randomUUID().slice(0, 8)}#`
  readFrom(view, 0)
  for (let done = 1; ; done++) {
    // Each part is taken from the text as it is by then.
    const paragraphs = paragraphsOf(view.state.doc, placeOfReading(view.state))
    const parts = partsOf(paragraphs.map(({ node }) => liveText(node).text))
    const part = parts[0]
    if (!part) return
    onProgress(done, done + parts.length - 1)
    const last = paragraphs[part.at(-1)!.number]!
    readFrom(view, last.at + last.node.nodeSize)

    const requestId = crypto.randomUUID()
    const cancel = (): void => void api.cancelAnswer(requestId)
    signal.addEventListener('abort', cancel, { once: true })
    const request = {
      requestId,
      system: proofreadingInstructions(mark),
      messages: [{ role: 'user' as const, text: givenPart(part, mark) }],
    }
    const { text, isCutOff } = await wholeAnswer(api, request).finally(() => signal.removeEventListener('abort', cancel))
    if (signal.aborted || view.isDestroyed) return

    const corrections = readCorrections(text)
    // An answer that was cut off says nothing of what comes behind its last correction.
    const reached = isCutOff && part.findLast(({ number }, index) => index > 0 && corrections.some(({ paragraph }) => paragraph === number))
    const rest = reached && placesOf(view.state.doc).get(paragraphs[reached.number]!.node)
    if (rest) readFrom(view, rest)
    const count = suggest(editor, author, paragraphs, corrections)
    if (count > 0) onFound(count)
  }
}

/** Those that begin behind a place and can be edited. */
function paragraphsOf(doc: Node, place = 0): Paragraph[] {
  const found: Paragraph[] = []
  doc.descendants((node, at) => {
    if (node.attrs.isLocked || at + node.nodeSize <= place) return false
    if (node.isTextblock && at >= place) found.push({ node, at })
    return !node.isTextblock
  })
  return found
}

function placesOf(doc: Node): ReadonlyMap<Node, number> {
  return new Map(paragraphsOf(doc).map(({ node, at }) => [node, at]))
}

/** In one step to undo. Paragraphs that were changed since they were read are left alone. */
function suggest(
  editor: Proofreading['editor'],
  author: string,
  paragraphs: readonly Paragraph[],
  corrections: readonly Correction[],
): number {
  const { doc, tr } = editor.view.state
  const places = placesOf(doc)
  const found = corrections.flatMap(correction => {
    const { node } = paragraphs[correction.paragraph] ?? {}
    const at = node && places.get(node)
    if (at === undefined) return []
    const { text, placeOf: placeIn } = liveText(node!)
    const place = placeOf(text, correction)
    if (!place) return []
    const placeAt = (letter: number): number => at + 1 + (letter < text.length ? placeIn(letter) : node!.content.size)
    const from = placeAt(place.from)
    return { from, to: place.to > place.from ? placeAt(place.to - 1) + 1 : from, right: place.right }
  })
  // From the end, and none over another.
  let before = Infinity
  let count = 0
  for (const { from, to, right } of found.toSorted((a, b) => b.from - a.from)) {
    if (to > before) continue
    if (right) tr.insertText(right, from, to)
    else tr.delete(from, to)
    before = from
    count++
  }
  if (count > 0) editor.suggest(tr, author)
  return count
}
