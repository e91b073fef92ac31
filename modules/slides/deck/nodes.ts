// Finds elements in a painted slide, and tells what they are.

import type { GroupNode, RenderNode, RenderSlide, ShapeNode } from '../../../main/slides/render/channels'
import type { TextLayout, TextLine } from '../../../main/slides/render/text/channels'
import type { EditOp } from '../../../main/hosts/slides/channels'
import { inParagraphs } from '../../../main/slides/painting'
import type { Rect } from './places'

/** An element of a slide, or one inside of a group. */
export interface FoundNode {
  node: RenderNode
  /** The group on the slide that holds it. */
  group?: RenderNode
  /** The groups between that one and the element, from the outer to the inner one. */
  between?: readonly RenderNode[]
}

/** Placeholders that come and go with the settings of the whole deck. */
const FURNITURE = /^(?:ftr|dt|sldNum)$/

export function nameOf({ durableId, sourceId }: RenderNode): string {
  return durableId ?? sourceId
}

/** Also by the name that it had before its first edit. */
export function isCalled({ durableId, sourceId }: RenderNode, name: string): boolean {
  return name === durableId || name === sourceId
}

/** What belongs to the slide itself, from back to front. */
export function ownNodes({ nodes }: RenderSlide): RenderNode[] {
  return nodes.filter(node => !node.decoration)
}

export function findNode(slide: RenderSlide, name: string): FoundNode | undefined {
  for (const node of ownNodes(slide)) {
    if (nameOf(node) === name) return { node }
    const found = node.type === 'group' ? findChild(node, name) : undefined
    if (found) return { node: found.node, group: node, ...(found.between.length > 0 && { between: found.between }) }
  }
  return undefined
}

function findChild({ children }: GroupNode, name: string): { node: RenderNode; between: RenderNode[] } | undefined {
  for (const node of children) {
    if (nameOf(node) === name) return { node, between: [] }
    const found = node.type === 'group' ? findChild(node, name) : undefined
    if (found) return { node: found.node, between: [node, ...found.between] }
  }
  return undefined
}

/** A group stands for the texts that it holds, also in its groups. */
export function textsIn(found: FoundNode): FoundNode[] {
  const { node } = found
  if (node.type !== 'group') return [found]
  const [group, ...between] = [...groupsAround(found), node]
  const held = node.children.filter(child => child.type === 'group' || (hasText(child) && !isEmpty(child)))
  return held.flatMap(child => textsIn({ node: child, group, ...(between.length > 0 && { between }) }))
}

/** From the outer to the inner one. */
export function groupsAround({ group, between = [] }: FoundNode): readonly RenderNode[] {
  return group ? [group, ...between] : []
}

/** The place of a slide is told by its id, that of a layout or master by its path. */
export function placeOf(id: string): { slide: string } | { part: string } {
  return id.endsWith('.xml') ? { part: id } : { slide: id }
}

/** Where an operation finds the element. */
export function targetOf(slideId: string, { node, group }: FoundNode): Pick<EditOp, 'target' | 'group'> {
  return { target: { ...placeOf(slideId), el: nameOf(node) }, ...(group && { group: nameOf(group) }) }
}

/** The box on the slide, before anything turns it. */
export function boxOnSlide(found: FoundNode): Rect {
  const { x, y, w, h } = found.node.box
  const around = groupsAround(found)
  return { x: around.reduce((sum, { box }) => sum + box.x, x), y: around.reduce((sum, { box }) => sum + box.y, y), w, h }
}

export function hasText(node: RenderNode): node is ShapeNode {
  return (node.type === 'shape' || node.type === 'text') && !node.line
}

/** All that is written in the element, inside of groups too. */
export function layoutsIn(node: RenderNode): TextLayout[] {
  if (node.type === 'group') return node.children.flatMap(layoutsIn)
  if (node.type === 'table') return node.cells.flatMap(({ text }) => text ?? [])
  return (node.type === 'shape' || node.type === 'text') && node.text ? [node.text] : []
}

