// Proofreading by the assistant. Work goes on meanwhile; each finding becomes a tracked change that the user decides on.

import type { Node } from 'prosemirror-model'
import { ToldError } from '../../../common'
import type { DocsApi } from '../../../bridge'
import { wholeAnswer } from '../../assistant'
import type { DocsEditor } from '../editing/editor'
import { liveText } from '../model/live-text'
import { changesFor, givenPart, partsOf, proofreadingInstructions, readCorrections, type Correction } from './corrections'
import { placeOfReading, readFrom } from '../editing/reading-place'
import { wordsInPlace } from '../editing/words-in-place'

export interface Proofreading {
  api: Pick<DocsApi, 'streamAnswer' | 'cancelAnswer' | 'answerTakePieces'>
  editor: Pick<DocsEditor, 'view' | 'suggest'>
  /** Signs the changes. */
  author: string
  onProgress: (done: number, total: number) => void
  /**
   * Corrections were made, so many at once; `missed` are those whose words are not in the text. What was found stays, however the reading
   * ends.
   */
  onFound: (made: number, missed: number) => void
  signal: AbortSignal
}

const MOST_SAID = 300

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
    // The model says why it has not read, and that is what the user gets to see.
    if (!corrections) throw text.trim() ? new ToldError(text.trim().slice(0, MOST_SAID)) : new Error('the model has said nothing')
    // An answer that was cut off says nothing of what comes behind its last correction.
    const reached = isCutOff && part.findLast(({ number }, index) => index > 0 && corrections.some(({ paragraph }) => paragraph === number))
    const rest = reached && placesOf(view.state.doc).get(paragraphs[reached.number]!.node)
    if (rest) readFrom(view, rest)
    const { made, missed } = suggest(editor, author, paragraphs, corrections)
    if (made + missed > 0) onFound(made, missed)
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
): { made: number; missed: number } {
  const { doc, tr } = editor.view.state
  const places = placesOf(doc)
  const found = new Map<string, { from: number; to: number; text: string }>()
  let missed = 0
  for (const correction of corrections) {
    const { node } = paragraphs[correction.paragraph] ?? {}
    const at = node && places.get(node)
    if (node && at === undefined) continue
    const { text, rangeOf } = node ? liveText(node) : { text: '', rangeOf: undefined }
    const changes = changesFor(text, correction)
    if (changes.length === 0) missed++
    // The same mistake may be told twice, and corrected with different words around it.
    for (const change of changes) {
      const { from, to } = rangeOf!(change.from, change.to)
      found.set(`${at! + from} ${at! + to}`, { from: at! + from, to: at! + to, text: change.text })
    }
  }
  // From the end, and none over another.
  let before = Infinity
  let made = 0
  for (const { from, to, text } of [...found.values()].toSorted((a, b) => b.from - a.from)) {
    if (to > before) {
      missed++
      continue
    }
    if (text) tr.replaceWith(from, to, wordsInPlace(tr.doc, { from, to }, text))
    else tr.delete(from, to)
    before = from
    made++
  }
  if (made > 0) editor.suggest(tr, author)
  return { made, missed }
}
