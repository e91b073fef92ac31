// How blocks stand in the editor: those of near pages as they look, all others as empty elements without height.

import { DOMSerializer, type Node } from 'prosemirror-model'
import type { Decoration, NodeView, NodeViewConstructor } from 'prosemirror-view'

/** For every kind of node that can stand at the top level. */
export const blockView = viewAt(0, 'div')

/** The same for the rows of tables (see page-decorations.ts). Inside cells no page is known, so tables there are whole. */
export const rowView = viewAt(1, 'tr')

/** The only real one of headers, footers and notes is that with the cursor (see live-story.ts). */
export const storyView = viewAt(1, 'div')

/** The last child that was looked for. */
interface Walk {
  parent?: Node
  /** Where the parent's content starts. */
  start: number
  index: number
  at: number
}

/** Views are made one after the other, so each is looked for behind the last one. Else 50,000 of them would take half a minute. */
const walks: readonly [Walk, Walk] = [
  { start: 0, index: 0, at: 0 },
  { start: 0, index: 0, at: 0 },
]

/** The child that holds the place. */
function childAt(walk: Walk, parent: Node, start: number, place: number): { node: Node; at: number } | undefined {
  if (parent !== walk.parent || start !== walk.start || place < walk.at) Object.assign(walk, { parent, start, index: 0, at: start })
  while (walk.index < parent.childCount && walk.at + parent.child(walk.index).nodeSize <= place) {
    walk.at += parent.child(walk.index++).nodeSize
  }
  return walk.index < parent.childCount ? { node: parent.child(walk.index), at: walk.at } : undefined
}

function isAtDepth(doc: Node, place: number, depth: 0 | 1): boolean {
  const block = childAt(walks[0], doc, 0, place)
  if (!block || depth === 0 || block.at === place) return depth === 0 && block?.at === place
  return childAt(walks[1], block.node, block.at + 1, place)?.at === place
}

/** Only at this depth nodes are known to be far. */
function viewAt(depth: 0 | 1, farName: 'div' | 'tr'): NodeViewConstructor {
  return (node, view, getPos, marks) => {
    const at = getPos()
    const { doc } = view.state
    const isTop = at !== undefined && isAtDepth(doc, at, depth)
    const isNear = (decorations: readonly Decoration[]): boolean => !isTop || decorations.some(({ spec }) => spec.isNear)
    return isNear(marks) ? nearView(node, isNear) : farView(isNear, farName)
  }
}

function nearView(node: Node, isNear: (decorations: readonly Decoration[]) => boolean): NodeView {
  const { dom, contentDOM } = DOMSerializer.renderSpec(document, node.type.spec.toDOM!(node)) as {
    dom: HTMLElement
    contentDOM?: HTMLElement
  }
  let shown = node
  return {
    dom,
    contentDOM,
    ...(contentDOM === undefined && selectedView(dom, node.type.spec.draggable === true)),
    update(next, decorations) {
      const isSame = next.sameMarkup(shown) && isNear(decorations)
      if (isSame && next !== shown && dom instanceof HTMLTableElement) fitColumns(dom, next)
      if (isSame) shown = next
      return isSame
    },
    // The page layout sets widths of tabs; the document knows nothing of them.
    ignoreMutation: mutation => mutation.type !== 'selection' && (contentDOM === undefined || mutation.type === 'attributes'),
  }
}

/**
 * The browser keeps no selection between two blocks that cannot be written in, such as pictures below each other: the cursor would go to the
 * start of the document, and the next key would delete a letter there. So the selected one may be written in, which no key gets to do.
 */
function selectedView(dom: HTMLElement, isDraggable: boolean): Pick<NodeView, 'selectNode' | 'deselectNode'> {
  const select = (isSelected: boolean) => (): void => {
    dom.classList.toggle('ProseMirror-selectednode', isSelected)
    dom.contentEditable = String(isSelected)
    if (!isDraggable) dom.draggable = isSelected
  }
  return { selectNode: select(true), deselectNode: select(false) }
}

/** The table's columns may have to give way to a longer word. */
function fitColumns(table: HTMLTableElement, node: Node): void {
  const { dom } = DOMSerializer.renderSpec(document, node.type.spec.toDOM!(node)) as { dom: HTMLElement }
  const [old, now] = [table, dom].map(one => [...one.querySelectorAll<HTMLElement>(':scope > colgroup > col')]) as [
    HTMLElement[],
    HTMLElement[],
  ]
  if (now.every((column, index) => column.style.width === old[index]?.style.width)) return
  table.style.width = dom.style.width
  now.forEach((column, index) => old[index]?.style.setProperty('width', column.style.width))
}

function farView(isNear: (decorations: readonly Decoration[]) => boolean, name: 'div' | 'tr'): NodeView {
  const dom = document.createElement(name)
  dom.className = 'far'
  // Whatever stands there looks the same.
  return { dom, ignoreMutation: () => true, update: (_, decorations) => !isNear(decorations) }
}
