// What ops point at: slides, masters, layouts, elements and the children of groups.

import type { GroupElement, PassthroughElement, Slide, SlideElement } from '../../model'
import { listMasterParts, parseSlideFromArchive } from '../../reader'
import { elementDurableId, findGroupChild, findInGroup, groupChildDurableId, matchesElementRef, slideDurableId } from '../../writer'
import { diagramText } from '../elements/diagrams'
import type { EditOp, OpContext } from './edit-op'
import { isFields, isText } from './fields'
import { ensure, insist, needs } from './refusals'

export interface SlideTarget {
  /** -1 for a master or layout. */
  index: number
  slide: Slide
}

/** An element of a slide, or with `group` a child of that group. */
export interface EditTarget extends SlideTarget {
  /** As refusals name it. */
  id: string
  /** Missing for a child that the group does not have. */
  el?: SlideElement
  group?: GroupElement
  /** In place of a group, a diagram whose text it is. */
  diagram?: PassthroughElement
}

interface TargetOptions {
  /** Masters and layouts will do too. */
  allowPart?: boolean
}

interface ElementOptions<Type> extends TargetOptions {
  /** Those that will do. */
  types?: readonly Type[]
}

export function resolveSlide(ctx: OpContext, op: EditOp, { allowPart = false }: TargetOptions = {}): SlideTarget {
  const { part, slide: ref } = isFields(op.target) ? op.target : {}
  const { slides } = ctx.opened.deck
  if (isText(part)) {
    insist(op, allowPart, 'cannot target a master/layout part — address a slide via target.slide.')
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

/** Finds elements of the slide itself, not those inside of groups. */
export function resolveElement<Type extends SlideElement['type'] = SlideElement['type']>(
  ctx: OpContext,
  op: EditOp,
  { types, ...options }: ElementOptions<Type> = {},
): SlideTarget & { el: Extract<SlideElement, { type: Type }> } {
  const { index, slide } = resolveSlide(ctx, op, options)
  const where = index < 0 ? `part "${slide.path}"` : `slide ${index}`
  const ref = op.target?.el
  needs(op, isText(ref), `target.el (an element id on ${where}).`)
  const el = slide.elements.find(element => matchesElementRef(element, ref))
  ensure(op, el, `no element "${ref}" on ${where}. Available: [${namesOf(slide.elements)}].`)
  const isRight = !types || types.includes(el.type as Type)
  insist(op, isRight, `targets a ${el.type} element — it only works on ${types?.join('/')} elements.`)
  ctx.named = { slide, el }
  return { index, slide, el: el as Extract<SlideElement, { type: Type }> }
}

/** The same, or the child that `op.group` and `target.el` name. Masters and layouts have no such children. */
export function resolveEditable(ctx: OpContext, op: EditOp, options?: ElementOptions<SlideElement['type']>): EditTarget {
  if (op.group == null) {
    const target = resolveElement(ctx, op, options)
    return { ...target, id: target.el.id }
  }
  const target = resolveSlide(ctx, op)
  const group = resolveGroup(op, target)
  const ref = isFields(op.target) ? op.target.el : undefined
  return { ...target, ...groupChild(target.slide, group, ref) }
}

/** The same for what only changes texts: those of diagrams will do too. */
export function resolveWritable(ctx: OpContext, op: EditOp, options?: ElementOptions<SlideElement['type']>): EditTarget {
  const { group, target } = op
  if (isText(group)) {
    const { index, slide } = resolveSlide(ctx, op, options)
    const diagram = slide.elements.find(element => matchesElementRef(element, group))
    const el = diagram && diagramText(diagram, target?.el)
    if (el) return { index, slide, id: el.id, el, diagram: diagram as PassthroughElement }
  }
  return resolveEditable(ctx, op, options)
}

export function groupChild(slide: Slide, group: GroupElement, ref: unknown): Pick<EditTarget, 'id' | 'el' | 'group'> {
  const id = resolveGroupChildId(slide, group.id, isText(ref) ? ref : '')
  const found = findGroupChild(slide, group.id, id)
  return { id, group, ...(found && { el: found.child }) }
}

export function resolveGroup(op: EditOp, { index, slide }: SlideTarget): GroupElement {
  const ref = op.group
  ensure(op, isText(ref), '"group" must be the group element\'s id.')
  const groups = slide.elements.filter(element => element.type === 'group')
  // Whoever reads a group within another one names that, and its elements are looked for in the whole.
  const group =
    groups.find(element => matchesElementRef(element, ref)) ??
    groups.find(element => findInGroup(element, child => child.type === 'group' && isCalledInGroup(element, child, ref)))
  const other = group ? undefined : slide.elements.find(element => matchesElementRef(element, ref))
  const isDiagram = other?.type === 'passthrough' && other.kind === 'smartart'
  ensure(
    op,
    !isDiagram,
    `"${ref}" on slide ${index} is a diagram, of which only the texts can be edited: for more, delete it and add another by addSmartArt.`,
  )
  ensure(op, group, `no group "${ref}" on slide ${index}. Available groups: [${namesOf(groups)}].`)
  return group
}

/** The id of the child that `ref` names, or `ref` itself, so that whoever looks for the child reports that there is none. */
export function resolveGroupChildId(slide: Slide, groupId: string, ref: string): string {
  const group = slide.elements.find(({ id }) => id === groupId)
  return (group?.type === 'group' && findInGroup(group, child => isCalledInGroup(group, child, ref))?.id) || ref
}

function isCalledInGroup(group: GroupElement, child: SlideElement, ref: string): boolean {
  return [child.id, groupChildDurableId(group, child), elementDurableId(child)].includes(ref)
}

/** -1 without such a slide. */
export function slideIndexOf(slides: readonly Slide[], ref: unknown): number {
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
