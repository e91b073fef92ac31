// Takes nodes out of a timing, with everything that has nothing left to do without them.

import type { ElementEntry } from '../../../office-graphics/markup'
import { cutOut } from '../../../office-graphics/xml'
import { TimingTree } from './timing-tree'

const LISTS: readonly (string | undefined)[] = ['p:childTnLst', 'p:subTnLst']

/** Nothing when the timing holds nothing else. */
export function withoutNodes(timing: TimingTree, nodes: readonly ElementEntry[]): string {
  const gone = new Set<ElementEntry>()
  for (let node of nodes) {
    for (;;) {
      gone.add(node)
      const list = timing.parent(node)!
      if (!timing.children(list).every(child => gone.has(child))) break
      if (list.name !== 'p:childTnLst') {
        gone.add(list)
        break
      }
      node = timing.parent(timing.parent(list)!)!
      if (!LISTS.includes(timing.parent(node)?.name)) return ''
    }
  }
  const outermost = [...gone].filter(node => !isInside(timing, node, gone))
  return cutOut(timing.xml, outermost)
}

/** Also what these shapes start with a click on them, and how their texts are built. */
export function withoutShapes(xml: string, spids: ReadonlySet<number>): string {
  const timing = new TimingTree(xml)
  const named = timing.entries.filter(entry => spids.has(Number(timing.attr(entry, 'spid') ?? Number.NaN)))
  const nodes = named.flatMap(entry => {
    let node = entry
    for (let at = timing.parent(node); at && !LISTS.includes(at.name) && at.name !== 'p:bldLst'; at = timing.parent(node)) node = at
    return timing.parent(node) ? node : []
  })
  return withoutNodes(timing, nodes)
}

function isInside(timing: TimingTree, node: ElementEntry, gone: ReadonlySet<ElementEntry>): boolean {
  for (let at = timing.parent(node); at; at = timing.parent(at)) if (gone.has(at)) return true
  return false
}
