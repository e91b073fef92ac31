// What a slide says of itself outside of its shapes: whether it is shown, and how it follows the one before.

import {
  element,
  elementsOf,
  firstElement,
  firstTag,
  flagAttr,
  hasTag,
  intAttr,
  rawAttr,
  setAttrs,
  tagAt,
  type AttributeChanges,
} from '../../../office-graphics/markup'
import { MC_NS, P14_NS } from '../../../office-graphics/package'
import type { Slide } from '../../model'
import { editSlideChild } from './slide-end'

const P159_NS = 'http://schemas.microsoft.com/office/powerpoint/2015/09/main'

/** The effects inside a `p:transition`. */
const TRANSITION_INNER = {
  fade: '<p:fade/>',
  push: '<p:push dir="u"/>',
  wipe: '<p:wipe dir="l"/>',
  split: '<p:split orient="horz" dir="out"/>',
  circle: '<p:circle/>',
  cover: '<p:cover dir="l"/>',
  pull: '<p:pull dir="l"/>',
  dissolve: '<p:dissolve/>',
  zoom: '<p:zoom/>',
  random: '<p:random/>',
}

export type TransitionKind = 'none' | 'morph' | keyof typeof TRANSITION_INNER

/**
 * Built from the keys of the effects, so an entry added to that table becomes a kind that can be
 * chosen, written and read back. Only "none" and "morph" have branches of their own.
 */
export const TRANSITION_KINDS = ['none', 'morph', ...(Object.keys(TRANSITION_INNER) as (keyof typeof TRANSITION_INNER)[])] as const

/** Programs that cannot morph fade. */
const MORPH_TRANSITION_XML =
  `<mc:AlternateContent xmlns:mc="${MC_NS}"><mc:Choice xmlns:p159="${P159_NS}" Requires="p159">` +
  `<p:transition xmlns:p14="${P14_NS}" spd="slow" p14:dur="800"><p159:morph option="byObject"/></p:transition></mc:Choice>` +
  '<mc:Fallback><p:transition spd="slow"><p:fade/></p:transition></mc:Fallback></mc:AlternateContent>'

/** Changes the setting in a slide's `bodyPrefix`. */
export function patchSlideShowMasterSpXml(bodyPrefix: string, isHidden: boolean): string {
  // Null takes the attribute away instead of writing a 1, because shapes of the master are shown
  // where nothing is said.
  return setTagAttrs(bodyPrefix, 'p:sld', { showMasterSp: isHidden ? 0 : null })
}

/** A hidden slide is passed over in a show. */
export function isSlideHidden({ bodyPrefix }: Pick<Slide, 'bodyPrefix'>): boolean {
  // A slide without the attribute counts as shown.
  return !flagAttr(firstTag(bodyPrefix, 'p:sld'), 'show', true)
}

export function setSlideHidden(slide: Slide, isHidden: boolean): void {
  slide.bodyPrefix = setTagAttrs(slide.bodyPrefix, 'p:sld', { show: isHidden ? 0 : null })
  slide.structureDirty = true
}

export function getSlideTransition({ bodySuffix }: Pick<Slide, 'bodySuffix'>): TransitionKind {
  const transition = transitionOf(bodySuffix)
  // Has to come before the search for effects: the fallback of a morph holds a `p:fade`, and the
  // slide would be read as fading.
  if (/<\w+:morph[\s/>]/.test(transition)) return 'morph'
  // The lookahead passes over the transition's own tag. Names outside the table, such as `p:cut`
  // or `p:sndAc`, are matched but skipped below, so a slide that has only those answers "none".
  const effect = /<p:(?!transition[\s/>])(\w+)[\s/>]/g
  const names = Array.from(transition.matchAll(effect), ([, name]) => name!)
  return names.find((name): name is keyof typeof TRANSITION_INNER => Object.hasOwn(TRANSITION_INNER, name)) ?? 'none'
}

/** When and by what the slide gives way to the next stays, and what is heard with it. */
export function setSlideTransition(slide: Slide, kind: TransitionKind): void {
  // The element is built anew from what is kept, so other attributes go: `spd="slow" advTm="5000"`
  // with a cut becomes `advTm="5000"` with the new effect.
  editTransition(slide, old => {
    const oldTag = firstTag(old ?? '', 'p:transition')
    const advance = { advClick: rawAttr(oldTag, 'advClick'), advTm: rawAttr(oldTag, 'advTm') }
    const sound = firstElement(old ?? '', 'p:sndAc') ?? ''
    // Both forms of the morph get the same times and sound. The replacement is a function so that
    // a "$" in the sound's XML is taken literally.
    if (kind === 'morph') return withAttrs(MORPH_TRANSITION_XML, advance).replaceAll('</p:transition>', end => sound + end)
    const transition = element('p:transition', advance, (kind === 'none' ? '' : TRANSITION_INNER[kind]) + sound)
    // With no effect, time or sound left, the element goes altogether; with `advTm="5000"` it
    // stays as a bare tag.
    return transition === '<p:transition/>' ? undefined : transition
  })
}

export function readSlideAdvanceTimeXml(bodySuffix: string): number | null {
  // Null both for a slide without a transition and for one that names no time.
  return intAttr(firstTag(transitionOf(bodySuffix), 'p:transition'), 'advTm') ?? null
}

/** Null waits for a click. */
export function setSlideAdvanceTime(slide: Slide, milliseconds: number | null): void {
  const advTm = milliseconds === null ? null : Math.round(milliseconds)
  // A transition is made only if there is a time to hold. Null on a slide without one yields empty
  // text, and nothing is added.
  editTransition(slide, old => withAttrs(old ?? (advTm === null ? '' : '<p:transition/>'), { advTm }))
}

/** Newer effects are written with an older one beside them. */
function transitionOf(bodySuffix: string): string {
  // The whole wrapper comes first, because a plain search could answer just one of the forms
  // inside it.
  return wrappedTransition(bodySuffix) ?? elementsOf(bodySuffix, 'p:transition')[0] ?? ''
}

function wrappedTransition(bodySuffix: string): string | undefined {
  // Alternatives that hold something else than a transition are passed over.
  return elementsOf(bodySuffix, 'mc:AlternateContent').find(alternatives => hasTag(alternatives, 'p:transition'))
}

function editTransition(slide: Slide, edit: (old: string | undefined) => string | undefined): void {
  const wrapped = wrappedTransition(slide.bodySuffix)
  // A wrapper is replaced as a whole where it stands, so no second transition appears beside it; a
  // plain or absent one goes through `editSlideChild`, which knows the order of the children.
  slide.bodySuffix = wrapped
    ? slide.bodySuffix.replace(wrapped, () => edit(wrapped) ?? '')
    : editSlideChild(slide.bodySuffix, 'p:transition', edit)
  slide.structureDirty = true
}

function withAttrs(transition: string, changes: AttributeChanges): string {
  // Replaces every match, since a wrapper holds one transition for each form and both must say the
  // same.
  return transition.replace(/<p:transition(?=[\s/>])[^<>]*>/g, tag => setAttrs(tag, changes))
}

function setTagAttrs(xml: string, name: string, changes: AttributeChanges): string {
  // Cut at the tag, so that what stands before it stays as it is. Without such a tag the text
  // comes back unchanged.
  const at = tagAt(xml, name)
  return at < 0 ? xml : xml.slice(0, at) + setAttrs(xml.slice(at), changes)
}
