// Lines that hold nothing but a manual break. Under the page's old doctype they would have no height; they are as high as text of the break.

import { Plugin } from 'prosemirror-state'
import { Decoration, DecorationSet } from 'prosemirror-view'
import { inAllBlocks } from '../model/once-per-node'

/** The breaks that end them. */
const blankLines = inAllBlocks(block => {
  const found: { at: number }[] = []
  const read = (paragraph: typeof block, start: number): void => {
    let isBlank = true
    paragraph.forEach((node, at) => {
      const isBreak = node.type.name === 'break'
      if (isBreak && isBlank && node.attrs.kind === 'line') found.push({ at: start + at })
      isBlank = isBreak
    })
  }
  if (block.isTextblock) read(block, 1)
  else {
    block.descendants((node, at) => {
      if (node.isTextblock) read(node, at + 2)
      return !node.isTextblock
    })
  }
  return found
})

/** In the editor. */
export function heightOfBlankLines(): Plugin<DecorationSet> {
  const decorated = (doc: Parameters<typeof blankLines>[0]): DecorationSet =>
    DecorationSet.create(
      doc,
      blankLines(doc).map(({ at }) => Decoration.widget(at, heightOfLine, { side: -1, key: 'blank-line', ignoreSelection: true })),
    )
  return new Plugin<DecorationSet>({
    state: {
      init: (_, { doc }) => decorated(doc),
      apply: ({ docChanged, doc }, known) => (docChanged ? decorated(doc) : known),
    },
    props: {
      decorations(state) {
        return this.getState(state)
      },
    },
  })
}

/** In a paragraph that was drawn for itself. */
export function raiseBlankLines(paragraph: Element): void {
  let isBlank = true
  for (const node of nodesIn(paragraph)) {
    if (node instanceof HTMLBRElement) {
      if (isBlank && node.dataset.piece !== undefined) node.before(heightOfLine())
      isBlank = true
    } else if (node instanceof Text ? node.data !== '' : node instanceof Element && node.matches('[data-piece]')) isBlank = false
  }
}

export function endsWithBreak(paragraph: Element): boolean {
  return nodesIn(paragraph).at(-1)?.nodeName === 'BR'
}

function heightOfLine(): HTMLElement {
  const height = document.createElement('span')
  height.className = 'blank-line'
  return height
}

function nodesIn(root: Element): Node[] {
  const walker = document.createTreeWalker(root, NodeFilter.SHOW_TEXT | NodeFilter.SHOW_ELEMENT)
  const found: Node[] = []
  while (walker.nextNode()) found.push(walker.currentNode)
  return found
}
