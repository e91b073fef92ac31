// The animations of a slide as a list. A new list reuses the text of every effect that it still has, so effects of other programs,
// which are not all known here, survive a change of the others.

import { appendChildren, editChild, editFirst, element, findElements, hasTag, intAttr, setAttrs } from '../../../office-graphics/markup'
import { applySplices } from '../../../office-graphics/xml'
import type { Slide, SlideElement } from '../../model'
import { elementCNvPrId } from '../durable-ids'
import { editSlideChild } from '../slides/slide-end'
import { EFFECTS, subtypeOf } from './effects'
import { withParagraphs } from './paragraphs'
import { withoutNodes, withoutShapes } from './prune'
import { Clock, effectNodes, readMainSequence, type AnimationItem, type AnimationTrigger, type StoredEffect } from './sequence'
import { TimingTree } from './timing-tree'

const NODE_TYPES: Record<AnimationTrigger, string> = { onClick: 'clickEffect', withPrev: 'withEffect', afterPrev: 'afterEffect' }

/**
 * The order in which the format wants these children. editChild gets it, so that a child that is
 * new lands in its right place among the others.
 */
const TIMING_ORDER = ['p:tnLst', 'p:bldLst', 'p:extLst']
const NODE_ORDER = ['p:stCondLst', 'p:endCondLst', 'p:endSync', 'p:iterate', 'p:childTnLst', 'p:subTnLst']

/**
 * Holds the root node alone, with id 1. withSequence adds the list of children, and new ids go on
 * from 2.
 */
const EMPTY_TIMING =
  '<p:timing><p:tnLst><p:par><p:cTn id="1" dur="indefinite" restart="never" nodeType="tmRoot"/></p:par></p:tnLst></p:timing>'
/**
 * The sequence moves on and back with the steps of the slide itself, so the target of both
 * conditions is the slide and not a shape.
 */
const STEPS = ['prev', 'next'].map(step => {
  const condition = { evt: step === 'prev' ? 'onPrev' : 'onNext', delay: 0 }
  return element(`p:${step}CondLst`, {}, element('p:cond', condition, '<p:tgtEl><p:sldTgt/></p:tgtEl>'))
})

/** The id of a shape by which animations name it. */
export function elementSpid(shape: SlideElement): number | null {
  // The element id carries the prefix `e_` before the number: `e_12` gives 12. Null means that the
  // shape has no id that an animation could name.
  const id = elementCNvPrId(shape)
  return id === null ? null : Number(id.slice('e_'.length))
}

export function getSlideAnimations({ bodySuffix }: Slide): AnimationItem[] {
  // Where the timing is there twice, the first one speaks for both. The list is empty without a
  // timing or a main sequence.
  const [timing] = findElements(bodySuffix, 'p:timing')
  const main = timing && readMainSequence(new TimingTree(bodySuffix.slice(timing.from, timing.to)))
  return main?.groups.flatMap(({ effects }) => effects.map(({ item }) => item)) ?? []
}

/** Starts of shapes, films and sounds outside of the main sequence stay. */
export function setSlideAnimations(slide: Slide, items: readonly AnimationItem[]): void {
  // Rounded before anything is compared, since the keys that find old effects again hold these
  // numbers: 499.6 becomes 500, and a negative delay becomes 0.
  const whole = items.map(item => ({ ...item, durationMs: wholeMs(item.durationMs), delayMs: wholeMs(item.delayMs) }))
  slide.bodySuffix = editTimings(slide.bodySuffix, timing => withAnimations(timing, whole))
  slide.structureDirty = true
}

/** For shapes that are gone. False when none of them was animated. */
export function pruneTimingForSpids(slide: Slide, spids: ReadonlySet<number>): boolean {
  const pruned = editTimings(slide.bodySuffix, timing => timing && withoutShapes(timing, spids))
  if (pruned === slide.bodySuffix) return false
  slide.bodySuffix = pruned
  slide.structureDirty = true
  return true
}

/** After an edit of the shape's text: each paragraph with the place of the one that it goes on with. */
export function moveParagraphAnimations(slide: Slide, shape: SlideElement, sources: readonly (number | undefined)[]): void {
  const spid = elementSpid(shape)
  // Without a paragraph target anywhere in the slide there is nothing to move, which spares most
  // text edits the parsing.
  if (spid === null || !hasTag(slide.bodySuffix, 'p:pRg')) return
  const moved = editTimings(slide.bodySuffix, timing => {
    const edited = timing && withParagraphs(timing, spid, sources)
    // Builds are renewed only after a real change. Otherwise the text would be rewritten for
    // nothing and the slide would count as changed.
    return edited && edited !== timing ? withBuilds(edited) : edited
  })
  if (moved === slide.bodySuffix) return
  slide.bodySuffix = moved
  slide.structureDirty = true
}

