// Where the shapes of older drawings (VML) lie. Outside of groups they have lengths with units; a group has coordinates of its own.

import { EMU_PER_PX } from '../../../office-graphics/geometry'
import { attrsOf, type XNode } from '../../../office-graphics/xml'
import { lengthEmu, vmlLengthEmu, vmlStyleOf, type VmlScale, type VmlStyle } from '../pictures/vml-style'

/** The inside of a group. */
export interface VmlFrame {
  scale: VmlScale
  /** Where its coordinates are 0, from the corner of the drawing. */
  zeroEmu: Point
}

export type Point = readonly [x: number, y: number]

export interface VmlExtent {
  /** From the corner of the drawing, which itself stands where its anchor says. */
  cornerEmu: Point
  widthEmu: number
  heightEmu: number
}

const COORDINATES = 1000

/** Without a size the group changes nothing. */
export function frameOf(group: XNode, outer: VmlFrame | undefined): VmlFrame | undefined {
  const { coordsize, coordorigin, style } = attrsOf(group)
  const { cornerEmu, widthEmu, heightEmu } = extentOf(vmlStyleOf(style), outer)
  if (widthEmu <= 0 || heightEmu <= 0) return outer
  const [columns, rows] = pairOf(coordsize, COORDINATES)
  const [left, top] = pairOf(coordorigin, 0)
  const [x, y] = [widthEmu / columns, heightEmu / rows]
  return { scale: { sx: x / EMU_PER_PX, sy: y / EMU_PER_PX }, zeroEmu: [cornerEmu[0] - left * x, cornerEmu[1] - top * y] }
}

export function extentOf(style: VmlStyle, frame: VmlFrame | undefined): VmlExtent {
  const sizeOf = (key: 'width' | 'height', pxPerUnit: number | undefined): number => {
    const units = Number(style.get(key) ?? '')
    return pxPerUnit === undefined || Number.isNaN(units) ? (vmlLengthEmu(style, key) ?? 0) : units * pxPerUnit * EMU_PER_PX
  }
  return {
    cornerEmu: frame ? pointEmu([style.get('left'), style.get('top')], frame) : [0, 0],
    widthEmu: sizeOf('width', frame?.scale.sx),
    heightEmu: sizeOf('height', frame?.scale.sy),
  }
}

/** Two lengths, or two coordinates of the group. */
export function pointEmu([left = '', top = '']: readonly (string | undefined)[], frame: VmlFrame | undefined): Point {
  if (!frame) return [lengthEmu(left) ?? 0, lengthEmu(top) ?? 0]
  const { scale, zeroEmu } = frame
  const along = (units: string, zero: number, pxPerUnit: number): number =>
    Math.round(zero + (Number.parseFloat(units) || 0) * pxPerUnit * EMU_PER_PX)
  return [along(left, zeroEmu[0], scale.sx), along(top, zeroEmu[1], scale.sy)]
}

function pairOf(text = '', otherwise: number): Point {
  const [x, y] = text.split(/[,\s]+/).map(number => Number.parseInt(number, 10))
  return [x || otherwise, y || otherwise]
}
