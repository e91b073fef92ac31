// The main sequence of a slide's timing: what happens with each click.

import { flagAttr, intAttr, rawAttr, type ElementEntry } from '../../../office-graphics/markup'
import { DEFAULT_MOTION_PATH, effectFromPreset, type AnimationEffect, type EffectTarget } from './effects'
import type { TimingTree } from './timing-tree'

export const ANIM_TRIGGERS = ['onClick', 'withPrev', 'afterPrev'] as const

export type AnimationTrigger = (typeof ANIM_TRIGGERS)[number]

/** One effect on one shape. */
export interface AnimationItem extends EffectTarget {
  effect: AnimationEffect
  trigger: AnimationTrigger
  durationMs: number
  /** After the item before starts or ends, whichever the trigger says, or after the click. */
  delayMs: number
  motionPath?: string
  /** Nothing moves: the film or sound of the shape begins. */
  plays?: true
}

/** What one click starts, with its text in the file. */
export interface ClickGroup {
  xml: string
  effects: StoredEffect[]
}

export interface StoredEffect {
  item: AnimationItem
  xml: string
}

export interface MainSequence {
  /** The `p:seq`. */
  sequence: ElementEntry
  /** The sequence's list of click groups. */
  list: ElementEntry
  groups: ClickGroup[]
}

const TRIGGERS = new Map<string | undefined, AnimationTrigger>([
  ['withEffect', 'withPrev'],
  ['afterEffect', 'afterPrev'],
])

export function readMainSequence(timing: TimingTree): MainSequence | undefined {
  const main = timing.entries.find(entry => entry.name === 'p:cTn' && timing.attr(entry, 'nodeType') === 'mainSeq')
  const sequence = main && timing.parent(main)
  const list = timing.child(main, 'p:childTnLst')
  if (!sequence || !list) return undefined
  return { sequence, list, groups: timing.children(list).map(group => ({ xml: timing.text(group), effects: readEffects(timing, group) })) }
}

/** Where an item starts, in milliseconds after its click, and where the next one counts from. */
export class Clock {
  #start = 0
  #end = 0

  /** The time that the delay of an item with that trigger counts from. */
  base(trigger: AnimationTrigger): number {
    if (trigger === 'onClick') this.#start = this.#end = 0
    return trigger === 'afterPrev' ? this.#end : this.#start
  }

  add(startMs: number, durationMs: number): void {
    this.#start = startMs
    this.#end = startMs + Math.max(1, durationMs)
  }
}

/** Effects without a shape, such as sounds, are no items. */
function readEffects(timing: TimingTree, group: ElementEntry): StoredEffect[] {
  const clock = new Clock()
  return effectNodes(timing, group).flatMap(({ node, startMs }): StoredEffect[] => {
    const parts = timing.inside(node)
    const attributeOf = (name: string, attribute: string): string | undefined =>
      timing.attr(
        parts.find(part => part.name === name),
        attribute,
      )
    const spid = attributeOf('p:spTgt', 'spid')
    if (spid === undefined) return []
    const tag = timing.tag(node)
    const trigger = TRIGGERS.get(rawAttr(tag, 'nodeType')) ?? 'onClick'
    const effect = effectFromPreset(rawAttr(tag, 'presetClass')!, intAttr(tag, 'presetID') ?? 0, intAttr(tag, 'presetSubtype') ?? 0)
    const durationMs = effect === 'appear' || effect === 'disappear' ? 0 : durationOf(parts.map(part => timing.tag(part)))
    const delayMs = Math.max(0, startMs - clock.base(trigger))
    clock.add(startMs, durationMs)
    const paragraph = attributeOf('p:pRg', 'st')
    const motionPath = (attributeOf('p:animMotion', 'path') ?? DEFAULT_MOTION_PATH).replace(/\sE\s*$/i, '').trim()
    const item: AnimationItem = {
      spid: Number(spid),
      effect,
      trigger,
      durationMs,
      delayMs,
      ...(paragraph !== undefined && { paragraph: Number(paragraph) }),
      ...(effect === 'motionPath' && { motionPath }),
      ...(rawAttr(tag, 'presetClass') === 'mediacall' && { plays: true }),
    }
    return [{ item, xml: timing.text(timing.parent(node)!) }]
  })
}

/** Each level between the click and the effect may wait. Effects inside of others belong to these. */
export function effectNodes(timing: TimingTree, parent: ElementEntry): { node: ElementEntry; startMs: number }[] {
  const found: { node: ElementEntry; startMs: number }[] = []
  const starts = new Map<ElementEntry | undefined, number>()
  let end = 0
  for (const node of timing.inside(parent)) {
    if (node.from < end) continue
    const [condition] = node.name === 'p:cTn' ? timing.children(timing.child(node, 'p:stCondLst')) : []
    const startMs = (starts.get(timing.parent(node)) ?? 0) + (intAttr(condition && timing.tag(condition), 'delay') ?? 0)
    starts.set(node, startMs)
    if (node.name !== 'p:cTn' || timing.attr(node, 'presetClass') === undefined) continue
    found.push({ node, startMs })
    end = node.to
  }
  return found
}

/** In the tags of an effect. */
function durationOf(tags: readonly string[]): number {
  const longest = tags.reduce((most, tag) => Math.max(most, intAttr(tag, 'dur') ?? 0), 0)
  return tags.some(tag => flagAttr(tag, 'autoRev')) ? longest * 2 : longest
}
