// Where values and categories stand along an axis, from 0 at its left or lower end to 1, and what is written there.

import type { ChartAxisModel, ChartModel } from '../../model'
import { fmtDataLabel, fmtNum } from '../numbers'
import type { ChartPen } from '../pen'
import { daysOf } from './dates'
import { MOST_TICKS, clampTo, round12, shareOf, type Ticks } from '../ticks'

export interface Scale {
  axis: ChartAxisModel | undefined
  marks: readonly Mark[]
  /** The places of the gridlines. */
  lines: readonly number[]
  minorLines: readonly number[]
  /** Where the other axis stands. */
  crossedAt: number
  look: { size: number; color: string; bold?: boolean }
}

export interface Mark {
  share: number
  text: string
}

export interface ValueScale extends Scale {
  shareOf: (value: number) => number
  /** The value that the other axis stands at, and columns begin at. */
  base: number
}

export interface CategoryScale extends Scale {
  /** The width of one category. */
  slot: number
  /** `part` is how far into its slot. */
  shareOf: (category: number, part?: number) => number
  /** Categories as numbers, which trends are reckoned with, and where those stand. */
  xOf: (category: number) => number
  shareAt: (x: number) => number
}

/** What a date takes with the room beside it, as a multiple of its width. */
const BESIDE_DATE = 1.3
const MOST_OF_A_UNIT = 200
const MINOR_PARTS = 5

/** `other` is the axis that crosses this one. */
export function valueScale(
  range: Ticks,
  axis: ChartAxisModel | undefined,
  other: ChartAxisModel | undefined,
  look: Scale['look'],
  isPercent = false,
): ValueScale {
  const { crosses = 0 } = other ?? {}
  const base = crosses === 'min' ? range.min : crosses === 'max' ? range.max : clampTo(crosses, range)
  const share = (value: number): number => (axis?.reversed ? 1 - shareOf(value, range) : shareOf(value, range))
  return {
    axis,
    marks: range.ticks.map(tick => ({ share: share(tick), text: writtenTick(tick, axis, isPercent) })),
    lines: range.ticks.map(share),
    minorLines: minorTicks(range, axis?.minorUnit).map(share),
    crossedAt: share(base),
    look,
    shareOf: share,
    base,
  }
}

/** `isEdged` has the first and the last category at the ends of the axis, which is so long. */
export function categoryScale(model: ChartModel, pen: ChartPen, isEdged: boolean, length: number): CategoryScale {
  const { categories, catAxis, valAxis, dates } = model
  const look = { size: pen.catLabelSize, color: pen.catLabelColor, bold: catAxis?.labelBold }
  const days = dates && daysOf(dates, text => pen.width(text, look.size) * BESIDE_DATE, length)
  const places = days?.places ?? categories.map((_, category) => category)
  const count = Math.max(days?.count ?? categories.length, 1)
  const slot = 1 / (isEdged && count > 1 ? count - 1 : count)
  const turned = (share: number): number => (catAxis?.reversed ? 1 - share : share)
  const along = (place: number, part = 0.5): number => turned((place + part - (isEdged ? 0.5 : 0)) * slot)
  const step = Math.max(catAxis?.tickMarkSkip ?? 1, 1)
  const lines = days ? days.marks.map(({ place }) => place) : Array.from({ length: Math.ceil(count / step) }, (_, at) => at * step)
  const { crosses = 'min' } = valAxis ?? {}
  const crossing = crosses === 'min' ? 0 : crosses === 'max' ? 1 : (days ? days.placeOf(crosses) : crosses - 1) * slot
  return {
    axis: catAxis,
    marks: days
      ? days.marks.map(({ place, text }) => ({ share: along(place), text }))
      : categories.map((text, category) => ({ share: along(category), text })),
    lines: [...lines.slice(1).map(place => turned(place * slot)), turned(1)],
    minorLines: lines.map(place => along(place)),
    crossedAt: turned(Math.min(Math.max(crossing, 0), 1)),
    look,
    slot,
    shareOf: (category, part) => along(places[category] ?? category, part),
    xOf: category => (places[category] ?? category) + 1,
    shareAt: x => along(x - 1),
  }
}

/** What stands at a mark of an axis of values. */
export function writtenTick(value: number, axis: ChartAxisModel | undefined, isPercent: boolean): string {
  if (isPercent) return `${fmtNum(value)}%`
  const { numFmt, unit = 1 } = axis ?? {}
  return numFmt ? fmtDataLabel(value / unit, numFmt) : fmtNum(round12(value / unit))
}

/** Between the major ones. Files may name a unit that would give thousands of millions. */
function minorTicks({ min, max, step: major, logBase }: Ticks, unit: number | undefined): number[] {
  if (logBase) return []
  const step = unit && unit > 0 && (max - min) / unit <= MOST_OF_A_UNIT ? unit : major / MINOR_PARTS
  const count = Math.floor((max - min) / step - 1e-6)
  if (!(count <= MOST_TICKS)) return []
  return Array.from({ length: Math.max(count, 0) }, (_, at) => (at + 1) * step).flatMap(above => {
    const beside = above % major
    return Math.min(beside, major - beside) < step * 1e-3 ? [] : [min + above]
  })
}
