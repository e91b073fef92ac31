// The elements of one cell format, built from those of the format before and a change.

import type { StyleEditBorder, WorkbookStyleEdit } from '../../contract'
import { attributeText, childTexts, flagAttr, rawAttr, rawAttrs, startTagOf } from '../../../office-graphics/markup'

/**
 * Maps the element of each edge to the field of a change that sets it. `hasBorderDelta` and
 * `buildBorder` both read it, so an edge added here is both noticed and written.
 */
const EDGES = { left: 'borderLeft', right: 'borderRight', top: 'borderTop', bottom: 'borderBottom' } as const
/** In the schema's order. `start` and `end` are left and right in the strict form of the format. */
const BORDER_CHILDREN = ['start', 'end', 'left', 'right', 'top', 'bottom', 'diagonal', 'vertical', 'horizontal']
const STRICT_EDGES: Record<string, 'left' | 'right'> = { start: 'left', end: 'right' }
/** Settings of an alignment that no change sets. */
const ALIGNMENT_CARRIED = ['relativeIndent', 'justifyLastLine', 'shrinkToFit', 'readingOrder']

/**
 * Undefined means "not named". Null and false are changes too: a `fontColor` of null counts,
 * because it takes the colour away.
 */
export function hasFontDelta(delta: WorkbookStyleEdit): boolean {
  const { bold, italic, underline, underlineStyle, strikethrough, fontFamily, fontSize, fontColor } = delta
  return [bold, italic, underline, underlineStyle, strikethrough, fontFamily, fontSize, fontColor].some(field => field !== undefined)
}

export function hasBorderDelta(delta: WorkbookStyleEdit): boolean {
  return Object.values(EDGES).some(edge => delta[edge] !== undefined)
}

/** The new children come first; the schema allows any order. */
export function buildFont(base: string, delta: WorkbookStyleEdit): string {
  // A style alone implies an underline, while an explicit `underline: false` wins over any style.
  const hasUnderline = delta.underline ?? (delta.underlineStyle === undefined ? undefined : true)
  const { fontColor } = delta
  // The second item decides whether an entry takes part, the third is what replaces the old child.
  // An empty third item removes the child. The fallbacks 0 and '' only keep the unused texts
  // buildable; the filter below drops those entries.
  const changes: [name: string, change: unknown, element: string][] = [
    ['b', delta.bold, delta.bold ? '<b/>' : ''],
    ['i', delta.italic, delta.italic ? '<i/>' : ''],
    ['u', hasUnderline, hasUnderline ? (delta.underlineStyle === 'double' ? '<u val="double"/>' : '<u/>') : ''],
    ['strike', delta.strikethrough, delta.strikethrough ? '<strike/>' : ''],
    ['sz', delta.fontSize, `<sz${attributeText('val', delta.fontSize ?? 0)}/>`],
    ['color', fontColor, fontColor ? `<color${attributeText('rgb', toArgb(fontColor))}/>` : ''],
    ['name', delta.fontFamily, `<name${attributeText('val', delta.fontFamily ?? '')}/>`],
    // A theme's font would win over the name.
    ['scheme', delta.fontFamily, ''],
  ]
  const changed = changes.filter(([, change]) => change !== undefined)
  const names = new Set(changed.map(([name]) => name))
  // Children that the change does not name keep their text. With a new family and a `fontColor` of
  // null, the old name, scheme and colour go, while the size stays.
  const kept = childTexts(base).filter(child => !names.has(child.name))
  return elementOf('font', '', changed.map(([, , element]) => element).join('') + kept.map(child => child.text).join(''))
}

/**
 * Replaces the whole fill: nothing of the former pattern is carried over.
 */
export function buildSolidFill(color: string): string {
  return `<fill><patternFill patternType="solid"><fgColor rgb="${toArgb(color)}"/><bgColor indexed="64"/></patternFill></fill>`
}

