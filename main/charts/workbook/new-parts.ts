// A chart that comes from elsewhere, as parts of the file that it is for now: what is drawn onto it, and the workbook by which other
// programs edit its data.

import { fromBase64 } from '../../office-graphics/base64'
import { element } from '../../office-graphics/markup'
import {
  R_NS,
  XML_DECLARATION,
  newRelationshipsPart,
  relativeTarget,
  relsPathFor,
  type NewRelationship,
  type PartContent,
} from '../../office-graphics/package'
import {
  CHART_CONTENT_TYPE,
  CHART_WORKBOOK_REL_TYPE,
  PICTURE_TYPES,
  USER_SHAPES_REL_TYPE,
  takeUserShapes,
  withPictures,
  withUserShapes,
} from '../parts'
import { withWorkbook, workbookOfChart } from './new-workbook'

export interface PartsOfFile {
  /** Where the file has such things. */
  folder: 'word' | 'xl' | 'ppt'
  /** With a number between the two that no part has yet. */
  freePath: (before: string, after: string) => string
  /** Lists of relationships come without a type. */
  put: (path: string, content: PartContent, contentType?: string) => void
}

const WORKBOOK_TYPE = 'application/vnd.openxmlformats-officedocument.spreadsheetml.sheet'
const SHAPES_TYPE = 'application/vnd.openxmlformats-officedocument.drawingml.chartshapes+xml'
const PICTURE = /^data:(image\/\w+);base64,/

/** Answers the path of the chart's part. In a workbook the chart has the cells around it. */
export function addChartParts(xml: string, file: PartsOfFile): string {
  const { chartXml, shapesXml } = takeUserShapes(xml)
  const path = file.freePath(`${file.folder}/charts/chart`, '.xml')
  const related = new Related(path)
  const shapesId = shapesXml && related.add(USER_SHAPES_REL_TYPE, addShapes(shapesXml, file))
  const workbook = file.folder === 'xl' ? undefined : workbookOfChart(chartXml)
  const workbookPath = workbook && file.freePath(`${file.folder}/embeddings/workbook`, '.xlsx')
  if (workbookPath) file.put(workbookPath, workbook!, WORKBOOK_TYPE)
  const workbookId = workbookPath && related.add(CHART_WORKBOOK_REL_TYPE, workbookPath)
  const reference = shapesId && element('c:userShapes', { 'xmlns:r': R_NS, 'r:id': shapesId })
  file.put(path, withUserShapes(withWorkbook(chartXml, workbookId), reference), CHART_CONTENT_TYPE)
  related.putInto(file)
  return path
}

function addShapes(shapesXml: string, file: PartsOfFile): string {
  const path = file.freePath(`${file.folder}/drawings/drawing`, '.xml')
  const related = new Related(path)
  const known = new Map<string, string>()
  const xml = withPictures(shapesXml, url => {
    const type = PICTURE.exec(url)?.[1]
    const extension = Object.keys(PICTURE_TYPES).find(one => PICTURE_TYPES[one] === type)
    if (known.has(url) || !extension) return known.get(url)
    const picture = file.freePath(`${file.folder}/media/image`, `.${extension}`)
    file.put(picture, fromBase64(url.slice(url.indexOf(',') + 1)), type)
    known.set(url, related.add('image', picture))
    return known.get(url)
  })
  file.put(path, `${XML_DECLARATION}\n${xml}`, SHAPES_TYPE)
  related.putInto(file)
  return path
}

/** What a new part refers to. */
class Related {
  readonly #owner: string
  readonly #all: NewRelationship[] = []

  constructor(owner: string) {
    this.#owner = owner
  }

  add(kind: string, path: string): string {
    const id = `rId${this.#all.length + 1}`
    this.#all.push({ id, kind, target: relativeTarget(this.#owner, path) })
    return id
  }

  putInto({ put }: PartsOfFile): void {
    if (this.#all.length > 0) put(relsPathFor(this.#owner), newRelationshipsPart(this.#all))
  }
}
