// How wide a table wants to be, and where it stands: in the text, indented, or floating beside it.

import { attrsOf, type XNode } from '../../../office-graphics/xml'
import { present, type CellMargins, type TableModel } from '../../model'
import { valOf } from '../formats/property-values'
import { dxaWidthOf } from './column-grid'

/** Half of a usual text width, and all of it. */
const FLOAT_MIDDLE_TWIPS = 4680
const FLOAT_RIGHT_TWIPS = 9360
const ANCHORS = ['page', 'margin', 'text'] as const

interface PreferredWidth {
  isAutomatic: boolean
  /** Above 0 and at most 100. */
  percent?: number
}

/**
 * A missing element counts as `dxa` without a width and so as automatic. A type other than these,
 * such as `nil`, is neither automatic nor a percentage, which `fitOf` turns into a fixed fit.
 */
export function preferredWidthOf(width: XNode | undefined): PreferredWidth {
  const { 'w:type': type = 'dxa', 'w:w': written = '' } = attrsOf(width ?? {})
  if (type !== 'pct') return { isAutomatic: type === 'auto' || (type === 'dxa' && dxaWidthOf(width) === undefined) }
  // Fiftieths of a percent, unless written with the sign.
  const percent = written.trim().endsWith('%') ? Number(written.trim().slice(0, -1)) : Number(written) / 50
  // Without the sign 2500 gives 50, and "50%" gives 50 too. Text that is no number becomes NaN,
  // fails both comparisons and leaves no percentage.
  return { isAutomatic: false, percent: percent > 0 && percent <= 100 ? percent : undefined }
}

/**
 * A width in twips fixes the table just as a fixed layout does. Otherwise 100 percent fits the
 * window, while 50 percent or an automatic width fits the contents.
 */
export function fitOf(isFixed: boolean, { isAutomatic, percent }: PreferredWidth): Pick<TableModel, 'autoFit' | 'autoLayout'> {
  if (isFixed || !(isAutomatic || percent)) return { autoFit: 'fixed' }
  return { autoFit: percent === 100 ? 'window' : 'contents', autoLayout: true }
}

export function alignOf(properties: XNode): TableModel['align'] {
  const align = valOf(properties, 'w:jc')
  if (align === 'center') return 'center'
  return align === 'right' || align === 'end' ? 'right' : undefined
}

export function floatOf(position: XNode | undefined): Pick<TableModel, 'floatSide' | 'floatPos'> {
  const attributes = attrsOf(position ?? {})
  // Without attributes the table stays in the text, and the caller's spread adds no keys.
  if (Object.keys(attributes).length === 0) return {}
  const number = (name: string): number | undefined => {
    const value = Number(attributes[name] ?? '-')
    return Number.isFinite(value) ? value : undefined
  }
  // Positions may be negative, distances to the text may not; 0 is kept.
  const distance = (name: string): number | undefined => {
    const value = number(name)
    return value !== undefined && value >= 0 ? value : undefined
  }
  const [x, side] = [number('w:tblpX'), attributes['w:tblpXSpec']]
  // A named side decides before the position does. Without one, an x of 5000 stands right and one
  // of 4680 still left. Names such as `center` count as left.
  const isRight = side === undefined ? x !== undefined && x > FLOAT_MIDDLE_TWIPS : side === 'right' || side === 'outside'
  const distanceTwips = present<CellMargins>({
    top: distance('w:topFromText'),
    right: distance('w:rightFromText'),
    bottom: distance('w:bottomFromText'),
    left: distance('w:leftFromText'),
  })
  // A written x is kept whatever the side; only without it does the side choose between 9360 and
  // 0.
  return {
    floatSide: isRight ? 'right' : 'left',
    floatPos: present({
      xTwips: x ?? (isRight ? FLOAT_RIGHT_TWIPS : 0),
      yTwips: number('w:tblpY') ?? 0,
      horzAnchor: ANCHORS.find(anchor => anchor === attributes['w:horzAnchor']),
      vertAnchor: ANCHORS.find(anchor => anchor === attributes['w:vertAnchor']),
      distanceTwips: Object.keys(distanceTwips).length > 0 ? distanceTwips : undefined,
    }),
  }
}

/** Unlike widths, an indent may be negative. */
export function indentOf(indent: XNode | undefined): number | undefined {
  // An indent of 0 gives nothing, like a missing one, while -108 is kept.
  const { 'w:type': type = 'dxa', 'w:w': width } = attrsOf(indent ?? {})
  return type === 'dxa' && Number.isFinite(Number(width)) ? Number(width) || undefined : undefined
}