export function buildBorder(base: string, delta: WorkbookStyleEdit): string {
  const old = new Map(childTexts(base).map(child => [child.name, child.text]))
  const children = BORDER_CHILDREN.map(name => {
    // Null is a value here: it reaches `buildEdge` and becomes an empty element, which is an edge
    // without a line. Undefined falls through to the old child.
    const edge = name in EDGES ? delta[EDGES[name as keyof typeof EDGES]] : undefined
    if (edge !== undefined) return buildEdge(name, edge)
    const replacedBy = STRICT_EDGES[name]
    // When `left` changes, an old `start` must go, or the same edge would be stated twice. An
    // unchanged edge keeps whichever of the two names it had.
    return replacedBy && delta[EDGES[replacedBy]] !== undefined ? '' : (old.get(name) ?? '')
  })
  // The tag's own attributes, such as `diagonalUp="1"`, have to survive, or a kept diagonal would
  // lose its direction.
  const attributes = Array.from(rawAttrs(startTagOf(base)), ([name, value]) => ` ${name}="${value}"`).join('')
  return elementOf('border', attributes, children.join(''))
}

/** An empty text when the format says nothing about alignment. */
export function buildAlignment(baseFormat: string, delta: WorkbookStyleEdit): string {
  const base = childTexts(baseFormat).find(child => child.name === 'alignment')?.text ?? ''
  const old = (name: string): string | undefined => rawAttr(base, name)
  // False from the change overrides a wrap in the base, since `??` skips only null and undefined.
  // A stored "true" is written back as 1.
  const wraps = delta.wrapText ?? flagAttr(base, 'wrapText')
  // Zero for rotation or indent means none, so `|| undefined` leaves the attribute out instead of
  // writing "0". An undefined field takes the old value.
  const modelled: [string, string | number | undefined][] = [
    ['horizontal', delta.horizontalAlignment ?? old('horizontal')],
    ['vertical', delta.verticalAlignment ?? old('vertical')],
    ['wrapText', wraps ? 1 : undefined],
    ['textRotation', delta.textRotation === undefined ? old('textRotation') : delta.textRotation || undefined],
    ['indent', delta.indent === undefined ? old('indent') : delta.indent || undefined],
  ]
  const set = modelled.filter(([, value]) => value !== undefined && value !== '')
  // Carried settings alone do not bring an alignment back: something must be set, or the base must
  // say that its alignment applies.
  const applies = set.length > 0 || flagAttr(startTagOf(baseFormat), 'applyAlignment')
  const carried = applies ? ALIGNMENT_CARRIED.map(name => [name, old(name)] as const).filter(([, value]) => value !== undefined) : []
  const attributes = [...set, ...carried].map(([name, value]) => attributeText(name, value!)).join('')
  return attributes && `<alignment${attributes}/>`
}

/** Cells are locked and their formulas shown unless a format says otherwise. */
export function buildProtection(baseFormat: string, delta: WorkbookStyleEdit): string {
  const base = childTexts(baseFormat).find(child => child.name === 'protection')?.text ?? ''
  // The third argument is the default for an absent attribute: locked. Only departures from the
  // defaults are written, so a locked cell with visible formulas yields an empty text and no
  // element.
  const isLocked = delta.protectionLocked ?? flagAttr(base, 'locked', true)
  const isHidden = delta.protectionHidden ?? flagAttr(base, 'hidden')
  const attributes = (isLocked ? '' : ' locked="0"') + (isHidden ? ' hidden="1"' : '')
  return attributes && `<protection${attributes}/>`
}

/** "#1f4e79" becomes "FF1F4E79". */
export function toArgb(color: string): string {
  // The alpha is fixed to opaque, so the input must be six digits, with or without "#".
  return `FF${color.replace('#', '').toUpperCase()}`
}

function buildEdge(name: string, edge: StyleEditBorder): string {
  if (!edge) return `<${name}/>`
  const color = edge.color === undefined ? '' : `<color${attributeText('rgb', toArgb(edge.color))}/>`
  return elementOf(name, attributeText('style', edge.style), color)
}

function elementOf(name: string, attributes: string, content: string): string {
  return content === '' ? `<${name}${attributes}/>` : `<${name}${attributes}>${content}</${name}>`
}
