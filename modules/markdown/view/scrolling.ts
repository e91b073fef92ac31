// Source and preview scroll in step: the same line stands at the same height in both. That height goes down the screen while the user
// goes through the text, so that its end shows in both too. The one that the user touches leads.

import { EditorView } from '@codemirror/view'
import type { Preview } from '../preview/preview'

const TOUCHES = ['wheel', 'pointerdown', 'keydown', 'focusin', 'touchstart'] as const

export function scrollInStep(source: EditorView, preview: Preview, previewScroller: HTMLElement): void {
  const text = previewScroller.firstElementChild!
  const scrollers = [source.scrollDOM, previewScroller]
  const hidden = new Set<Element>()
  let leader = source.scrollDOM
  let isWaiting = false
  /** The line of the leader, and how far below the top of the screen it stands. */
  let place: [line: number, offsetPx: number] = [0, 0]

  const putInPlace = (scroller: Element): void => {
    if (scroller === previewScroller) preview.scrollToLine(...place)
    else scrollSource(source, ...place)
  }
  const follow = (): void => {
    isWaiting = false
    if (hidden.has(leader)) return
    const isPreview = leader === previewScroller
    const offset = offsetOf(leader, isPreview ? text : source.contentDOM)
    place = [isPreview ? preview.lineAt(offset) : lineAt(source, offset), offset]
    scrollers.filter(other => other !== leader && !hidden.has(other)).forEach(putInPlace)
  }
  const followSoon = (): void => {
    if (!isWaiting) requestAnimationFrame(follow)
    isWaiting = true
  }
  for (const scroller of scrollers) {
    for (const touch of TOUCHES) scroller.addEventListener(touch, () => void (leader = scroller), { passive: true, capture: true })
    scroller.addEventListener('scroll', () => scroller === leader && followSoon())
  }
  // Far sections of the preview get their true heights only after it has come to them.
  new ResizeObserver(() => leader !== previewScroller && followSoon()).observe(text)
  // One that was hidden goes on where the user was in the other.
  const visibility = new ResizeObserver(entries => {
    for (const { target, contentRect } of entries) {
      if (contentRect.height === 0) hidden.add(target)
      else if (hidden.delete(target)) putInPlace(target)
    }
  })
  scrollers.forEach(scroller => visibility.observe(scroller))
}

/** From where the text begins on the unscrolled screen to where it ends on the other: there is room around it. */
function offsetOf({ scrollTop, scrollHeight, clientHeight }: HTMLElement, text: Element): number {
  const { paddingBlockStart, paddingBlockEnd } = getComputedStyle(text)
  const start = Number.parseFloat(paddingBlockStart)
  const end = clientHeight - Number.parseFloat(paddingBlockEnd)
  return start + (end - start) * Math.min(1, scrollTop / Math.max(1, scrollHeight - clientHeight))
}

/** Counted from 0, with its fraction. */
function lineAt(source: EditorView, offsetPx: number): number {
  const height = source.scrollDOM.getBoundingClientRect().top + offsetPx - source.documentTop
  const block = source.lineBlockAtHeight(Math.max(0, height))
  const line = source.state.doc.lineAt(block.from).number - 1
  return line + Math.min(1, Math.max(0, (height - block.top) / Math.max(1, block.height)))
}

/** The editor knows the heights of lines only near the screen: it scrolls by itself, looking again on its way. */
function scrollSource(source: EditorView, line: number, offsetPx: number): void {
  const { doc } = source.state
  const { from } = doc.line(Math.min(doc.lines, Math.floor(line) + 1))
  const hidden = source.lineBlockAt(from).height * (line % 1)
  source.dispatch({ effects: EditorView.scrollIntoView(from, { y: 'start', yMargin: offsetPx - hidden }) })
}
