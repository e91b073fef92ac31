// How the text of a run is measured and drawn.

import { present } from '../../../../common'
import type { TextStyle } from '../../../fonts/text-metrics'
import type { TextRun as ModelRun } from '../../../pptx/model'
import { resolveGradient } from '../paints'
import { emuToPx, ptToPx } from '../placing'
import type { TextRun } from './channels'
import type { TextSetting } from './setting'

const DEFAULT_FONT = 'Arial'
const DEFAULT_SIZE_PT = 18
const KERNED_FROM_PT = 12
/** Gradients of text run downwards when nothing else is said. */
const DOWNWARDS = 5_400_000
/** Raised and lowered letters are smaller than the text around them. */
const RAISED_SIZE = 2 / 3

/** Made once for each run of a paragraph; all of its pieces share it. */
export interface RunLook {
  /** The style of the text, which lines get their height from. */
  style: TextStyle
  /** The style that its letters have. */
  letters: TextStyle
  ascent: number
  descent: number
  letterSpacingPx: number
  /** A piece without text. To copy it and fill in the copy is many times faster than to write its fields, or to add one. */
  blank: TextRun
}

export function runLook(run: ModelRun, srcRunIdx: number, setting: TextSetting): RunLook {
  const style = withoutSubstituteKerning(runStyle(run, setting), setting)
  const { ascent, descent } = setting.metrics.metrics(style)
  const { scale, fontScale } = setting
  const size = scale * fontScale
  const { baseline = 0, outline, glow } = run
  const letters = baseline === 0 ? style : { ...style, fontSizePx: style.fontSizePx * RAISED_SIZE }
  const letterSpacingPx = ptToPx(run.letterSpacing ?? 0, size)
  return {
    style,
    letters,
    ascent,
    descent,
    letterSpacingPx,
    blank: present<TextRun>({
      text: '',
      x: 0,
      baselineY: 0,
      fontFamily: style.fontFamily,
      widthPx: 0,
      srcFontFamily: run.fontFamily || undefined,
      fontSizePx: style.fontSizePx,
      srcFontSizePt: fontScale === 1 ? undefined : (run.fontSize ?? DEFAULT_SIZE_PT),
      letterSizePx: baseline === 0 ? undefined : letters.fontSizePx,
      color: run.color ?? '#000000',
      bold: style.bold,
      italic: style.italic,
      underline: run.underline === true,
      strike: run.strike || undefined,
      highlight: run.highlight,
      letterSpacingPx: letterSpacingPx || undefined,
      kerningOff: style.kerning === false || undefined,
      outline: outline && { color: outline.color, widthPx: emuToPx(outline.widthEmu, size) },
      gradient: run.gradient && resolveGradient({ angle: DOWNWARDS, ...run.gradient }),
      glow: glow && { color: glow.color, blurPx: emuToPx(glow.radius, size) },
      reflection: run.reflection,
      shadow: shadowOf(run, size),
      baselineShiftPx: (style.fontSizePx * baseline) / 100 || undefined,
      baselinePct: baseline || undefined,
      srcRunIdx,
      link: run.hyperlink,
      logicalOrder: 0,
      ascentPx: ascent,
    }),
  }
}

/** Text that was shrunk has whole points. */
export function runStyle(run: ModelRun | undefined, { scale, fontScale }: TextSetting): TextStyle {
  const { fontFamily, fontScriptHint, fontSize = DEFAULT_SIZE_PT, bold = false, italic = false, kern = KERNED_FROM_PT } = run ?? {}
  const sizePt = fontScale === 1 ? fontSize : Math.max(Math.round(fontSize * fontScale), 1)
  return present<TextStyle>({
    fontFamily: fontFamily || DEFAULT_FONT,
    substScript: fontScriptHint,
    fontSizePx: ptToPx(sizePt, scale),
    bold,
    italic,
    kerning: kern > 0 && sizePt >= kern,
  })
}

/** Pairs that another family brings together would only add to the difference. */
function withoutSubstituteKerning(style: TextStyle, { metrics }: TextSetting): TextStyle {
  return style.kerning && metrics.substituted?.(style) ? { ...style, kerning: false } : style
}

function shadowOf({ shadow, color }: ModelRun, size: number): TextRun['shadow'] {
  if (!shadow) return undefined
  const direction = (shadow.dirDeg * Math.PI) / 180
  const dist = emuToPx(shadow.dist, size)
  return {
    color: fadedLike(shadow.color, color),
    blurPx: emuToPx(shadow.blurRad, size),
    offsetX: dist * Math.cos(direction),
    offsetY: dist * Math.sin(direction),
  }
}

/** The shadow of a translucent text is as much fainter. */
function fadedLike(color: string, textColor = ''): string {
  const factor = alphaOf(textColor)
  if (factor === 1) return color
  const alpha = Math.round(alphaOf(color) * factor * 255)
  return color.slice(0, 7) + alpha.toString(16).toUpperCase().padStart(2, '0')
}

function alphaOf(color: string): number {
  return color.length === 9 ? Number.parseInt(color.slice(7), 16) / 255 : 1
}
