// The parts of a workbook that begins with these sheets.

import {
  CONTENT_TYPES_PATH,
  R_NS,
  SHEET_NS,
  XML_DECLARATION,
  contentTypesXml,
  relationshipsXml,
  relsPathFor,
} from '../../office-graphics/package'
import { escapeXmlAttr } from '../../office-graphics/xml'
import { STYLES_CONTENT_TYPE, WORKBOOK_CONTENT_TYPE, WORKBOOK_PATH, WORKSHEET_CONTENT_TYPE } from './workbook-parts'

const DECLARATION = `${XML_DECLARATION}\n`
const STYLES_PATH = 'xl/styles.xml'

interface NewSheet {
  name: string
  /** What the `worksheet` element holds. */
  content: string
}

/** By path, in the order of the package. The stylesheet is a whole part; without one all cells look alike. */
export function newWorkbookParts(sheets: readonly NewSheet[], stylesheet?: string): Map<string, string> {
  const paths = sheets.map((_, index) => `worksheets/sheet${index + 1}.xml`)
  const types = {
    ...Object.fromEntries(paths.map(path => [`xl/${path}`, WORKSHEET_CONTENT_TYPE])),
    ...(stylesheet && { [STYLES_PATH]: STYLES_CONTENT_TYPE }),
  }
  const entries = sheets.map(({ name }, index) => `<sheet name="${escapeXmlAttr(name)}" sheetId="${index + 1}" r:id="rId${index + 1}"/>`)
  const relationships = [
    ...paths.map(target => ({ kind: 'worksheet', target })),
    ...(stylesheet ? [{ kind: 'styles', target: 'styles.xml' }] : []),
  ]
  return new Map([
    [CONTENT_TYPES_PATH, DECLARATION + contentTypesXml({ [WORKBOOK_PATH]: WORKBOOK_CONTENT_TYPE, ...types })],
    ['_rels/.rels', DECLARATION + relationshipsXml([{ kind: 'officeDocument', target: WORKBOOK_PATH }])],
    [WORKBOOK_PATH, `${DECLARATION}<workbook xmlns="${SHEET_NS}" xmlns:r="${R_NS}"><sheets>${entries.join('')}</sheets></workbook>`],
    [relsPathFor(WORKBOOK_PATH), DECLARATION + relationshipsXml(relationships)],
    ...(stylesheet ? [[STYLES_PATH, stylesheet] as const] : []),
    ...sheets.map(
      ({ content }, index) => [`xl/${paths[index]}`, `${DECLARATION}<worksheet xmlns="${SHEET_NS}">${content}</worksheet>`] as const,
    ),
  ])
}
