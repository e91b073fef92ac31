// A scanned page becomes one of text, as a program for text recognition reads it, with the rules and pictures beside its letters.

import { confidenceOf, isLegible, readLines, type OcrEngine, type QuarterTurns } from '../../ocr'
import type { RgbaImage } from '../../pdfium'
import { pngOf } from '../../png'
import { holdsCenterOf, rectArea, sum, type Rect } from '../measures'
import { analyzePage } from '../pipeline'
import type { ExtractedImage, ExtractedPage, ExtractedPath, IrPage } from '../records'
import { bandLinesOf, type BandLine } from '../running-lines'
import { setBoldWords } from './bold-words'
import { charsOfLine } from './letters'
import { picturesBeside } from './pictures'
import { brightnessOfPaper, cutOut, inkOf, turnedPicture } from './pixels'
import { takeRules, type Rule } from './rules'
import { straightened } from './straighten'

/**
 * Blanks are not counted.
 */
const OCR_MIN_CHARS = 8
/** Below that, signatures and stamps are taken for letters. Such a line stays a picture. */
const LETTERS_MIN_CONFIDENCE = 0.6
/**
 * One letter or digit is enough; lines of mere marks are not taken as text.
 */
const LETTER = /[\p{L}\p{N}]/u
/** A photograph shows less plain paper than a page. */
const OCR_MIN_PAPER_SHARE = 0.45
/** A share of the page under text. */
const OCR_MIN_TEXT_COVERAGE = 0.004

export interface RecognisedScan {
  page: IrPage
  /**
   * Of all lines that were read, also those too doubtful to become text.
   */
  confidence: number
  edgeLines: BandLine[]
}

/** Nothing when too little was recognised to do without the whole picture. */
export async function recogniseScan(
  extracted: ExtractedPage,
  asScanned: RgbaImage,
  read: OcrEngine,
  turned = false,
): Promise<RecognisedScan | undefined> {
  const { index, widthPt, heightPt, cellData } = extracted
  // Rules are sought along rows and columns of pixels, so the page has to lie straight first.
  const picture = straightened(asScanned)
  const ink = inkOf(picture)
  // A copy, because takeRules paints the rules over with paper. Pictures are cut from the
  // untouched one later.
  const bare = { ...picture, rgba: picture.rgba.slice() }
  // Before reading, so that the engine sees letters without rules. This clears the rules from
  // `ink` as well, or they would count as strokes of letters and as parts of pictures below.
  const rules = takeRules(bare, ink, picture.width / widthPt)
  const result = await read(pngOf(bare).data, extracted)
  // Starts over from the picture as scanned, since its tilt has to be measured anew. In the second
  // round `turned` is set, and a further wish to turn is ignored.
  if (result?.turns && !turned) return recogniseTurned(extracted, asScanned, result.turns, read)
  // An engine that tells no share of paper is not held to it.
  if (!result || (result.paperShare ?? 1) < OCR_MIN_PAPER_SHARE) return undefined
  const lines = readLines(result.lines)
  const covered = sum(lines.map(line => rectArea(line.box)))
  if (covered < OCR_MIN_TEXT_COVERAGE || !isLegible(lines)) return undefined
  // The ink of lines left out here is not hidden by letters, so picturesBeside can find it.
  const written = lines.filter(line => line.confidence >= LETTERS_MIN_CONFIDENCE && LETTER.test(line.text))
  const chars = written.flatMap(line => charsOfLine(line, widthPt, heightPt))
  if (chars.filter(char => char.text.trim() !== '').length < OCR_MIN_CHARS) return undefined
  // Changes the letters in place, so it has to come before the page is analysed.
  setBoldWords(chars, ink, picture, widthPt)
  const { images, paths } = besideLetters(
    { picture, ink, rules, widthPt, heightPt },
    chars.map(({ box }) => box),
  )
  const text: ExtractedPage = {
    index,
    widthPt,
    heightPt,
    // Logos bring their own.
    chars: chars.filter(({ box }) => !images.some(image => holdsCenterOf(image.box, box))),
    images,
    paths,
    scanned: false,
    degraded: false,
    badUnicodeRatio: 0,
    vectorRegions: [],
    ...(cellData && { cellData }),
  }
  const edgeLines = bandLinesOf(text, index)
  return { page: { ...analyzePage(text), ocrRecovered: true }, confidence: confidenceOf(lines), edgeLines }
}

/** Lines tell how straight a page lies, and they do so only when it stands upright. */
function recogniseTurned(
  page: ExtractedPage,
  picture: RgbaImage,
  turns: QuarterTurns,
  read: OcrEngine,
): Promise<RecognisedScan | undefined> {
  const { widthPt, heightPt } = page
  // A quarter turn either way swaps the sides: 600 by 800 becomes 800 by 600. Half a turn keeps
  // them.
  const size = turns === 2 ? {} : { widthPt: heightPt, heightPt: widthPt }
  return recogniseScan({ ...page, ...size }, turnedPicture(picture, turns), read, true)
}

interface Scan {
  picture: RgbaImage
  /** Without rules. */
  ink: Uint8Array
  rules: Rule[]
  widthPt: number
  heightPt: number
}

/**
 * Pixels and picturesBeside count from the top, pages from the bottom, so boxes are turned over on
 * the way in and again on the way out.
 */
function besideLetters({ picture, ink, rules, widthPt, heightPt }: Scan, letters: readonly Rect[]) {
  const scale = picture.width / widthPt
  const paper = brightnessOfPaper(picture.rgba)
  // Its own inverse: on a page 800 high, 700 to 720 becomes 80 to 100, and back.
  const upended = ({ x0, y0, x1, y1 }: Rect): Rect => ({ x0, y0: heightPt - y1, x1, y1: heightPt - y0 })
  const images = picturesBeside(ink, picture, scale, letters.map(upended)).map((box): ExtractedImage => {
    const pixels = {
      x0: Math.floor(box.x0 * scale),
      y0: Math.floor(box.y0 * scale),
      x1: Math.min(picture.width, Math.ceil(box.x1 * scale)),
      y1: Math.min(picture.height, Math.ceil(box.y1 * scale)),
    }
    // The paper around the ink becomes transparent in the cut.
    return { box: upended(box), ...pngOf(cutOut(picture, pixels, paper)) }
  })
  return { images, paths: rules.map(rule => pathOf(rule, scale, heightPt)) }
}

/**
 * A rule becomes a stroked line along the middle of its box, as wide as its mean thickness. The
 * box itself would be too thick for a rule that slopes.
 */
function pathOf({ box: { x0, y0, x1, y1 }, thickness }: Rule, scale: number, heightPt: number): ExtractedPath {
  const isUpright = y1 - y0 > x1 - x0
  // Whatever lay askew is straight now.
  const [x, y] = [(x0 + x1) / 2, (y0 + y1) / 2]
  const ends = isUpright
    ? [
        { x, y: y0 },
        { x, y: y1 },
      ]
    : [
        { x: x0, y },
        { x: x1, y },
      ]
  // At two pixels a point and a height of 800, row 300 comes to 800 - 150 = 650.
  return {
    subpaths: [
      {
        points: ends.map(end => ({ x: end.x / scale, y: heightPt - end.y / scale })),
        lineTo: [false, true],
        closed: false,
        hasCurves: false,
      },
    ],
    filled: false,
    stroked: true,
    fillColor: '000000',
    strokeColor: '000000',
    strokeWidth: thickness / scale,
    fillAlpha: 255,
  }
}
