// Items of lists, whose marks and numbers the presentation sets by itself.

import type { Bullet } from '../../pptx/model'
import { readLabels, type NumberFormat } from '../labels'
import { rectWidth, type IrListInfo, type IrTextBlock } from '../layout'

const NUMBERS: Record<NumberFormat, string> = {
  decimal: 'arabic',
  lowerLetter: 'alphaLc',
  upperLetter: 'alphaUc',
  lowerRoman: 'romanLc',
  upperRoman: 'romanUc',
}
const SIGNS: Readonly<Record<string, string>> = { '.': 'Period', ')': 'ParenR', '()': 'ParenBoth' }
/** The indents of a later line against the mark, in font sizes. */
const HANGING_EMS = [0.5, 8] as const
const LABEL = /^\S{1,8}\s+$/
const LABEL_GAP_EMS = 0.45

/** By item. What is missing keeps its mark as text: no presentation counts "2.1". */
export function bulletsOf(blocks: readonly IrTextBlock[]): Map<IrTextBlock, Bullet> {
  const bullets = new Map<IrTextBlock, Bullet>()
  /** By level. Items count on from one number, which all of them tell. */
  let open: { numType: string; startAt: number; next: number }[] = []
  for (const block of blocks) {
    const { list } = block
    if (!list) open = []
    else if (list.kind === 'bullet') bullets.set(block, { type: 'char', char: list.marker.trim(), ...lookOf(list) })
    else {
      const number = numberOf(list)
      if (!number) continue
      const { numType, value } = number
      const before = open[list.level]
      const counting = before?.numType === numType && before.next === value ? before : { numType, startAt: value, next: value }
      counting.next++
      open = open.slice(0, list.level)
      open[list.level] = counting
      bullets.set(block, { type: 'number', numType, ...(counting.startAt !== 1 && { startAt: counting.startAt }) })
    }
  }
  return bullets
}

/** Programs differ in what ends a numbering, so that a new one needs a text box of its own. */
export function countsAnew(above: readonly IrTextBlock[], { list }: IrTextBlock): boolean {
  const number = list?.kind === 'ordered' ? numberOf(list) : undefined
  if (!number) return false
  const before = above.flatMap(other => (other.list?.kind === 'ordered' && other.list.level === list!.level && numberOf(other.list)) || [])
  return before.length > 0 && before.at(-1)!.value + 1 !== number.value
}

function lookOf({ look }: IrListInfo): Pick<Bullet, 'color' | 'sizePct'> {
  return look ? { color: `#${look.color}`, sizePct: Math.round(look.sizeRatio * 100) } : {}
}

function numberOf({ marker, level, levels }: IrListInfo): { numType: string; value: number } | undefined {
  const labels = readLabels(`${marker.trim()} `)
  const label = labels.find(({ format }) => format === levels?.[level]?.format) ?? labels[0]
  const sign = label && SIGNS[label.before + label.after]
  return sign && label.values.length === 1 ? { numType: NUMBERS[label.format] + sign, value: label.values[0]! } : undefined
}

/** From a label that no list counts to the text beside it; 0 without one. */
export function afterLabelPt({ lines: [first, second], list, dir, align }: IrTextBlock): number {
  const [label, text] = first?.spans ?? []
  if (!label || !text || list || dir === 'rtl' || align === 'center' || align === 'right' || !LABEL.test(label.text)) return 0
  const isApart = text.box.x0 - label.box.x1 >= LABEL_GAP_EMS * label.fontSize
  const isHanging = !second || Math.abs(second.box.x0 - text.box.x0) <= LABEL_GAP_EMS * label.fontSize
  return isApart && isHanging ? text.box.x0 - first!.box.x0 : 0
}

/** From the mark of an item to its text. */
export function hangingPt({ lines: [first, second], list }: IrTextBlock): number {
  const [span] = first?.spans ?? []
  if (!first || !span || !list) return 0
  const hanging = second ? second.box.x0 - first.box.x0 : 0
  if (hanging >= HANGING_EMS[0] * span.fontSize && hanging <= HANGING_EMS[1] * span.fontSize) return hanging
  // Without a gap between them, mark and text share a span.
  const length = first.spans.reduce((sum, { text }) => sum + text.length, 0)
  return span.box.x0 - first.box.x0 || (rectWidth(first.box) * list.marker.length) / (length + list.marker.length)
}
