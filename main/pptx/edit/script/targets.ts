// What ops point at: slides, masters, layouts, elements and the children of groups.

import type { Slide, SlideElement } from '../../model'
import { listMasterParts, parseSlideFromArchive } from '../../reader'
import { elementDurableId, groupChildDurableId, matchesElementRef, slideDurableId } from '../../writer'
import type { EditOp, OpContext } from './edit-op'
import { isFields, isText } from './fields'
import { GuidedError, ensure, needs } from './refusals'

export interface SlideTarget {
  /** -1 for a master or layout. */
  index: number
  slide: Slide
}

export interface ElementTarget extends SlideTarget {
  el: SlideElement
}

export interface FoundTarget {
  slide: Slide
  el?: SlideElement
}

interface TargetOptions {
  /** Masters and layouts will do too. */
  allowPart?: boolean
}

/** What an op points at, if there is such a thing. */
export function findTarget({ target }: EditOp, { opened: { deck }, parts }: OpContext): FoundTarget | undefined {
  const { part, slide: slideRef, el: ref } = isFields(target) ? target : {}
  const slide = isText(part) ? parts.get(part) : deck.slides[slideIndexOf(deck.slides, slideRef)]
  const el = isText(ref) ? slide?.elements.find(element => matchesElementRef(element, ref)) : undefined
  return slide && { slide, ...(el && { el }) }
}

export function resolveSlide(ctx: OpContext, op: EditOp, { allowPart = false }: TargetOptions = {}): SlideTarget {
  const { part, slide: ref } = isFields(op.target) ? op.target : {}
  const { slides } = ctx.opened.deck
  if (isText(part)) {
    if (!allowPart) throw new GuidedError(`op "${op.op}" cannot target a master/layout part — address a slide via target.slide.`)
    return { index: -1, slide: resolvePart(ctx, op, part) }
  }
  const count = slides.length
  const isRef = typeof ref === 'number' || typeof ref === 'string'
  needs(op, isRef, `target.slide (a 0-based index or a durable "s_<n>" id; this deck has ${count} slide(s)).`)
  const index = slideIndexOf(slides, ref)
  const missing =
    typeof ref === 'string'
      ? `no slide "${ref}". Available: [${slides.map(slideDurableId).join(', ')}].`
      : `slide index ${ref} is out of range (0-${count - 1}).`
  ensure(op, index >= 0, missing)
  return { index, slide: slides[index]! }
}

/** Elements of the slide itself; `types` are those that will do. */
export function resolveElement<Type extends SlideElement['type'] = SlideElement['type']>(
  ctx: OpContext,
  op: EditOp,
  { types, ...options }: TargetOptions & { types?: readonly Type[] } = {},
): SlideTarget & { el: Extract<SlideElement, { type: Type }> } {
  const { index, slide } = resolveSlide(ctx, op, options)
  const where = index < 0 ? `part "${slide.path}"` : `slide ${index}`
  const ref = op.target?.el
  needs(op, isText(ref), `target.el (an element id on ${where}).`)
  const el = slide.elements.find(element => matchesElementRef(element, ref))
  ensure(op, el, `no element "${ref}" on ${where}. Available: [${namesOf(slide.elements)}].`)
  if (types && !types.includes(el.type as Type)) {
    throw new GuidedError(`op "${op.op}" targets a ${el.type} element — it only works on ${types.join('/')} elements.`)
  }
  return { index, slide, el: el as Extract<SlideElement, { type: Type }> }
}

/** Answers the id of the group that `op.group` names. */
export function resolveGroup(op: EditOp, slideIndex: number, elements: readonly SlideElement[]): string {
  const ref = op.group
  ensure(op, isText(ref), '"group" must be the group element\'s id.')
  const groups = elements.filter(({ type }) => type === 'group')
  const group = groups.find(element => matchesElementRef(element, ref))
  ensure(op, group, `no group "${ref}" on slide ${slideIndex}. Available groups: [${namesOf(groups)}].`)
  return group.id
}

/** The id of the child that `ref` names, or `ref` itself, so that whoever looks for the child reports that there is none. */
export function resolveGroupChildId(slide: Slide, groupId: string, ref: string): string {
  const group = slide.elements.find(({ id }) => id === groupId)
  const children = group?.type === 'group' ? group.children : []
  const isMeant = (child: SlideElement): boolean => [child.id, groupChildDurableId(group!, child), elementDurableId(child)].includes(ref)
  return children.find(isMeant)?.id ?? ref
}

function slideIndexOf(slides: readonly Slide[], ref: unknown): number {
  if (typeof ref === 'string') return slides.findIndex(slide => slideDurableId(slide) === ref)
  return typeof ref === 'number' && slides[ref] ? ref : -1
}

function resolvePart(ctx: OpContext, op: EditOp, path: string): Slide {
  let part = ctx.parts.get(path)
  if (!part) {
    const paths = listMasterParts(ctx.opened.archive).map(({ partPath }) => partPath)
    ensure(op, paths.includes(path), `no master/layout part "${path}". Available: [${paths.join(', ')}].`)
    const read = parseSlideFromArchive(ctx.opened.archive, path)
    ensure(op, read, `part "${path}" could not be parsed.`)
    ctx.parts.set(path, (part = read))
  }
  ctx.touchedParts.add(path)
  return part
}

function namesOf(elements: readonly SlideElement[]): string {
  return elements
    .map(element => {
      const durableId = elementDurableId(element)
      return durableId ? `${element.id} (${durableId})` : element.id
    })
    .join(', ')
}