/** The fonts that an element shows. */
export function familiesIn(node: RenderNode): string[] {
  if (node.type === 'group') return node.children.flatMap(familiesIn)
  if (node.type === 'chart') return [node.fontFamily]
  return layoutsIn(node).flatMap(({ lines }) => lines.flatMap(({ runs }) => runs.map(({ fontFamily }) => fontFamily)))
}

export function isEmpty(node: RenderNode): boolean {
  return hasText(node) && !node.text?.lines.some(({ runs }) => runs.some(({ text, isBullet }) => text !== '' && !isBullet))
}

/** A place of the layout that nobody has written in. The show leaves it out. */
export function isUnfilled(node: RenderNode): boolean {
  return hasText(node) && node.placeholder !== undefined && !FURNITURE.test(node.placeholder) && isEmpty(node)
}

/** Nobody has put anything there: a footer comes by itself. */
export function isBlank(slide: RenderSlide): boolean {
  return ownNodes(slide).every(node => isUnfilled(node) || (hasText(node) && FURNITURE.test(node.placeholder ?? '')))
}

export function isTitle(node: RenderNode): boolean {
  return hasText(node) && /title/i.test(node.placeholder ?? '')
}

/** Not a subtitle, which nobody would look for under that name. */
export function isMainTitle(node: RenderNode): boolean {
  return hasText(node) && /^(?:title|ctrTitle)$/.test(node.placeholder ?? '')
}

export function canTurn({ type }: RenderNode): boolean {
  return type !== 'table' && type !== 'chart'
}

export function coversMiddle({ x, y, w, h }: Rect, { box: { centerX, centerY } }: RenderNode): boolean {
  return centerX > x && centerX < x + w && centerY > y && centerY < y + h
}

/** What the slide is about, for those who hear it: its title, or the first text. */
export function titleOf({ nodes }: RenderSlide): string {
  const texts = nodes.filter(node => hasText(node) && node.text && !node.decoration) as ShapeNode[]
  const title = texts.find(isTitle) ?? texts[0]
  return title ? plainText(title) : ''
}

export function plainText({ text }: Pick<ShapeNode, 'text'>): string {
  return wordsOf(text?.lines ?? [])
}

/** What each paragraph says. `lineBreak` stands for one within it. */
export function paragraphsOf({ text }: Pick<ShapeNode, 'text'>, lineBreak = ' '): string[] {
  return inParagraphs(text?.lines ?? []).map(lines => wordsOf(lines, lineBreak))
}

function wordsOf(lines: readonly TextLine[], lineBreak = ' '): string {
  return lines
    .map(({ runs, trailingSpace, softBreakAfter }, at) => {
      const written = runs.map(run => (run.isBullet ? '' : run.text)).join('')
      // A long word goes on in the next line, and so does a Chinese sentence.
      const isOpen = !trailingSpace && softBreakAfter === undefined && lines[at + 1]?.paraStart === false
      return isOpen ? written : written + (softBreakAfter === undefined ? ' ' : lineBreak)
    })
    .join('')
    .trim()
}

/** Elements that are the same as before, but go by another name. */
export function renamedNodes(old: Pick<RenderSlide, 'nodes'>, next: Pick<RenderSlide, 'nodes'>): [before: string, now: string][] {
  const [before, after] = [childrenOf(old.nodes), childrenOf(next.nodes)]
  const known = new Set(after.map(nameOf))
  const oldNames = new Set(before.map(nameOf))
  return before.flatMap((node, index) => {
    if (known.has(nameOf(node))) return []
    const same = after.find(({ sourceId }) => sourceId === node.sourceId) ?? (before.length === after.length ? after[index] : undefined)
    return same && !oldNames.has(nameOf(same)) ? [[nameOf(node), nameOf(same)]] : []
  })
}

function childrenOf(nodes: readonly RenderNode[]): RenderNode[] {
  return nodes.flatMap(node => (node.type === 'group' ? [node, ...childrenOf(node.children)] : [node]))
}
