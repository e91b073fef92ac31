// Lays out the text of a shape or table cell: the one entry to this folder for texts.

import { present } from '../../../../common'
import type { TextBody } from '../../../pptx/model'
import { emuToPx } from '../placing'
import type { TextLayout } from './channels'
import { flowIntoColumns, layoutAll, moveLine, type StackedText } from './column'
import type { TextSetting } from './setting'
import { layoutTextRotated } from './rotated'
import { contentSize, insetsPx, type TextLayoutInput } from './text-input'
import { layoutTextVertical } from './vertical'

/** Text may overflow by this much before it is shrunk. */
const SHRINK_FROM = 1.03
const SAME_SCALE = 1e-6
/** As other programs have them. */
const MOST_COLUMNS = 16
/** Shares of the text's size and of its line spacing. */
const SHRINK_STEPS = [
  [0.925, 0],
  [0.85, 0.1],
  [0.775, 0.1],
  [0.7, 0.2],
  [0.625, 0.2],
  [0.55, 0.2],
  [0.475, 0.2],
  [0.4, 0.2],
  [0.325, 0.2],
  [0.25, 0.2],
] as const
/** Lines get shorter and lower together. Rounded to whole lines, a text may still turn out this much lower than that. */
const LEAST_OF_SQUARE = 0.7

export function layoutText(input: TextLayoutInput): TextLayout {
  const { body, metrics, media, vp } = input
  if (body.vert === 'vert' || body.vert === 'vert270') return layoutTextRotated(input, body.vert, layoutText)
  const insets = insetsPx(input)
  const { width, height } = contentSize(input)
  const { autofit, anchor = 'top', wrap, extrusion3d } = body
  const isShrunk = autofit === 'shrink'
  const setting: TextSetting = {
    metrics,
    media,
    scale: vp.scale,
    wrap: wrap !== false,
    fontScale: (isShrunk && body.fontScale) || 1,
    lnSpcReduction: (isShrunk && body.lnSpcReduction) || 0,
  }
  const common = { insets, anchor, wrap: setting.wrap, autofit }
  if (body.vert) return { ...layoutTextVertical(body, body.vert, width, height, { ...setting, lnSpcReduction: 0 }), ...common }

  const columns = Math.min(Math.max(Math.floor(body.numCol ?? 1), 1), MOST_COLUMNS)
  const gap = emuToPx(body.spcCol ?? 0, vp.scale)
  const columnWidth = Math.max((width - (columns - 1) * gap) / columns, 1)
  const layout = (tried: TextSetting): StackedText => layoutAll(body.paragraphs, columnWidth, tried, input.trimEdgeSpacing)
  let fitted = { setting, text: layout(setting) }
  if (isShrunk && (body.fontScale === undefined || input.refitAutofit)) fitted = shrunk(fitted, height * columns, layout)

  const text = columns > 1 ? flowIntoColumns(fitted.text, height, columns, columnWidth + gap) : fitted.text
  const spare = height - (text.inkBottom ?? text.contentHeight)
  const shift = anchor === 'middle' ? spare / 2 : anchor === 'bottom' ? spare : 0
  for (const line of text.lines) moveLine(line, 0, shift)
  return present<TextLayout>({
    ...common,
    lines: text.lines,
    fontScale: fitted.setting.fontScale,
    lnSpcReduction: fitted.setting.lnSpcReduction || undefined,
    contentHeight: text.contentHeight,
    inkBottom: text.inkBottom || undefined,
    extrusion: extrusion3d && extrusionOf(extrusion3d, vp.scale),
  })
}

interface Fitted {
  setting: TextSetting
  text: StackedText
}

/** The first step that fits counts, else the last; text is never enlarged again. */
function shrunk(first: Fitted, height: number, layout: (setting: TextSetting) => StackedText): Fitted {
  const firstHeight = visibleHeight(first.text)
  if (firstHeight <= height * SHRINK_FROM) return first
  const { fontScale: storedScale, lnSpcReduction: storedReduction } = first.setting
  let fitted = first
  for (const [fontScale, reduction] of SHRINK_STEPS) {
    if (fontScale >= storedScale - SAME_SCALE) continue
    // Far too long texts would take a second for every step.
    const least = firstHeight * (fontScale / storedScale) ** 2 * (1 - reduction) * LEAST_OF_SQUARE
    if (least > height && fontScale !== SHRINK_STEPS.at(-1)![0]) continue
    const setting = { ...first.setting, fontScale, lnSpcReduction: Math.max(reduction, storedReduction) }
    fitted = { setting, text: layout(setting) }
    if (visibleHeight(fitted.text) <= height) break
  }
  return fitted
}

/** Without the blank paragraphs at the top and the bottom. */
function visibleHeight({ lines, contentHeight }: StackedText): number {
  const visible = lines.filter(({ runs }) => runs.some(({ text }) => text.trim() !== ''))
  const [first, last] = [visible[0], visible.at(-1)]
  return first && last ? last.top + last.height - first.top : contentHeight
}

function extrusionOf(extrusion: NonNullable<TextBody['extrusion3d']>, scale: number): TextLayout['extrusion'] {
  const { color, depthEmu, latDeg, lonDeg } = extrusion
  const [depth, lat, lon] = [emuToPx(depthEmu, scale), (latDeg * Math.PI) / 180, (lonDeg * Math.PI) / 180]
  return { color, dx: -depth * Math.sin(lon), dy: depth * Math.sin(lat) * Math.cos(lon) }
}
