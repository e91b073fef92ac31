// Measures with a unit, as Strict documents may write them, in the integers that the rest of the engine reads.

type MeasureUnit = 'twips' | 'halfPoints' | 'eighths' | 'points'

const PER_POINT: Record<MeasureUnit, number> = { twips: 20, halfPoints: 2, eighths: 8, points: 1 }
const POINTS: Record<string, number> = { pt: 1, in: 72, pc: 12, pi: 12, cm: 72 / 2.54, mm: 72 / 25.4 }
const MEASURE = /^(-?\d+(?:\.\d+)?)(mm|cm|in|pt|pc|pi)$/

/** Elements that hold measures, with the attributes that do. Cell margins and borders share their names. */
const MEASURE_ATTRS = new Map<string, Partial<Record<string, MeasureUnit>>>([
  ...rows(['pgSz'], { w: 'twips', h: 'twips' }),
  ...rows(['pgMar'], twips('top', 'right', 'bottom', 'left', 'header', 'footer', 'gutter')),
  ...rows(['ind'], twips('left', 'right', 'start', 'end', 'firstLine', 'hanging')),
  ...rows(['spacing'], twips('before', 'after', 'line', 'val')),
  ...rows(['tab'], twips('pos')),
  ...rows(['defaultTabStop', 'trHeight'], twips('val')),
  ...rows(['cols'], twips('space')),
  ...rows(['col'], twips('w', 'space')),
  ...rows(['tblInd', 'tblW', 'tcW', 'tblCellSpacing'], twips('w')),
  ...rows(['object'], twips('dxaOrig', 'dyaOrig')),
  ...rows(['framePr'], twips('w', 'h', 'x', 'y', 'hSpace', 'vSpace')),
  ...rows(['tblpPr'], twips('leftFromText', 'rightFromText', 'topFromText', 'bottomFromText', 'tblpX', 'tblpY')),
  ...rows(['sz', 'szCs', 'kern', 'position', 'hps', 'hpsRaise', 'hpsBaseText'], { val: 'halfPoints' }),
  ...rows(['top', 'bottom', 'left', 'right', 'start', 'end', 'between', 'bar', 'insideH', 'insideV', 'tl2br', 'tr2bl'], {
    w: 'twips',
    sz: 'eighths',
    space: 'points',
  }),
])

export function measureUnitOf(element: string, attribute: string): MeasureUnit | undefined {
  return MEASURE_ATTRS.get(element)?.[attribute]
}

/** Anything that is no number with a unit stays as it is. */
export function convertMeasure(value: string, unit: MeasureUnit): string {
  const measure = MEASURE.exec(value)
  if (!measure) return value
  const converted = Math.round(Number(measure[1]) * POINTS[measure[2]!]! * PER_POINT[unit])
  return String(converted === 0 ? 0 : converted)
}

function rows(elements: string[], attributes: Partial<Record<string, MeasureUnit>>): [string, Partial<Record<string, MeasureUnit>>][] {
  return elements.map(element => [element, attributes])
}

function twips(...attributes: string[]): Partial<Record<string, MeasureUnit>> {
  return Object.fromEntries(attributes.map(attribute => [attribute, 'twips' as const]))
}
