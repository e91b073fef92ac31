// How blocks stand in the editor: those of near pages as they look, all others as empty elements without height.

import { DOMSerializer, type Node } from 'prosemirror-model'
import type { Decoration, NodeView, NodeViewConstructor } from 'prosemirror-view'

/** For every kind of node that can stand at the top level. */
export const blockView: NodeViewConstructor = (block, view, getPos, marks): NodeView => {
  const at = getPos()
  const isTop = at !== undefined && view.state.doc.resolve(at).depth === 0
  const isNear = (decorations: readonly Decoration[]): boolean => !isTop || decorations.some(({ spec }) => spec.isNear)
  if (!isNear(marks)) return farView(block, isNear)
  const { dom, contentDOM } = DOMSerializer.renderSpec(document, block.type.spec.toDOM!(block)) as {
    dom: HTMLElement
    contentDOM?: HTMLElement
  }
  let shown = block
  return {
    dom,
    contentDOM,
    update(next, decorations) {
      const isSame = next.sameMarkup(shown) && isNear(decorations)
      if (isSame) shown = next
      return isSame
    },
    ignoreMutation: mutation => mutation.type !== 'selection' && (contentDOM === undefined || isTabWidth(mutation)),
  }
}

function farView(block: Node, isNear: (decorations: readonly Decoration[]) => boolean): NodeView {
  const dom = document.createElement('div')
  dom.className = 'far'
  return { dom, ignoreMutation: () => true, update: (next, decorations) => next === block && !isNear(decorations) }
}

/** The page layout sets it; the document knows nothing of it. */
function isTabWidth(mutation: MutationRecord | { type: 'selection' }): boolean {
  return mutation.type === 'attributes'
}