/** A slide may have its timing twice, for newer and older programs. */
function editTimings(bodySuffix: string, edit: (timing: string | undefined) => string | undefined): string {
  const timings = findElements(bodySuffix, 'p:timing')
  if (timings.length === 0) return editSlideChild(bodySuffix, 'p:timing', () => edit(undefined))
  // Each timing is edited from its own text, so effects that only one of them knows are not mixed
  // into the other. An edit that gives nothing removes the timing but not what stands around it.
  const splices = timings.map(({ from, to }) => ({ from, to, insert: edit(bodySuffix.slice(from, to)) ?? '' }))
  return applySplices(bodySuffix, splices)
}

/**
 * With items the main sequence is written anew, even where there was no timing. Without items only
 * the main sequence is taken out; the timing stays if something else is left in it, with its
 * builds brought in line.
 */
function withAnimations(timing: string | undefined, items: readonly AnimationItem[]): string | undefined {
  if (items.length > 0) return withBuilds(withSequence(timing ?? EMPTY_TIMING, items))
  const tree = timing === undefined ? undefined : new TimingTree(timing)
  const main = tree && readMainSequence(tree)
  const rest = main ? withoutNodes(tree, [main.sequence]) : timing
  return rest && withBuilds(rest)
}

function withSequence(timing: string, items: readonly AnimationItem[]): string {
  const tree = new TimingTree(timing)
  const main = readMainSequence(tree)
  // New ids count on from the highest one in the timing, so they cannot meet those inside reused
  // text, which keeps its own.
  let id = tree.highestId()
  const nextId = (): number => ++id
  if (main) {
    const { from, to } = main.list
    // Only the list inside the sequence is replaced. Attributes and conditions of the sequence,
    // and what plays beside it, keep their text.
    return applySplices(timing, [{ from, to, insert: element('p:childTnLst', {}, groupsXml(items, main.groups, nextId)) }])
  }
  const sequence = (): string => {
    const node = element('p:cTn', { id: nextId(), dur: 'indefinite', nodeType: 'mainSeq' }, timeNodes(groupsXml(items, [], nextId)))
    return element('p:seq', { concurrent: 1, nextAc: 'seek' }, node + STEPS.join(''))
  }
  // The first `p:cTn` is the root. The new sequence goes behind the children that it already has,
  // or into a fresh list.
  return editFirst(timing, 'p:cTn', root =>
    editChild(root, NODE_ORDER, 'p:childTnLst', (list = '<p:childTnLst/>') => appendChildren(list, sequence())),
  )
}

interface Group {
  /** Starts by itself when the slide does. */
  isAutomatic: boolean
  items: AnimationItem[]
}

/**
 * Reuse goes in two rounds. A group whose effects, triggers and delays are all the same is taken
 * whole; then the groups that changed look for their single effects among what is left. A copy of
 * an effect takes the stored text once, and the next copy is written new.
 */
function groupsXml(
  items: readonly AnimationItem[],
  old: readonly { xml: string; effects: StoredEffect[] }[],
  nextId: () => number,
): string {
  const unused = [...old]
  const groups = clickGroups(items).map(group => {
    const key = group.items.map(keyOf).join()
    const same = unused.findIndex(({ effects }) => effects.map(({ item }) => keyOf(item)).join() === key)
    return { group, same: same < 0 ? undefined : unused.splice(same, 1)[0]!.xml }
  })
  // Collected only after all groups have been matched, so no effect is taken out of a group that
  // is used whole.
  const effects = unused.flatMap(group => group.effects)
  // Counts the numbers of all old effects, also of those that are reused, so that a new effect
  // does not get a number still in use.
  const builds = new BuildNumbers(old.flatMap(group => group.effects))
  return groups.map(({ group, same }) => same ?? groupXml(group, effects, builds, nextId)).join('')
}

/**
 * A click opens a group and the items behind it join. For afterPrev, withPrev, onClick, withPrev
 * there are two groups of two, and the first is automatic because no click leads it.
 */
function clickGroups(items: readonly AnimationItem[]): Group[] {
  const groups: Group[] = []
  for (const item of items) {
    if (item.trigger === 'onClick' || groups.length === 0) groups.push({ isAutomatic: item.trigger !== 'onClick', items: [] })
    groups.at(-1)!.items.push(item)
  }
  return groups
}

/**
 * Two nodes stand around the effects: the outer one waits for the click, or starts at 0 if
 * automatic, and the inner one starts with it. All effects are siblings inside, so each delay is
 * counted from the start of the group and not from the effect before.
 */
function groupXml({ isAutomatic, items }: Group, unused: StoredEffect[], builds: BuildNumbers, nextId: () => number): string {
  const clock = new Clock()
  const node = (delay: string | number, children: string): string =>
    element('p:par', {}, element('p:cTn', { id: nextId(), fill: 'hold' }, startsAfter(delay) + timeNodes(children)))
  const effects = items.map(item => {
    // The base has to be asked for before this item is added to the clock, or the item would wait
    // for itself.
    const startMs = clock.base(item.trigger) + item.delayMs
    clock.add(startMs, item.durationMs)
    const same = unused.findIndex(stored => lookOf(stored.item) === lookOf(item))
    if (same >= 0) return retimed(unused.splice(same, 1)[0]!.xml, item.trigger, startMs)
    return effectXml(item, startMs, builds.next(item), nextId)
  })
  return node(isAutomatic ? 0 : 'indefinite', node(0, effects.join('')))
}

