// Renders the text beside the page, which goes on answering the user meanwhile.

import { ChangeSet, Text } from '@codemirror/state'
import { createMarkdown } from '../../../main/hosts/markdown/language'
import type { RendererAnswer, RendererRequest } from './messages'
import { RenderedDocument, type BlockChange } from './rendered-document'

/** After the last key. */
const REST_MS = 500

const markdown = createMarkdown()
let rendered = new RenderedDocument(markdown, Text.empty)
let rest: ReturnType<typeof setTimeout> | undefined

self.onmessage = ({ data }: MessageEvent<RendererRequest>) => {
  // A new request puts off the late full rendering, so that it runs only once requests have paused
  // for REST_MS.
  clearTimeout(rest)
  if (data.kind === 'open') {
    rendered = new RenderedDocument(markdown, Text.of(data.text.split('\n')))
    answer(rendered.renderAll())
  } else answer(rendered.change(ChangeSet.fromJSON(data.changes)))
  // Only a partial rendering leaves `isBehind` set, so after 'open' no timer starts. No request
  // stands behind this answer: `isLate` keeps the page from lowering its count of awaited ones.
  if (rendered.isBehind) rest = setTimeout(() => answer(rendered.renderAll(), { isLate: true }), REST_MS)
}

/**
 * `change` is worked out before the call, so the words and `isBehind` read here already belong to
 * the new text.
 */
function answer(change: BlockChange, more: Pick<RendererAnswer, 'isLate'> = {}): void {
  self.postMessage({ change, words: rendered.words, isWhole: !rendered.isBehind, ...more } satisfies RendererAnswer)
}
