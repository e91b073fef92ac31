// How high lines of a font are where it is installed. The program knows that from the font's file; it is asked before a document is
// laid out, so that no line changes its height afterwards.

import type { VerticalMetrics } from '../../../main/fonts/channels'
import type { Engine, OpenedDocument } from '../engine/engine'
import { loadPaint } from './drawn-chart'
import { loadMathFont, loadShippedFonts } from './shipped-fonts'

type AskFontMetrics = (family: string) => Promise<VerticalMetrics | null>

/** What comes later serves the next document; this one goes by what the browser measures. */
const PATIENCE_MS = 150
/** Fonts for formulas keep room for whole towers of signs, which no text should have between its lines. */
const TALLEST = 3

/** The font of equations, which files name that have some. */
const OFFICE_MATH = 'Cambria Math'

/** In sizes of the font, by family. */
export const lineHeights = new Map<string, number>()

/** An engine whose documents are ready once the heights of their fonts are known. */
export function withFontHeights(engine: Engine, ask: AskFontMetrics): Engine {
  const ready = async (file: OpenedDocument): Promise<OpenedDocument> => {
    const families = (file.shown.fontTable ?? []).map(({ name }) => name)
    await loadShippedFonts(families, async family => (await ask(family).catch(() => null)) !== null)
    if (families.includes(OFFICE_MATH)) await loadMathFont()
    if (file.shown.charts?.size) await loadPaint()
    const late = new Promise(resolve => void setTimeout(resolve, PATIENCE_MS))
    await Promise.race([Promise.all(families.map(family => learn(family, ask))), late])
    return file
  }
  return {
    open: async (bytes, onBeginning) =>
      ready(await engine.open(bytes, onBeginning && (beginning => void ready(beginning).then(onBeginning)))),
    blank: async look => ready(await engine.blank(look)),
  }
}

async function learn(family: string, ask: AskFontMetrics): Promise<void> {
  if (lineHeights.has(family)) return
  const metrics = await ask(family).catch(() => null)
  const height = metrics ? lineHeightOf(metrics) : 0
  if (height > 0 && height < TALLEST) lineHeights.set(family, height)
}

/** As word processors reckon it: the gap between lines counts only as far as the height that keeps letters whole leaves room for it. */
export function lineHeightOf(metrics: VerticalMetrics): number {
  const { unitsPerEm, hheaAscender, hheaDescender, hheaLineGap, typoAscender, typoDescender, typoLineGap, winAscent, winDescent } = metrics
  const plain = hheaAscender - hheaDescender
  if (metrics.useTypoMetrics && typoAscender !== null && typoDescender !== null) {
    return (typoAscender - typoDescender + (typoLineGap ?? 0)) / unitsPerEm
  }
  const whole = winAscent !== null && winDescent !== null ? winAscent + winDescent : plain
  return (whole + Math.max(0, hheaLineGap - (whole - plain))) / unitsPerEm
}
