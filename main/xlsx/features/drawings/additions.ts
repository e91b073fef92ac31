// New charts, pictures and shapes.

import { fromBase64 } from '../../../office-graphics/base64'
import { addChartParts } from '../../../charts/workbook'
import { appendChildren, element, rawAttr, readRoot } from '../../../office-graphics/markup'
import { A_NS, RELATIONSHIPS_TYPE, XDR_NS, type PackageEditor } from '../../../office-graphics/package'
import { localName } from '../../../office-graphics/xml'
import type { DrawingAnchor, NewImage, WorkbookVisualAdd } from '../../contract'
import { buildChartXml } from '../../../charts/write'
import { markerXml, nextShapeId } from './anchors'
import { DrawingError } from './errors'
import { chartFrameXml, pictureXml, shapeXml } from './objects'
import { ensureSheetDrawing } from './sheet-drawing'

/**
 * The sheet is named by the path of its worksheet part instead of an id, so the caller has to
 * resolve `sheetId` first.
 */
type VisualAddition = Omit<WorkbookVisualAdd, 'sheetId'> & { worksheetPath: string }

/** A wider column does not stretch a logo. */
const KEEPING_SIZE = { editAs: 'oneCell' }
const EXTENSIONS = { 'image/png': 'png', 'image/jpeg': 'jpeg', 'image/gif': 'gif' }

/**
 * Additions run strictly one after the other. A second one for the same sheet has to find the
 * drawing that the first one made, and its shape id is counted from the text that the first one
 * left behind.
 */
export async function applyVisualAdditions(editor: PackageEditor, additions: readonly VisualAddition[]): Promise<void> {
  for (const { worksheetPath, anchor, chart, chartXml, shape, image } of additions) {
    const drawing = await ensureSheetDrawing(editor, worksheetPath)
    // Ready chart XML wins over a chart description, which is built only when there is none.
    const newChart = chartXml ?? (chart && buildChartXml(chart))
    if (newChart) {
      // The relationship comes first because the frame's XML names its id. The shape id is known
      // only once the drawing is read, hence the callback.
      const relationship = await addChart(editor, drawing, newChart)
      await appendAnchor(editor, drawing, anchor, id => chartFrameXml(id, relationship))
    } else if (shape) {
      await appendAnchor(editor, drawing, anchor, id => shapeXml(id, shape))
    } else if (image) {
      const relationship = await addImage(editor, drawing, image)
      await appendAnchor(editor, drawing, anchor, id => pictureXml(id, relationship), KEEPING_SIZE)
    } else throw new DrawingError('A visual addition carries exactly one of chart, shape, or image.')
  }
}

async function addChart(editor: PackageEditor, drawing: string, chartXml: string): Promise<string> {
  // Filled by `put` while the parts are added, so it is complete only after `addChartParts`
  // returns.
  const types: Record<string, string> = {}
  const path = addChartParts(chartXml, {
    folder: 'xl',
    freePath: (before, after) => editor.allocatePartPath(before, after),
    put: (part, content, type) => {
      editor.add(part, content)
      if (type) types[part] = type
    },
  })
  await editor.addContentTypes(types, RELATIONSHIPS_TYPE)
  return editor.relate(drawing, 'chart', path)
}

async function addImage(editor: PackageEditor, drawing: string, { mediaType, base64 }: NewImage): Promise<string> {
  const extension = EXTENSIONS[mediaType]
  const path = editor.allocatePartPath('xl/media/image', `.${extension}`)
  editor.add(path, fromBase64(base64))
  // Pictures get their content type by file extension, not by path as charts do.
  await editor.addContentTypes({}, { [extension]: mediaType })
  return editor.relate(drawing, 'image', path)
}

async function appendAnchor(
  editor: PackageEditor,
  drawing: string,
  anchor: DrawingAnchor,
  objectXml: (id: number) => string,
  attributes: Record<string, string> = {},
): Promise<void> {
  await editor.change(drawing, xml => {
    const root = readRoot(xml)
    if (!root || localName(root.name) !== 'wsDr') throw new DrawingError(`${drawing} is not a spreadsheet drawing part.`)
    const tag = xml.slice(root.from, root.contentFrom)
    // Prefixes that the root does not declare are declared on the new anchor. A root `<wsDr
    // xmlns="…">` leads to both declarations, one that binds `xdr` and `a` to none.
    const namespaces = Object.entries({ 'xmlns:xdr': XDR_NS, 'xmlns:a': A_NS }).filter(([name]) => rawAttr(tag, name) === undefined)
    // The schema fixes this order of children. The id is one above the largest in the current
    // text: after 2 and 3 comes 4.
    const content = [markerXml('xdr:', 'from', anchor), markerXml('xdr:', 'to', anchor), objectXml(nextShapeId(xml)), '<xdr:clientData/>']
    return appendChildren(xml, element('xdr:twoCellAnchor', { ...attributes, ...Object.fromEntries(namespaces) }, content.join('')))
  })
}
