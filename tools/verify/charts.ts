// Every chart of the corpus, as we draw it and as an office program of others does: their pictures side by side, and by name what only
// one of them shows, texts and colours. Then the same charts in a document, a workbook and a presentation, as the program itself exports
// them, beside the slides: what is the same chart has to look so everywhere. Each file also takes a change of each of its charts, which
// has to leave the rest as it was.

import { spawnSync } from 'node:child_process'
import { createCanvas, loadImage } from '@napi-rs/canvas'
import { numberSeparators, setUiLang } from '../../common'
import type { DrawnChart } from '../../main/charts/draw/channels'
import type { ChartModel } from '../../main/charts/model'
import { parseChartXml } from '../../main/charts/read'
import { ZipArchive } from '../../main/files/zip'
import type { TextMetrics } from '../../main/fonts/text-metrics'
import { hexRgb } from '../../main/office-graphics/colors'
import { withoutElements } from '../../main/office-graphics/markup'
import { openPptx } from '../../main/pptx'
import { parseTheme } from '../../main/pptx/reader'
import { inBrowserPage } from '../../test/fakes/browser-page'
import { corpusFiles, readCorpusFile } from '../../test/corpus/files'
import { chartChangeProblems } from '../../test/fakes/chart-changes'
import { IN_TEXT, deckOf, documentOf, workbookOf, type Charts } from '../drawn/chart-files'
import { drawnAlone, layoutDifferences, movedTexts, ourLayout, theirLayouts } from '../drawn/chart-places'
import { compareDrawn, type DrawnTwice } from '../drawn/compare-drawn'
import type { Office } from '../readers/office'
import { OwnProgram } from '../readers/own-program'
import { pdfPictures } from '../readers/pdf-pictures'
import { printedWords } from '../readers/printed-words'
import { drawnSlides, slideFonts } from './slides'

const PART = /\/charts\/chart[^/]*\.xml$/
const THEME = /\/theme\/theme1\.xml$/
/** Part of the files, by their names. */
const FILES = new RegExp(process.env.CHARTS ?? '')
/** How far colours of one name may lie apart in two pictures. */
const NEAR = 24
/** Fewer pixels are the edge of something else. */
const FEW = 12
/** The editors' own files, an element that each shows once it stands, and what the chart takes of a page. */
const EDITORS = [
  ['document', 'docx', documentOf, '.editor-status:has-text(" of ")', IN_TEXT],
  ['workbook', 'xlsx', workbookOf, '.editor-status:has-text("100%")', 1],
  ['presentation', 'pptx', deckOf, '.editor-status:has-text("Slide 1 of")', 1],
] as const
/** Charts of one file. */
const TOGETHER = 60
/** Their closing prices are dots. */
const PRICES = ['chartarea04', 'crossing07', 'gridlines07', 'stock02'].map(ownChart)
/** What only we show of a chart, and who is right. */
const EXPLAINED: Readonly<Record<string, string>> = {
  ...because('its points have no colour of their own, so they have that of their series; the other program makes all of them light blue', [
    'charts-31.pptx, chart 21',
    'charts-axis-options.pptx, chart 3',
    'charts-axis-options.pptx, chart 8',
    'pptx/poi__scatter-chart.pptx, chart 1',
    'pptx/python-pptx__cht-gridlines-props.pptx, chart 1',
    'pptx/python-pptx__cht-replace-data.pptx, chart 6',
    'xlsx/PhpSpreadsheet__32readwriteScatterChart6.xlsx, chart 2',
    ...['axis04', 'axis21', 'chartarea03', 'crossing03', 'crossing04', 'data_labels08', 'data_labels10', 'display_units12'].map(ownChart),
    ...['combined07', 'errorbars04', 'gridlines02', 'gridlines06', 'str02'].map(ownChart),
  ]),
  ...because('its points have the colours that the file gives them; the other program takes that of the line', [
    'xlsx/PhpSpreadsheet__32readwriteLineDateAxisChart1.xlsx, chart 1',
    'xlsx/PhpSpreadsheet__32readwriteScatterChart9.xlsx, chart 1',
    'xlsx/PhpSpreadsheet__32readwriteScatterChart10.xlsx, chart 1',
  ]),
  ...because('its lines have a fill and no colour of their own; the other program takes that of the theme', [
    'xlsx/poi__clone_sheet.xlsx, chart 1',
    'xlsx/poi__clone_sheet.xlsx, chart 2',
  ]),
  ...because('both write the formula of its trend, with other digits', [
    'charts-line-and-scatter.xlsx, chart 2',
    ...['format28', 'format29'].map(ownChart),
  ]),
  ...because('both write some of its dates, and each others', ['charts-31.pptx, chart 4', 'charts-axis-options.pptx, chart 5']),
  ...because('it shows prices, of which the other program draws none', PRICES),
  ...because(
    'the same words have their brackets at the other end of the line',
    [1, 2, 3, 4, 5, 6].map(chart => `right-to-left-hebrew.pptx, chart ${chart}`),
  ),
  ...because('the same words are broken where they have hyphens', ['xlsx/poi__45544.xlsx, chart 1', 'xlsx/poi__45544.xlsx, chart 2']),
  [ownChart('display_units11')]: 'counts in a unit of its own, of which the other program knows nothing',
  'xlsx/PhpSpreadsheet__32readwriteSurfaceChart1.xlsx, chart 1': 'is a surface, which the other program shows as columns',
  [ownChart('axis45')]: 'has titles with one letter below the other; we write them along their axes',
}

