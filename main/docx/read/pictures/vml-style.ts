// The style attribute of the older drawings (VML), with its lengths, and their colours.

import { presetColorHex } from '../../../office-graphics/colors'
import { EMU_PER_CM, EMU_PER_INCH, EMU_PER_PT, EMU_PER_PX } from '../../../office-graphics/geometry'
import { attrsOf, type XNode } from '../../../office-graphics/xml'
import { present, type AnchorMeta } from '../../model'

export type VmlStyle = ReadonlyMap<string, string>

/** Pixels for one unit of a group's own coordinates. */
export interface VmlScale {
  sx: number
  sy: number
}

const VML_UNIT_EMU: Partial<Record<string, number>> = {
  pt: EMU_PER_PT,
  in: EMU_PER_INCH,
  cm: EMU_PER_CM,
  mm: EMU_PER_CM / 10,
  px: EMU_PER_PX,
}
const LENGTH = /^([+-]?(?:\d+\.?\d*|\.\d+))(pt|in|cm|mm|px)?$/i

/** The declarations of a style text, whose entities must be decoded. */
export function vmlStyleOf(text: string | undefined): VmlStyle {
  const declarations = (text ?? '').split(';').map(declaration => {
    const colon = declaration.indexOf(':')
    return [declaration.slice(0, colon).trim().toLowerCase(), declaration.slice(colon + 1).trim()] as const
  })
  return new Map(declarations.filter(([name]) => name !== ''))
}

export function isAbsolute(style: VmlStyle): boolean {
  return style.get('position') === 'absolute'
}

/** What a shape switches off: `filled`, `stroked`. */
export function isOff(value: string | undefined): boolean {
  return value !== undefined && ['f', 'false', '0'].includes(value)
}

/** The anchor of a shape that floats. */
export function vmlAnchorOf(style: VmlStyle): AnchorMeta {
  const align = (axis: 'horizontal' | 'vertical'): string | undefined => {
    const value = style.get(`mso-position-${axis}`)
    return value === 'absolute' ? undefined : value
  }
  return present<AnchorMeta>({
    anchored: true,
    offsetXEmu: vmlLengthEmu(style, 'margin-left'),
    offsetYEmu: vmlLengthEmu(style, 'margin-top'),
    relH: style.get('mso-position-horizontal-relative') ?? 'text',
    relV: style.get('mso-position-vertical-relative') ?? 'text',
    alignH: align('horizontal'),
    alignV: align('vertical'),
    extentXEmu: vmlLengthEmu(style, 'width'),
    extentYEmu: vmlLengthEmu(style, 'height'),
  })
}

export function vmlLengthEmu(style: VmlStyle, property: string): number | undefined {
  return lengthEmu(style.get(property))
}

/** A number without a unit is no length, but for 0: inside a group it counts the group's own coordinates. */
export function lengthEmu(text: string | undefined): number | undefined {
  const length = LENGTH.exec(text ?? '')
  if (!length) return undefined
  const value = Number(length[1])
  if (!length[2]) return value === 0 ? 0 : undefined
  return Math.round(value * VML_UNIT_EMU[length[2].toLowerCase()]!)
}

/** A size in whole pixels; a number without a unit counts points. */
export function vmlStyleDimPx(style: VmlStyle, key: 'width' | 'height'): number | undefined {
  const bare = Number(style.get(key) ?? '')
  const emu = Number.isNaN(bare) ? vmlLengthEmu(style, key) : bare * EMU_PER_PT
  return emu !== undefined && emu > 0 ? Math.round(emu / EMU_PER_PX) : undefined
}

/** The same for a shape that may stand in a group. */
export function vmlShapeDimPx(style: VmlStyle, key: 'width' | 'height', scale: VmlScale | undefined): number | undefined {
  const bare = Number(style.get(key) ?? '')
  if (!scale || Number.isNaN(bare)) return vmlStyleDimPx(style, key)
  return bare > 0 ? Math.round(bare * (key === 'width' ? scale.sx : scale.sy)) : undefined
}

export function vmlGroupScale(group: XNode): VmlScale | undefined {
  const { style, coordsize = '' } = attrsOf(group)
  const declarations = vmlStyleOf(style)
  const width = vmlStyleDimPx(declarations, 'width')
  const height = vmlStyleDimPx(declarations, 'height')
  const [columns = 0, rows = 0] = coordsize.split(/[,\s]+/).map(text => Number.parseInt(text, 10))
  return width && height && columns > 0 && rows > 0 ? { sx: width / columns, sy: height / rows } : undefined
}

/** Six digits keep their case. What follows a colour, such as an index into a palette, is passed over. */
export function vmlColorHex(value: string | undefined): string | undefined {
  const color = value?.trim() ?? ''
  const digits = /^#?([0-9a-f]{6})/i.exec(color)?.[1]
  if (digits) return digits
  const short = /^#([0-9a-f]{3})(?![0-9a-f])/i.exec(color)?.[1]
  if (short) return short.replace(/./g, '$&$&')
  return presetColorHex(color.split(/[\s[]/)[0]!.toLowerCase())
}