function effectXml(item: AnimationItem, startMs: number, grpId: number, nextId: () => number): string {
  const effect = EFFECTS[item.effect]
  const { presetID, presetClass, behaviors } = effect
  const preset = { presetID, presetClass, presetSubtype: subtypeOf(effect), fill: 'hold', grpId, nodeType: NODE_TYPES[item.trigger] }
  const id = nextId()
  // A node needs at least 1 ms. This also keeps the hiding at the end, which starts 1 ms before
  // the end, from a negative delay.
  const nodes = behaviors.map(behavior => behavior({ ...item, durationMs: Math.max(1, item.durationMs), nextId }))
  return element('p:par', {}, element('p:cTn', { id, ...preset }, startsAfter(startMs) + timeNodes(nodes.join(''))))
}

/**
 * Changes just the node type and the delay of the first start condition. All else, such as
 * behaviours not known here, stays as it was stored.
 */
function retimed(effect: string, trigger: AnimationTrigger, startMs: number): string {
  return editChild(effect, ['p:cTn'], 'p:cTn', node =>
    editChild(setAttrs(node!, { nodeType: NODE_TYPES[trigger] }), NODE_ORDER, 'p:stCondLst', old =>
      old ? editFirst(old, 'p:cond', condition => setAttrs(condition, { delay: startMs })) : startsAfter(startMs),
    ),
  )
}

/** Every effect of a shape has a number, under which the list of builds tells how its text takes part. */
class BuildNumbers {
  readonly #next = new Map<number, number>()
  /**
   * The number that the paragraph effects of a shape have in common.
   */
  readonly #paragraphs = new Map<number, number>()

  constructor(stored: readonly StoredEffect[]) {
    for (const { item, xml } of stored) {
      const number = intAttr(xml, 'grpId')
      if (number === undefined) continue
      // One past the highest number seen: stored effects with 0 and 3 make the next one 4.
      this.#next.set(item.spid, Math.max(this.#next.get(item.spid) ?? 0, number + 1))
      if (item.paragraph !== undefined) this.#paragraphs.set(item.spid, number)
    }
  }

  /** The paragraphs of a shape are one build. */
  next({ spid, paragraph }: AnimationItem): number {
    // If the whole shape took 0, its first paragraph effect gets 1, further paragraphs get 1 as
    // well, and the next effect of the whole shape gets 2.
    const shared = paragraph === undefined ? undefined : this.#paragraphs.get(spid)
    if (shared !== undefined) return shared
    const number = this.#next.get(spid) ?? 0
    this.#next.set(spid, number + 1)
    if (paragraph !== undefined) this.#paragraphs.set(spid, number)
    return number
  }
}

/** Brings the list of builds in line with the effects. */
function withBuilds(timing: string): string {
  const tree = new TimingTree(timing)
  // Keyed by shape and number, so the many paragraph effects of one build make one entry.
  const wanted = new Map<string, string>()
  for (const { node } of effectNodes(tree, tree.entries[0]!)) {
    const grpId = tree.attr(node, 'grpId')
    const parts = tree.inside(node)
    const spid = tree.attr(
      parts.find(({ name }) => name === 'p:spTgt'),
      'spid',
    )
    const byParagraph = parts.some(({ name }) => name === 'p:pRg') ? { uiExpand: 1, build: 'p' } : {}
    if (grpId !== undefined && spid !== undefined) wanted.set(`${spid} ${grpId}`, element('p:bldP', { spid, grpId, ...byParagraph }))
  }
  const kept = tree.children(tree.entries.find(({ name }) => name === 'p:bldLst')).flatMap(build => {
    // Deleting both tests the entry and ticks it off. An old build keeps its own text with further
    // attributes such as `animBg`, a second one of the same key is dropped, and only builds that
    // were missing remain to be added. Entries of other kinds stay.
    const isWanted = wanted.delete(`${tree.attr(build, 'spid')} ${tree.attr(build, 'grpId')}`)
    return isWanted || build.name !== 'p:bldP' ? tree.text(build) : []
  })
  const builds = [...kept, ...wanted.values()].join('')
  return editChild(timing, TIMING_ORDER, 'p:bldLst', () => builds && element('p:bldLst', {}, builds))
}

function keyOf(item: AnimationItem): string {
  // The start belongs to the key, because a group is reused without any retiming.
  return JSON.stringify([lookOf(item), item.trigger, item.delayMs])
}

/** What an effect does, whenever it starts. */
function lookOf({ spid, effect, durationMs, paragraph, motionPath }: AnimationItem): string {
  // JSON turns a missing paragraph into null, so an effect on the whole shape differs from one on
  // paragraph 0.
  return JSON.stringify([spid, effect, durationMs, paragraph, motionPath])
}

function startsAfter(delay: string | number): string {
  return element('p:stCondLst', {}, element('p:cond', { delay }))
}

function timeNodes(nodes: string): string {
  return element('p:childTnLst', {}, nodes)
}

function wholeMs(milliseconds: number): number {
  return Math.max(0, Math.round(milliseconds))
}
