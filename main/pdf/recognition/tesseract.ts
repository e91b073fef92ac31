// Tesseract, which comes as a package in WebAssembly, with what it knows of Portuguese and English letters.

import { readFileSync } from 'node:fs'
import { createRequire } from 'node:module'
import { dirname, join } from 'node:path'
import { gunzipSync } from 'node:zlib'
import { pictureSize, type PictureSize } from '../../office-graphics/pictures'
import { confidenceOf, type OcrResult, type QuarterTurns } from '../ocr'
import { areInColumns, withLabels } from './labels'
import { linesOfTable, turnsOfTable } from './lines-of-table'
import { withOrdinals } from './ordinals'

const LANGUAGES = ['por', 'eng']
/** Where it looks for it. */
const PICTURE = '/input'
/** As cameras tell it, by quarter turns. */
const ORIENTATIONS = [1, 6, 3, 8] as const
/** Upside down, letters are taken for others. */
const DOUBTFUL = 0.7
/** The only way to read that these files know. */
const NEURAL = 1
/** Columns, pictures and all. */
const WHOLE_PAGE = '3'
const ONE_BLOCK = '6'
/** Where its letters begin, in the per cent that it tells. Before that it looks for lines. */
const FIRST_PERCENT = 30
/** A share of the page's width, from the left: there stand the numbers of clauses. All of it would take as long as the whole page again. */
const LABELS_SHARE = 1 / 3

type Turns = 0 | QuarterTurns
type TableLines = ReturnType<typeof linesOfTable>

interface Tesseract {
  FS: { writeFile(path: string, bytes: Uint8Array): void }
  /** Those that answer a number say 0 when all is well. */
  TessBaseAPI: new () => {
    Init(folder: string, languages: string, engine: number): number
    SetVariable(name: string, value: string): boolean
    SetImageFile(orientation: number, angle: number): number
    SetRectangle(left: number, top: number, width: number, height: number): void
    Recognize(monitor: null): number
    GetTSVText(page: number): string
  }
}

const packages = createRequire(import.meta.url)

/** `tell` gets the share of the work that is done. */
export async function readPicture(png: Uint8Array, tell: (share: number) => void): Promise<OcrResult> {
  const size = pictureSize(png)
  if (!size) throw new Error('this is no picture')
  const load = packages('tesseract.js-core/tesseract-core-simd-lstm.js') as (options: object) => Promise<Tesseract>
  /** The page is read several times over. Now from here to there. */
  let [begin, end] = [0, 0]
  const { FS, TessBaseAPI } = await load({
    // The engine's remarks on the picture are for its own developers.
    printErr: () => undefined,
    TesseractProgress: (percent: number) => tell(begin + ((end - begin) * (percent - FIRST_PERCENT)) / (100 - FIRST_PERCENT)),
  })
  for (const language of LANGUAGES) FS.writeFile(`/${language}.traineddata`, knowledgeOf(language))
  FS.writeFile(PICTURE, png)
  const reader = new TessBaseAPI()
  if (reader.Init('/', LANGUAGES.join('+'), NEURAL) !== 0) throw new Error('Tesseract does not start')
  const tableOf = (layout: string, turns: Turns, upTo: number, widthShare = 1): string => {
    ;[begin, end] = [end, upTo]
    reader.SetVariable('tessedit_pageseg_mode', layout)
    if (reader.SetImageFile(ORIENTATIONS[turns], 0) !== 0) throw new Error('this picture cannot be opened')
    const { width, height } = sizeAfter(turns)
    reader.SetRectangle(0, 0, Math.ceil(width * widthShare), height)
    if (reader.Recognize(null) !== 0) throw new Error('this picture cannot be read')
    return reader.GetTSVText(0)
  }
  const sizeAfter = (turns: Turns): PictureSize => (turns % 2 === 0 ? size : { width: size.height, height: size.width })
  const readLines = (table: string, turns: Turns, tilt?: number): TableLines => {
    const found = linesOfTable(table, sizeAfter(turns), tilt)
    return { ...found, lines: found.lines.map(withOrdinals) }
  }
  const labelled = ({ lines, tilt }: TableLines, turns: Turns): OcrResult => ({
    lines: areInColumns(lines) ? lines : withLabels(lines, readLines(tableOf(ONE_BLOCK, turns, 1, LABELS_SHARE), turns, tilt).lines),
    ...(tilt !== 0 && { tilt }),
    ...(turns !== 0 && { turns }),
  })
  const first = tableOf(WHOLE_PAGE, 0, 0.7)
  const side = turnsOfTable(first)
  const upright = readLines(side === 0 ? first : tableOf(WHOLE_PAGE, side, 0.8), side)
  if (upright.lines.length === 0) return { lines: [] }
  const confidence = confidenceOf(upright.lines)
  const over = ((side + 2) % 4) as Turns
  const turned = confidence < DOUBTFUL ? readLines(tableOf(WHOLE_PAGE, over, 0.85), over) : undefined
  return turned && confidenceOf(turned.lines) > confidence ? labelled(turned, over) : labelled(upright, side)
}

function knowledgeOf(language: string): Uint8Array {
  const folder = dirname(packages.resolve(`@tesseract.js-data/${language}/package.json`))
  return gunzipSync(readFileSync(join(folder, '4.0.0_best_int', `${language}.traineddata.gz`)))
}
