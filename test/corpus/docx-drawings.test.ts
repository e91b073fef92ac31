import { expect, test } from 'vitest'
import { readChartData } from '../../main/charts/edit'
import { parseDocx } from '../../main/docx'
import type { DocBlock, DrawingDisplay, ParsedDocx } from '../../main/docx/model'
import { corpusFiles, readCorpusFile } from './files'

/** What is shown of a document's drawings and tables, by the fields that hold it. */
function shownIn({ blocks, headerImages, extras }: ParsedDocx): Record<string, unknown> {
  const runs = blocks.flatMap(block => ('runs' in block ? block.runs : []))
  const alone = blocks.filter((block): block is Extract<DocBlock, { type: 'passthrough' }> => block.type === 'passthrough')
  const drawings: DrawingDisplay[] = [...alone, ...runs.flatMap(run => run.drawing ?? [])]
  const boxes = drawings.flatMap(block => block.textboxes ?? [])
  const cells = blocks.flatMap(block => (block.type === 'table' ? block.table!.rows.flat() : [])).filter(cell => !cell.gridGap)
  return {
    images: blocks.filter(block => block.type === 'image').length,
    runImages: runs.filter(run => run.image).length,
    boxes: boxes.length,
    boxImages: boxes.filter(box => box.fillImageDataUrl).length,
    charts: drawings.flatMap(
      ({ chartDisplay: chart }) => readChartData(extras.chartParts.get(chart?.partPath ?? '') ?? '')?.series.length ?? [],
    ),
    diagramShapes: drawings.flatMap(block => block.diagramDisplay?.shapes.length ?? []),
    cells: cells.length,
    nestedTables: cells.flatMap(cell => cell.nestedTables ?? []).length,
    headerImages: headerImages?.length ?? 0,
  }
}

const NOTHING = {
  images: 0,
  runImages: 0,
  boxes: 0,
  boxImages: 0,
  charts: [],
  diagramShapes: [],
  cells: 0,
  nestedTables: 0,
  headerImages: 0,
}

const SHOWN: Record<string, object> = {
  'chart.docx': { charts: [3] },
  'cjk-chinese-report.docx': { images: 1, headerImages: 1 },
  'everything-in-one.docx': { runImages: 1, boxes: 9, charts: [3], cells: 26, nestedTables: 1 },
  'pictures-inline-and-floating.docx': { images: 1, runImages: 1 },
  'pictures-many-formats.docx': { runImages: 2 },
  'smartart.docx': { diagramShapes: [5] },
  'table-merged-cells.docx': { cells: 168 },
  'table-nested.docx': { cells: 2, nestedTables: 1 },
  'text-box-vml.docx': { boxes: 1 },
  'text-boxes-many.docx': { boxes: 27 },
}

test.each(corpusFiles('docx', /\.docx$/).filter(name => name in SHOWN))('the drawings and tables of %s arrive', async name => {
  expect(shownIn(await parseDocx(readCorpusFile('docx', name)))).toEqual({ ...NOTHING, ...SHOWN[name] })
})
