// The pictures of a sheet, over the cells that they covered.

import { EMU_PER_PT, EMU_PER_PX } from '../../../main/office-graphics/geometry'
import { A_NS, R_NS, XDR_NS, XML_DECLARATION } from '../../../main/office-graphics/package'
import { USUAL_WIDTH_UNIT, charactersToPx, usualColumnPx } from '../../../main/xlsx/package'
import type { OldSheet } from './old-formats'
import type { OldPicturePlace } from './old-pictures'

/**
 * Height in points of a row when neither it nor its sheet states one.
 */
const DEFAULT_ROW_POINTS = 12.75

/** Relationships are numbered like the workbook's pictures, from rId1. */
export function writeDrawing(places: readonly OldPicturePlace[], sheet: OldSheet): string {
  // Width of the columns that no record covers. It is the same for the whole sheet, so it is
  // worked out once.
  const usualPx = usualColumnPx({ baseColumnWidth: sheet.defaultColumnWidth }, USUAL_WIDTH_UNIT)
  const corner = (name: 'from' | 'to', { column, columnPart, row, rowPart }: OldPicturePlace['from']): string => {
    // Ranges include both ends, and the first that holds the column wins. Only a missing width
    // falls back to the usual one, so a width of 0 stays 0.
    const width = sheet.columns.find(({ first, last }) => column >= first && column <= last)?.width
    const columnEmu = (width === undefined ? usualPx : charactersToPx(width, USUAL_WIDTH_UNIT)) * EMU_PER_PX
    // Unlike a width, a height of 0 counts as not stated and passes on to the next choice.
    const rowEmu = (sheet.rows.get(row)?.height || sheet.defaultRowHeight || DEFAULT_ROW_POINTS) * EMU_PER_PT
    // The parts are fractions of the cell. Half of a row of 12.75 points is 6.375 points, or 80963
    // EMU once rounded, since offsets are whole numbers.
    const offsets = [Math.round(columnPart * columnEmu), Math.round(rowPart * rowEmu)]
    return `<xdr:${name}><xdr:col>${column}</xdr:col><xdr:colOff>${offsets[0]}</xdr:colOff><xdr:row>${row}</xdr:row><xdr:rowOff>${offsets[1]}</xdr:rowOff></xdr:${name}>`
  }
  const anchors = places.map(({ picture, from, to }, at) => {
    const name = `<xdr:nvPicPr><xdr:cNvPr id="${at + 2}" name="Picture ${at + 1}"/><xdr:cNvPicPr><a:picLocks noChangeAspect="1"/></xdr:cNvPicPr></xdr:nvPicPr>`
    // The place holds an index from 0, while relationships count from 1, so picture 0 is rId1.
    // Places that show the same picture share its relationship.
    const fill = `<xdr:blipFill><a:blip r:embed="rId${picture + 1}"/><a:stretch><a:fillRect/></a:stretch></xdr:blipFill>`
    const frame =
      '<xdr:spPr><a:xfrm><a:off x="0" y="0"/><a:ext cx="0" cy="0"/></a:xfrm><a:prstGeom prst="rect"><a:avLst/></a:prstGeom></xdr:spPr>'
    return `<xdr:twoCellAnchor editAs="oneCell">${corner('from', from)}${corner('to', to)}<xdr:pic>${name}${fill}${frame}</xdr:pic><xdr:clientData/></xdr:twoCellAnchor>`
  })
  const namespaces = `xmlns:xdr="${XDR_NS}" xmlns:a="${A_NS}" xmlns:r="${R_NS}"`
  return `${XML_DECLARATION}\n<xdr:wsDr ${namespaces}>${anchors.join('')}</xdr:wsDr>`
}
