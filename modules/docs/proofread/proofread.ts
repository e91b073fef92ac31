// Proofreading by the assistant. Work goes on meanwhile; each finding becomes a tracked change that the user decides on.

import type { Node } from 'prosemirror-model'
import type { DocsApi } from '../../../bridge'
import { wholeAnswer } from '../../assistant'
import type { DocsEditor } from '../editing/editor'
import { givenPart, liveText, partsOf, placeOf, proofreadingInstructions, readCorrections, type Correction } from './corrections'

export interface Proofreading {
  api: DocsApi
  editor: DocsEditor
  /** Signs the changes. */
  author: string
  onProgress: (done: number, total: number) => void
  signal: AbortSignal
}

/** Answers how many corrections were made. */
export async function proofread({ api, editor, author, onProgress, signal }: Proofreading): Promise<number> {
  const paragraphs: Node[] = []
  editor.view.state.doc.descendants(node => {
    if (node.isTextblock && !node.attrs.isLocked) paragraphs.push(node)
    return !node.isTextblock
  })
  const parts = partsOf(paragraphs.map(paragraph => liveText(paragraph).text))
  const mark = `#${crypto.randomUUID().slice(0, 8)}#`
  let count = 0
  for (const [index, part] of parts.entries()) {
    onProgress(index + 1, parts.length)
    const requestId = crypto.randomUUID()
    const cancel = (): void => void api.cancelAnswer(requestId)
    signal.addEventListener('abort', cancel, { once: true })
    const request = {
      requestId,
      system: proofreadingInstructions(mark),
      messages: [{ role: 'user' as const, text: givenPart(part, mark) }],
    }
    const answer = await wholeAnswer(api, request)
    signal.removeEventListener('abort', cancel)
    if (signal.aborted) break
    count += suggest(editor, author, paragraphs, readCorrections(answer))
  }
  return count
}

/** In one step to undo. Paragraphs that were changed since they were read are left alone. */
function suggest(editor: DocsEditor, author: string, paragraphs: readonly Node[], corrections: readonly Correction[]): number {
  const { doc, tr } = editor.view.state
  const places = new Map<Node, number>()
  doc.descendants((node, at) => {
    if (node.isTextblock) places.set(node, at + 1)
    return !node.isTextblock
  })
  const found = corrections.flatMap(correction => {
    const paragraph = paragraphs[correction.paragraph]
    const start = paragraph && places.get(paragraph)
    if (start === undefined) return []
    const { text, places: letters } = liveText(paragraph!)
    const place = placeOf(text, correction)
    if (!place) return []
    const placeAt = (letter: number): number => start + (letters[letter] ?? paragraph!.content.size)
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
