// The animations of single paragraphs follow an edit of their text.

import { intAttr, setAttrs, type ElementEntry } from '../../../office-graphics/markup'
import { applySplices } from '../../../office-graphics/xml'
import { withoutNodes } from './prune'
import { effectNodes, readMainSequence } from './sequence'
import { TimingTree } from './timing-tree'

/** Some effects name a whole range. */
interface ParagraphEffect {
  node: ElementEntry
  first: number
  last: number
}

/**
 * `sources` has for each paragraph the place of the one that it goes on with. Where several go on with one, such as after Enter at the
 * end of a line, each appears in the same way, one after the other. Nothing when the timing holds nothing else.
 */
export function withParagraphs(xml: string, spid: number, sources: readonly (number | undefined)[]): string {
  const old = new TimingTree(xml)
  const isLost = (effect: ParagraphEffect): boolean => placesOf(effect, sources).length === 0
  const lost = effectsOn(old, spid).filter(isLost)
  const kept =
    lost.length > 0
      ? withoutNodes(
          old,
          lost.map(({ node }) => old.parent(node)!),
        )
      : xml
  if (kept === '') return ''
  const timing = new TimingTree(kept)
  const clicks = timing.children(readMainSequence(timing)?.list)
  let id = timing.highestId()
  const copy = (whole: ElementEntry, [st, end]: [number, number], isFirst: boolean): string => {
    const splices = [whole, ...timing.inside(whole)].flatMap(part => {
      const isEffect = timing.attr(part, 'presetClass') !== undefined
      const renewed = { id: isFirst ? undefined : ++id, ...(!isFirst && isEffect && !clicks.includes(whole) && { nodeType: 'withEffect' }) }
      const changes = part.name === 'p:pRg' ? { st, end } : part.name === 'p:cTn' ? renewed : undefined
      return changes ? { from: part.from - whole.from, to: part.contentFrom - whole.from, insert: setAttrs(timing.tag(part), changes) } : []
    })
    return applySplices(timing.text(whole), splices)
  }
  const splices = effectsOn(timing, spid).map(effect => {
    const { node } = effect
    const click = clicks.find(({ from, to }) => from <= node.from && node.to <= to)
    // What a click does beside it happens once.
    const whole = click && effectNodes(timing, click).length === 1 ? click : timing.parent(node)!
    const copies = placesOf(effect, sources).map((place, index) => copy(whole, place, index === 0))
    return { from: whole.from, to: whole.to, insert: copies.join('') }
  })
  return applySplices(kept, splices)
}

function effectsOn(timing: TimingTree, spid: number): ParagraphEffect[] {
  return effectNodes(timing, timing.entries[0]!).flatMap(({ node }) => {
    const range = timing.inside(node).find(({ name }) => name === 'p:pRg')
    const target = range && timing.parent(timing.parent(range)!)
    if (!range || timing.attr(target, 'spid') !== String(spid)) return []
    const tag = timing.tag(range)
    const first = intAttr(tag, 'st') ?? 0
    return { node, first, last: intAttr(tag, 'end') ?? first }
  })
}

/** Where what the effect is for stands by now. */
function placesOf({ first, last }: ParagraphEffect, sources: readonly (number | undefined)[]): [first: number, last: number][] {
  const places = sources.flatMap((source, place) => (source !== undefined && source >= first && source <= last ? place : []))
  if (first === last) return places.map(place => [place, place])
  return places.length > 0 ? [[places[0]!, places.at(-1)!]] : []
}