/** What stands elsewhere, or is counted otherwise, and who is right. */
const LAID_OUT: Readonly<Record<string, string>> = {
  'charts-31.pptx, chart 18': 'is a solid area, which we draw lower than the other program',
  'pptx/python-pptx__cht-legend-props.pptx, chart 2': 'its legend was moved to the left, which the other program does not heed',
  'xlsx/PhpSpreadsheet__32readwriteSurfaceChart1.xlsx, chart 1': 'is a surface, which the other program shows as columns, in less room',
  'xlsx/PhpSpreadsheet__32readwriteRadarChart4.xlsx, chart 1': 'is a net, for which the other program names the room around it',
  [ownChart('stock02')]: 'has three series, of which the other program makes six without drawing one',
}

/** Some colours show in a few pixels only, which are fewer yet beside the margins of a sheet. */
const SMALL = new Set([ownChart('gap03'), 'xlsx/poi__DataTableCities.xlsx, chart 1', ...PRICES])

export async function verify(office: Office): Promise<string[]> {
  // The names that both give to series without one.
  setUiLang('en')
  const problems: string[] = []
  const fonts = slideFonts()
  const all: OneChart[] = []
  await inBrowserPage(undefined, async page => {
    async function* decks(): AsyncGenerator<DrawnTwice> {
      for (const kind of ['docx', 'pptx', 'xlsx', 'public']) {
        for (const file of corpusFiles(kind, /^(?!.*(?:broken|encrypted)).*\.(?:doc|ppt|xls)[xm]$/)) {
          if (!FILES.test(file)) continue
          const charts = await chartsOf(kind, file).catch(() => undefined)
          if (!charts || charts.parts.length === 0) continue
          try {
            problems.push(...(await chartChangeProblems(file, readCorpusFile(kind, file))).map(problem => `${file}: ${problem}`))
            const bytes = await deckOf(charts)
            const opened = await openPptx(bytes)
            const [ours, { pdf, content }] = await Promise.all([drawnSlides(opened, fonts, page), office.print(bytes, 'pptx')])
            const [theirs, layouts] = [pdfPictures(pdf, 72), theirLayouts(content)]
            for (const [at, xml] of charts.parts.entries()) {
              const name = `${file}, chart ${at + 1}`
              const model = modelOf(xml, charts.theme)
              const chart = drawnAlone(model, fonts.getFontMetrics())!
              const found = await differences(chart, theirs[at], textOfPage(pdf, at + 1))
              if (!EXPLAINED[name]) problems.push(...found.map(difference => `${name}: only we show ${difference}`))
              const moved = layouts[at] ? layoutDifferences(ourLayout(model, chart), layouts[at]) : ['only here']
              if (!LAID_OUT[name]) problems.push(...moved.map(difference => `${name}: ${difference}`))
              all.push({ name, xml, theme: charts.theme, slide: ours[at]! })
            }
            yield { name: file, ours, theirs }
          } catch (error) {
            problems.push(`${file}: ${String(error)}`)
          }
        }
      }
    }
    await compareDrawn('charts', decks())
  })
  return [...problems, ...(await inOwnFiles(all, fonts.getFontMetrics()))]
}

function ownChart(name: string): string {
  return `xlsx/XlsxWriter__chart_${name}.xlsx, chart 1`
}

function because(reason: string, charts: readonly string[]): Record<string, string> {
  return Object.fromEntries(charts.map(chart => [chart, reason]))
}

interface OneChart {
  name: string
  xml: string
  theme: string | undefined
  slide: Uint8Array
}

