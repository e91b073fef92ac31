// Charts alone in a file of each kind, a page for each, in whose upper left corner they begin.

import { CHART_NS } from '../../main/office-graphics/package'
import { CHART_CONTENT_TYPE } from '../../main/charts/parts'
import { withoutCells } from '../../main/charts/edit'
import { docxBytes } from '../../test/fakes/docx'
import { pptxBytes } from '../../test/fakes/pptx'
import { buildXlsx, relationshipsXml } from '../../test/fakes/xlsx'
import { changedWorkbook } from '../readers/xlsx'

export interface Charts {
  parts: readonly string[]
  theme: string | undefined
}

type ChartFile = (charts: Charts) => Promise<Uint8Array>

/** Of a page, in EMU. */
export const PAGE = { cx: 12_192_000, cy: 6_858_000 }
const EMU_PER_TWIP = 635
/** Of the page: the line that a chart stands in is a little higher. */
export const IN_TEXT = 0.94
/** What a chart takes of a sheet: 1280 by 720 pixels. */
const [COLUMNS, ROWS] = [20, 36]
const MARGINS = ['left', 'right', 'top', 'bottom', 'header', 'footer'].map(side => `${side}="0"`).join(' ')

export const deckOf: ChartFile = ({ parts, theme }) => {
  const place = `<p:xfrm><a:off x="0" y="0"/><a:ext cx="${PAGE.cx}" cy="${PAGE.cy}"/></p:xfrm>`
  const names = '<p:nvGraphicFramePr><p:cNvPr id="2" name="Chart"/><p:cNvGraphicFramePr/><p:nvPr/></p:nvGraphicFramePr>'
  const paths = parts.map((_, at) => `ppt/charts/chart${at + 1}.xml`)
  return pptxBytes({
    slides: parts.map((_, at) => ({
      shapes: `<p:graphicFrame>${names}${place}${graphic('rId9')}</p:graphicFrame>`,
      rels: [{ id: 'rId9', kind: 'chart', target: `../charts/chart${at + 1}.xml` }],
    })),
    ...(theme && { theme }),
    parts: Object.fromEntries(parts.map((xml, at) => [paths[at]!, xml])),
    types: Object.fromEntries(paths.map(path => [path, CHART_CONTENT_TYPE])),
  })
}

export const documentOf: ChartFile = ({ parts, theme }) => {
  const extent = `<wp:extent cx="${Math.round(PAGE.cx * IN_TEXT)}" cy="${Math.round(PAGE.cy * IN_TEXT)}"/>`
  const paragraphs = parts.map(
    (_, at) =>
      `<w:p><w:pPr><w:pageBreakBefore/><w:spacing w:before="0" w:after="0"/></w:pPr><w:r><w:drawing><wp:inline>${extent}<wp:docPr id="${at + 1}" name="Chart"/>${graphic(`chart${at}`)}</wp:inline></w:drawing></w:r></w:p>`,
  )
  const [w, h] = [PAGE.cx / EMU_PER_TWIP, PAGE.cy / EMU_PER_TWIP]
  const section = `<w:sectPr><w:pgSz w:w="${w}" w:h="${h}" w:orient="landscape"/><w:pgMar w:top="0" w:right="0" w:bottom="0" w:left="0" w:header="0" w:footer="0" w:gutter="0"/></w:sectPr>`
  return docxBytes(paragraphs.join('') + section, {
    'word/_rels/document.xml.rels': relationshipsXml(
      ['theme', 'theme', 'theme/theme1.xml'],
      ...parts.map((_, at) => [`chart${at}`, 'chart', `charts/chart${at + 1}.xml`] as const),
    ),
    ...(theme && { 'word/theme/theme1.xml': theme }),
    ...Object.fromEntries(parts.map((xml, at) => [`word/charts/chart${at + 1}.xml`, xml])),
  })
}

export const workbookOf: ChartFile = async ({ parts, theme }) => {
  const breaks = parts.slice(1).map((_, at) => `<brk id="${(at + 1) * ROWS}" max="16383" man="1"/>`)
  const sheet =
    `<sheetPr><pageSetUpPr fitToPage="1"/></sheetPr><sheetData/><pageMargins ${MARGINS}/>` +
    '<pageSetup orientation="landscape" fitToWidth="1" fitToHeight="0"/>' +
    `<rowBreaks count="${breaks.length}" manualBreakCount="${breaks.length}">${breaks.join('')}</rowBreaks>`
  const empty = await buildXlsx({
    sheets: { Charts: sheet },
    ...(theme && { parts: { 'xl/theme/theme1.xml': theme }, related: [['theme', 'theme', 'theme/theme1.xml']] }),
  })
  const offsets = { fromRowOffset: 0, fromColumnOffset: 0, toRowOffset: 0, toColumnOffset: 0 }
  const visualAdditions = parts.map((xml, at) => ({
    sheetName: 'Charts',
    anchor: { fromRow: at * ROWS, fromColumn: 0, toRow: (at + 1) * ROWS, toColumn: COLUMNS, ...offsets },
    // Its cells are not here.
    chartXml: withoutCells(xml),
  }))
  return changedWorkbook(empty, { edits: [], visualAdditions })
}

function graphic(id: string): string {
  return `<a:graphic><a:graphicData uri="${CHART_NS}"><c:chart xmlns:c="${CHART_NS}" r:id="${id}"/></a:graphicData></a:graphic>`
}
