// Documents that are embedded in a worksheet, seen as the pictures that stand for them. These lie in the sheet's old drawing, beside the
// boxes of its notes.

import { EMU_PER_PX } from '../../../main/office-graphics/geometry'
import { LAST_COLUMN, LAST_ROW, type DrawingAnchor, type VisualObject } from '../../../main/xlsx/contract'
import { allText, child, descendants, indexOf, numberOf, type Element, type Relationship, type WorkbookPackage } from '../package'
import { boundedEmu, mediaTypeOf } from './read-drawing'

/** Nobody moves them here, so they have no place in a drawing. */
export async function readEmbeddedObjects(
  frame: Element | undefined,
  relationships: readonly Relationship[],
  { pack, sheetId }: { pack: WorkbookPackage; sheetId: string },
): Promise<VisualObject[]> {
  // These ids are the only link between an embedded object and its box. A set is enough, since an
  // object that is listed twice still has one picture.
  const shapeIds = new Set(descendants(child(frame, 'oleObjects'), 'oleObject').map(({ attributes }) => attributes['shapeId']))
  // Attributes with a prefix are looked up by a colon and their name, so r:id is found as ":id".
  const drawing = relationships.find(({ id }) => id === child(frame, 'legacyDrawing')?.attributes[':id'])
  // Leaves before any part is read, so a sheet that has only notes costs nothing here.
  if (shapeIds.size === 0 || !drawing || drawing.external) return []
  const pictures = new Map((await pack.relationships(drawing.target)).map(picture => [picture.id, picture]))
  return descendants(await pack.optionalElement(drawing.target), 'shape').flatMap((shape): VisualObject[] => {
    const name = shape.attributes[':spid'] ?? shape.attributes['id'] ?? ''
    const anchor = readAnchor(allText(child(shape, 'ClientData', 'Anchor')))
    const picture = pictures.get(child(shape, 'imagedata')?.attributes[':relid'] ?? '')
    const mediaPath = picture && !picture.external ? pack.nameOf(picture.target) : undefined
    // The box's name ends in the id of its object: "_x0000_s1025" belongs to 1025. Boxes of notes
    // fail this test, and pictures from outside have no path and are left out as well.
    if (!shapeIds.has(/\d+$/.exec(name)?.[0]) || !anchor || mediaPath === undefined) return []
    return [{ id: `${drawing.target}#${name}`, sheetId, anchor, kind: 'image', mediaPath, mediaType: mediaTypeOf(mediaPath) }]
  })
}

/** Column, pixels, row and pixels of two corners. */
function readAnchor(text: string): DrawingAnchor | undefined {
  // The even places hold cells and the odd ones pixels: in "0, 2, 4, 0, 5, 1, 10, 0" the box runs
  // from column 0 and row 4 to column 5 and row 10.
  const numbers = text.split(',').map(numberOf)
  const place = (at: number, last: number): number | undefined => indexOf(String(numbers[at]), last)
  const [fromColumn, fromRow, toColumn, toRow] = [place(0, LAST_COLUMN), place(2, LAST_ROW), place(4, LAST_COLUMN), place(6, LAST_ROW)]
  // Without all four cells there is no place to show the object, so it is given up, whereas a
  // missing distance just counts as 0.
  if (fromColumn === undefined || fromRow === undefined || toColumn === undefined || toRow === undefined) return undefined
  // Pixels become whole EMU, 2 of them 19050. The bound comes last, so that even a distance such
  // as 1e300 gives a usable number.
  const offset = (at: number): number => boundedEmu(Math.trunc((numbers[at] ?? 0) * EMU_PER_PX))
  return {
    fromColumn,
    fromColumnOffset: offset(1),
    fromRow,
    fromRowOffset: offset(3),
    toColumn,
    toColumnOffset: offset(5),
    toRow,
    toRowOffset: offset(7),
    explicitTo: true,
  }
}