/** All with the colours of one theme. */
async function inOwnFiles(all: readonly OneChart[], metrics: TextMetrics): Promise<string[]> {
  const problems: string[] = []
  const program = await OwnProgram.start()
  const theme = all.find(chart => chart.theme)?.theme
  async function* files(): AsyncGenerator<DrawnTwice> {
    for (let from = 0; from < all.length; from += TOGETHER) {
      const charts = all.slice(from, from + TOGETHER)
      for (const [editor, extension, fileOf, isReady, ofPage] of EDITORS) {
        const name = `${editor} ${from / TOGETHER + 1}`
        try {
          const bytes = await fileOf({ parts: charts.map(({ xml }) => xml), theme })
          const pdf = await program.pdfOf(`${name}.${extension}`, bytes, isReady)
          const [pictures, pages] = [pdfPictures(pdf, 72), printedWords(pdf)]
          for (const [at, { name: chart, xml }] of charts.entries()) {
            const model = modelOf(xml, theme)
            const drawn = drawnAlone(model, metrics, ofPage)!
            const found = await differences(drawn, pictures[at], textOfPage(pdf, at + 1))
            // Without its cells, a chart has no years above its quarters.
            const isWhole = editor !== 'workbook' || !model.categoryGroups
            const moved = isWhole && pages[at] ? movedTexts(drawn, pages[at], ofPage) : []
            if (moved.length > 0) problems.push(`${chart}: a ${editor} has elsewhere ${moved.slice(0, 8).join(', ')}`)
            if (!SMALL.has(chart)) problems.push(...found.map(difference => `${chart}: a ${editor} lacks ${difference}`))
          }
          yield { name, ours: pictures, theirs: charts.map(({ slide }) => slide) }
        } catch (error) {
          problems.push(`${name}: ${String(error)}`)
        }
      }
    }
  }
  try {
    await compareDrawn('charts-in-editors', files())
  } finally {
    await program.stop()
  }
  return problems
}

async function chartsOf(kind: string, file: string): Promise<Charts> {
  const archive = ZipArchive.open(readCorpusFile(kind, file))
  const textsAt = async (pattern: RegExp): Promise<string[]> => {
    const paths = archive.entries().flatMap(({ path }) => (pattern.test(path) ? [path] : []))
    return Promise.all(paths.map(async path => (await archive.text(path))!))
  }
  const [theme] = await textsAt(THEME)
  // Their workbooks and the shapes on them stay behind.
  const parts = (await textsAt(PART)).map(xml => withoutElements(xml, ['c:externalData', 'c:userShapes']))
  return { parts: parts.filter(xml => parseChartXml(xml, undefined) !== undefined), theme }
}

function modelOf(xml: string, theme: string | undefined): ChartModel {
  return parseChartXml(xml, theme === undefined ? undefined : parseTheme(theme))!
}

async function differences(drawn: DrawnChart, picture: Uint8Array | undefined, text: string): Promise<string[]> {
  if (!picture) return ['all of it']
  const shown = await colorsIn(picture)
  const missing = colorsOf(drawn).filter(color => !shown(color))
  const theirs = wordsIn(text).join(' ')
  // Each program has ticks and commas of its own. Series without a name are "Series1" there.
  const unknown = drawn.labels
    .flatMap(({ text: label }) => wordsIn(label).map(word => word.replace(/,$/, '')))
    .filter(word => !/^[-\d.,%]+$/.test(word) && !theirs.includes(word))
  return [
    ...(missing.length > 0 ? [[...new Set(missing)].join(' ')] : []),
    ...(unknown.length > 0 ? [`the words ${[...new Set(unknown)].slice(0, 8).join(' ')}`] : []),
  ]
}

/** Of what stands for values. */
function colorsOf({ areas, bars, polylines, wedges = [], markers }: DrawnChart): string[] {
  // In small pictures, the dots of patterns run together.
  const filled = [...bars.filter(({ fill }) => !fill), ...wedges, ...markers].map(({ color }) => color)
  return [...new Set([...filled, ...[...areas, ...polylines].map(({ color }) => color)])].filter(color => color.length === 7)
}

async function colorsIn(png: Uint8Array): Promise<(color: string) => boolean> {
  const image = await loadImage(png)
  const context = createCanvas(image.width, image.height).getContext('2d')
  context.drawImage(image, 0, 0)
  const { data } = context.getImageData(0, 0, image.width, image.height)
  return color => {
    const [red, green, blue] = hexRgb(color.slice(1))!
    let count = 0
    for (let at = 0; at < data.length; at += 4) {
      const far = Math.max(Math.abs(data[at]! - red), Math.abs(data[at + 1]! - green), Math.abs(data[at + 2]! - blue))
      if (far <= NEAR && ++count >= FEW) return true
    }
    return false
  }
}

function textOfPage(pdf: Uint8Array, page: number): string {
  const options = ['-f', String(page), '-l', String(page), '-enc', 'UTF-8', '-', '-']
  const { status, stdout, stderr } = spawnSync('pdftotext', options, { input: pdf, maxBuffer: 2 ** 28 })
  if (status !== 0) throw new Error(`pdftotext cannot read it: ${stderr.toString()}`)
  return stdout.toString()
}

function wordsIn(text: string): string[] {
  const { group } = numberSeparators()
  return text
    .replaceAll(group, ',')
    .split(/[\s\u00A0\u202F]+/)
    .filter(word => word !== '')
}
