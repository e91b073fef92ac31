// Source and preview scroll in step: the line at the top of the one stands at the top of the other. The one that the user touches leads.

import { EditorView } from '@codemirror/view'
import type { Preview } from '../preview/preview'

const TOUCHES = ['wheel', 'pointerdown', 'keydown', 'focusin', 'touchstart'] as const

export function scrollInStep(source: EditorView, preview: Preview, previewScroller: HTMLElement): void {
  let leader = source.scrollDOM
  let isWaiting = false
  const follow = (): void => {
    isWaiting = false
    if (previewScroller.clientHeight === 0 || source.scrollDOM.clientHeight === 0) return
    if (leader === previewScroller) scrollSource(source, preview.lineAtTop())
    else preview.scrollToLine(lineAtTop(source))
  }
  for (const scroller of [source.scrollDOM, previewScroller]) {
    for (const touch of TOUCHES) scroller.addEventListener(touch, () => void (leader = scroller), { passive: true, capture: true })
    scroller.addEventListener('scroll', () => {
      if (scroller !== leader || isWaiting) return
      isWaiting = true
      requestAnimationFrame(follow)
    })
  }
}

/** Counted from 0, with its fraction. */
function lineAtTop(source: EditorView): number {
  const top = source.scrollDOM.getBoundingClientRect().top - source.documentTop
  const block = source.lineBlockAtHeight(Math.max(0, top))
  const line = source.state.doc.lineAt(block.from).number - 1
  return line + Math.min(1, Math.max(0, (top - block.top) / Math.max(1, block.height)))
}

/** The editor knows the heights of lines only near the screen: it scrolls by itself, looking again on its way. */
function scrollSource(source: EditorView, line: number): void {
  const { doc } = source.state
  const { from } = doc.line(Math.min(doc.lines, Math.floor(line) + 1))
  const hidden = source.lineBlockAt(from).height * (line % 1)
  source.dispatch({ effects: EditorView.scrollIntoView(from, { y: 'start', yMargin: -hidden }) })
}
